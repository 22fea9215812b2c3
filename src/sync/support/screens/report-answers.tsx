/*
 * Holds the two endings of a report screen: a form to reply to an open report or mark it as
 * solved, and the buttons for one that is closed. Both change the state through the same core
 * call, `setDone`, with true to close and false to reopen. Replies go through `useForm`, which
 * also gets a draft name containing the report's key, so that each report has a draft of its own.
 */
import Send from '@mui/icons-material/Send'
import { Button, Stack, TextField, Typography } from '@mui/material'
import { useNavigate } from 'react-router'
import { ActionRow } from '../../../ui/ActionRow'
import { useAction } from '../../../ui/core'
import { useForm } from '../../../ui/form'
import { groupDigits } from '../../../values/money'
import { MAX_TEXT } from '../report-choices'
import { type ReportStart, supportPaths } from './support-paths'

export function ReplyForm({ reportKey }: { reportKey: string }) {
  const close = useAction((core) => core.support.setDone)
  const form = useForm(
    { text: '' },
    {
      draft: `support-reply/${reportKey}`,
      save: (core, { text }) => core.support.reply(reportKey, text),
      // The form can stay on screen after a reply, so it is emptied for the next one. This hangs
      // on the save, so a reply that fails keeps its text.
      onSaved: () => form.reset(),
    },
  )
  const reply = form.text('text')
  // Either action blocks both buttons, so a report cannot be closed from here while a reply is
  // being saved, nor the other way round.
  const isBusy = form.busy || close.busy
  return (
    <Stack component="form" {...form.props}>
      <TextField
        label="Tulis balasan"
        multiline
        minRows={2}
        maxRows={6}
        slotProps={{
          htmlInput: {
            'data-testid': 'support-reply',
            maxLength: MAX_TEXT,
            autoCapitalize: 'sentences',
          },
        }}
        {...reply}
        helperText={reply.helperText || `${groupDigits(form.values.text.length)}/2.000`}
      />
      <ActionRow>
        <Button
          variant="outlined"
          disabled={isBusy}
          onClick={() => close.run(reportKey, true)}
          data-testid="support-close"
        >
          Masalah sudah beres
        </Button>
        <Button
          type="submit"
          variant="contained"
          startIcon={<Send />}
          disabled={isBusy}
          data-testid="support-reply-send"
        >
          Balas
        </Button>
      </ActionRow>
    </Stack>
  )
}

export function ReportClosed({ reportKey, canReopen }: { reportKey: string; canReopen: boolean }) {
  const navigate = useNavigate()
  const reopen = useAction((core) => core.support.setDone)
  // `replace` puts the new form in the place of this screen in the history, so going back from it
  // does not return to the closed report.
  const reportAnew = () =>
    navigate(supportPaths.newReport, {
      replace: true,
      state: { source: 'support_ticket' } satisfies ReportStart,
    })
  return (
    <Stack spacing={1}>
      <Typography>Masalah ditandai beres.</Typography>
      {canReopen ? (
        <Button
          variant="outlined"
          disabled={reopen.busy}
          onClick={() => reopen.run(reportKey, false)}
          data-testid="support-reopen"
        >
          Belum beres? Buka lagi
        </Button>
      ) : (
        <Button variant="outlined" onClick={reportAnew} data-testid="support-new-ticket">
          Buat laporan baru
        </Button>
      )}
    </Stack>
  )
}
