import { TextField } from '@mui/material'
import type { CoreClient } from './core-connection'
import { FormDialog } from './FormDialog'
import { useForm } from './form'

interface AskTextDialogProps {
  title: string
  label: string
  startText?: string
  /** What is said when nothing was typed; without it, nothing is an answer too. */
  emptyText?: string
  save: (core: CoreClient, text: string) => Promise<unknown>
  doneText: string
  onClose: () => void
}

/** Asks for one line, such as a name or a reason, and saves with it. */
export function AskTextDialog({
  title,
  label,
  startText = '',
  emptyText,
  save,
  doneText,
  onClose,
}: AskTextDialogProps) {
  const form = useForm(
    { text: startText },
    { save: (core, { text }) => save(core, text), doneText, onSaved: onClose },
  )
  return (
    <FormDialog form={form} title={title} submit="Simpan" testId="ask-ok" onClose={onClose}>
      <TextField
        label={label}
        autoFocus
        slotProps={{ htmlInput: { 'data-testid': 'ask-text' } }}
        {...form.text('text', { check: (text) => !text.trim() && emptyText })}
      />
    </FormDialog>
  )
}
