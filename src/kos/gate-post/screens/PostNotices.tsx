/*
 * Stacks the notices above the guard's list, each drawn only when the post has something for it.
 * Nearly everything comes from the post in the view, and nothing is kept here, so a notice
 * disappears once the view no longer holds it. Two things lead onward: accepting the duty runs an
 * action of the core, and the closing notice asks the parent to show who is outside.
 */
import LockClockOutlined from '@mui/icons-material/LockClockOutlined'
import ScheduleOutlined from '@mui/icons-material/ScheduleOutlined'
import { Box, Button, Card, Typography } from '@mui/material'
import { gateTexts } from '../../../catalog/gate-texts'
import { useAction } from '../../../ui/core'
import { directionLooks } from '../../gate/screens/directions'
import { GuestGroupTile } from '../../gate-pages/screens/GuestGroupTile'
import { GuardTasks } from '../../guardians/screens/GuardTasks'
import { NotificationPrompt } from '../../notifications/screens/NotificationPrompt'
import type { GuardPostView } from '../guard-post'

/**
 * The view can come without a post. The parent has to check that before it renders the notices.
 */
type Post = NonNullable<GuardPostView['post']>

/**
 * closing stands beside post although the post has one too. Only this prop is read, so a parent
 * can hold the notice back by passing an empty value while the post still carries it.
 */
interface PostNoticesProps {
  post: Post
  closing: Post['closing']
  onShowOutside: () => void
}

/** What the guard has to know before anybody passes. */
export function PostNotices({ post, closing, onShowOutside }: PostNoticesProps) {
  const { acceptText, clockWarning, tasks, lateGuests } = post
  return (
    <>
      {acceptText && <DutyCard text={acceptText} />}
      {clockWarning && (
        <Card sx={notice} data-testid="gate-clock">
          <ScheduleOutlined color="warning" />
          <Typography variant="body2">{clockWarning}</Typography>
        </Card>
      )}
      <GuardTasks tasks={tasks} />
      {closing && (
        <Card sx={notice} data-testid="gate-closing">
          <LockClockOutlined sx={{ color: directionLooks.KELUAR.color }} />
          <Box sx={{ flex: 1, minWidth: 0 }}>
            <Typography variant="body2" sx={{ fontWeight: 700 }} data-testid="gate-closing-text">
              {closing.text}
            </Typography>
            <Typography variant="body2" color="textSecondary" noWrap>
              {closing.names}
            </Typography>
          </Box>
          <Button onClick={onShowOutside} data-testid="gate-closing-show">
            Lihat
          </Button>
        </Card>
      )}
      {lateGuests.map((group) => (
        <GuestGroupTile key={group.eventId} group={group} />
      ))}
      {post.offersNotifications && (
        <NotificationPrompt news="tugas wali, alarm gas, atau keadaan darurat" />
      )}
    </>
  )
}

/**
 * Shared by the clock and closing cards, so both line up icon and text in the same way.
 */
const notice = { display: 'flex', alignItems: 'center', gap: 1, px: 1, py: 0.5 }

/**
 * A component of its own, so the action's hook is set up only while there is a duty to accept. The
 * button is disabled while the action is busy, which keeps a second tap from accepting again.
 */
function DutyCard({ text }: { text: string }) {
  const accept = useAction((core) => core.gatePost.acceptDuty)
  return (
    <Card sx={{ p: 2 }} data-testid="gate-accept-card">
      <Typography sx={{ pb: 1.5 }}>{text}</Typography>
      <Button
        fullWidth
        variant="contained"
        disabled={accept.busy}
        onClick={() => accept.run()}
        data-testid="gate-accept"
      >
        {gateTexts.acceptShift}
      </Button>
    </Card>
  )
}
