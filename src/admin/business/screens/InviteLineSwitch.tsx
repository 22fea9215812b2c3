import { Box, Typography } from '@mui/material'
import { SwitchRow } from '../../../ui/choice-rows'
import { useAction } from '../../../ui/core'
import type { InviteLineView } from '../invite-line'

export function InviteLineSwitch({ title, hint, shown, locked }: InviteLineView) {
  const change = useAction((core) => core.business.setInviteLine)
  return (
    <Box>
      <SwitchRow
        label={title}
        hint={hint}
        checked={shown}
        onChange={locked ? undefined : change.run}
        testId="invite-switch"
      />
      {locked && (
        <Typography variant="caption" component="p" data-testid="invite-switch-note">
          {locked}
        </Typography>
      )}
    </Box>
  )
}
