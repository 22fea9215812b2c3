/*
 * Two small dialogs that ask for one thing before an action on a bill goes ahead: a reason, or the
 * user's own PIN. Both hold a single field in a `useForm`, trim what was typed and pass it to the
 * caller's `save`, which does the actual work with the core. What happens afterwards is up to the
 * caller as well, through `onSaved` or `onClose`.
 */
import { DialogContentText, TextField } from '@mui/material'
import type { CoreClient } from '../../../ui/core-connection'
import { FormDialog } from '../../../ui/FormDialog'
import { required, useForm } from '../../../ui/form'
import { PinField } from '../../../ui/PinField'

/**
 * `Result` ties `save` to `onSaved`: whatever the first resolves to is what the second receives.
 * The messages double as React keys, so they should differ from each other.
 */
interface ReasonDialogProps<Result> {
  title: string
  messages?: readonly string[]
  submit: string
  /** Of the button that only closes. */
  cancel?: string
  /** How many letters a reason has at least; 0: none is needed. */
  minLength?: number
  save: (core: CoreClient, reason: string) => Promise<Result>
  doneText?: string
  onSaved: (result: Result) => void
  onClose: () => void
}

export function ReasonDialog<Result>({
  title,
  messages = [],
  submit,
  cancel,
  minLength = 0,
  save,
  doneText,
  onSaved,
  onClose,
}: ReasonDialogProps<Result>) {
  // The reason is trimmed here just as in the length check below, so the text that was counted is
  // the text that is saved.
  const form = useForm(
    { reason: '' },
    { save: (core, { reason }) => save(core, reason.trim()), doneText, onSaved },
  )
  return (
    <FormDialog
      form={form}
      title={title}
      submit={submit}
      cancel={cancel}
      color="error"
      testId="bill-ask-ok"
      onClose={onClose}
    >
      {messages.map((message) => (
        <DialogContentText key={message}>{message}</DialogContentText>
      ))}
      <TextField
        label="Alasan"
        autoFocus
        slotProps={{ htmlInput: { 'data-testid': 'bill-ask-text' } }}
        {...form.text('reason', {
          // Gives `false` when the text is fine, otherwise the message to show. With a minimum of
          // 3, " ab " counts as 2 letters and is refused; with 0 no length is below the minimum,
          // so even an empty reason passes.
          check: (text) =>
            text.trim().length < minLength && `Isi alasan, minimal ${minLength} huruf`,
        })}
      />
    </FormDialog>
  )
}

interface OwnPinDialogProps {
  title: string
  /**
   * The result is of no use to the dialog, which simply closes after a save.
   */
  save: (core: CoreClient, pin: string) => Promise<unknown>
  doneText: string
  onClose: () => void
}

/** Whoever holds the phone shows that they are the one who is signed in. */
export function OwnPinDialog({ title, save, doneText, onClose }: OwnPinDialogProps) {
  const form = useForm(
    { pin: '' },
    { save: (core, { pin }) => save(core, pin.trim()), doneText, onSaved: onClose },
  )
  return (
    <FormDialog form={form} title={title} submit="Lanjut" testId="bill-pin-ok" onClose={onClose}>
      <PinField
        label="PIN Anda"
        autoFocus
        testId="bill-pin"
        {...form.secret('pin', { check: required })}
      />
    </FormDialog>
  )
}
