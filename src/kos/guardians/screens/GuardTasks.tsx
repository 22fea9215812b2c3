/*
 * Lists the tasks as cards and opens the sheet for the one that is tapped. Only the id of the open
 * task is kept as state; the task itself is looked up in the current list on each render. So the
 * sheet follows fresh data, and it disappears when its task leaves the list.
 */
import AlarmOutlined from '@mui/icons-material/AlarmOutlined'
import PhoneInTalkOutlined from '@mui/icons-material/PhoneInTalkOutlined'
import { Card, ListItemIcon, Typography } from '@mui/material'
import { useState } from 'react'
import { ListRow } from '../../../ui/ListRow'
import type { GuardTaskCard } from '../guard-tasks'
import { GuardTaskSheet } from './GuardTaskSheet'

/** What guardians ask of the guard: a card for each task, and behind it what can be done. */
export function GuardTasks({ tasks }: { tasks: readonly GuardTaskCard[] }) {
  const [openId, setOpenId] = useState<string>()
  // Undefined while nothing is open, and also when the open task is no longer among the tasks.
  const open = tasks.find(({ id }) => id === openId)
  return (
    <>
      {tasks.map((task) => (
        <GuardTaskTile key={task.id} task={task} onOpen={() => setOpenId(task.id)} />
      ))}
      {open && <GuardTaskSheet task={open} onClose={() => setOpenId(undefined)} />}
    </>
  )
}

/**
 * Secondary text and icons carry colours of their own in MUI and would not inherit the card's, so
 * they are named here to stay readable on the error background.
 */
const alert = {
  bgcolor: 'errorContainer.main',
  '&, & .MuiListItemText-secondary, & .MuiSvgIcon-root': { color: 'errorContainer.contrastText' },
}

function GuardTaskTile({ task, onOpen }: { task: GuardTaskCard; onOpen: () => void }) {
  // Phase AKTIF alone decides the alarming colours, while urgent adds a bold line; a card can have
  // either without the other.
  const { id, isWakeUp, title, details, urgent, phase, state } = task
  const Icon = isWakeUp ? AlarmOutlined : PhoneInTalkOutlined
  return (
    <Card sx={phase === 'AKTIF' ? alert : undefined}>
      <ListRow
        inItem
        leading={
          <ListItemIcon sx={{ minWidth: 48 }}>
            <Icon sx={{ fontSize: 32 }} />
          </ListItemIcon>
        }
        title={
          <Typography sx={{ fontSize: '1.125rem', fontWeight: 700 }}>
            Tugas wali: {title}
          </Typography>
        }
        details={
          <>
            {details}
            {urgent && <strong>{`\n${urgent}`}</strong>}
            {'\n'}
            <span data-testid={`task-state-${id}`}>{state}</span>
          </>
        }
        onClick={onOpen}
        testId={`task-${id}`}
      />
    </Card>
  )
}
