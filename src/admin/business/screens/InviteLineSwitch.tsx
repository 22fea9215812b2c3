/*
 * Shows the switch for the invite line, with a button that opens a preview of the receipt. The
 * switch acts through the core at once, without a save button.
 */
import ReceiptOutlined from '@mui/icons-material/ReceiptOutlined'
import { Box, Button, Typography } from '@mui/material'
import { useState } from 'react'
import { SwitchRow } from '../../../ui/choice-rows'
import { useAction } from '../../../ui/core'
import type { InviteLineView } from '../invite-line'
import { ReceiptPreviewDialog } from './ReceiptPreviewDialog'

/**
 * A locked text does two jobs: it takes the handler from the switch and is shown below it as the
 * reason. The preview stays available either way.
 */
export function InviteLineSwitch({ title, hint, preview, shown, locked }: InviteLineView) {
  const change = useAction((core) => core.business.setInviteLine)
  const [previewing, setPreviewing] = useState(false)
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
      <Button
        startIcon={<ReceiptOutlined />}
        onClick={() => setPreviewing(true)}
        data-testid="invite-preview"
      >
        {preview}
      </Button>
      {previewing && <ReceiptPreviewDialog title={preview} onClose={() => setPreviewing(false)} />}
    </Box>
  )
}
