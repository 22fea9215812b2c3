/*
 * Asks for a reason and cancels a sale, or passes the question to the owner. The data from
 * voids.form decides what is asked: with the right to void, a reason is enough; without it, a
 * supervisor enters a username and PIN, or askOwner sends the reason alone. Either way the dialog
 * closes on success, and while one is busy the other can't be started.
 */
import { Alert, Button, DialogContentText, TextField } from '@mui/material'
import { useAction, useFreshCore } from '../../../ui/core'
import { FormDialog } from '../../../ui/FormDialog'
import { useForm } from '../../../ui/form'
import {
  SupervisorApprovalFields,
  supervisorRule,
  WITHOUT_RIGHT,
} from '../../returns/screens/SupervisorApprovalFields'

interface SaleVoidDialogProps {
  saleId: string
  onClose: () => void
}

/** Cancels a sale, or asks the owner to. */
export function SaleVoidDialog({ saleId, onClose }: SaleVoidDialogProps) {
  const { data } = useFreshCore((core) => core.voids.form, saleId)
  // False while the data is loading, which has no effect, as nothing is drawn until then.
  const needsSupervisor = data?.needsSupervisor ?? false
  const form = useForm(
    { reason: '', username: '', pin: '' },
    {
      // The approval is sent only where it is needed. The username loses the spaces around it, but
      // the PIN goes as typed.
      save: (core, { reason, username, pin }) =>
        core.voids.cancelSale({
          saleId,
          reason,
          approval: needsSupervisor ? { username: username.trim(), pin } : undefined,
        }),
      // An empty notice is dropped before joining, so the message doesn't end in a loose ". ".
      doneText: ({ notice }) => ['Transaksi dibatalkan', notice].filter(Boolean).join('. '),
      onSaved: onClose,
    },
  )
  const request = useAction(
    (core) => core.voids.askOwner,
    'Permintaan pembatalan dikirim ke pemilik',
  )
  const askOwner = async () => {
    // This way doesn't submit the form; requestVoid itself refuses a reason shorter than 3
    // letters.
    const asked = await request.run({ saleId, reason: form.values.reason })
    // Without an answer the dialog stays open, with the reason still in it.
    if (!asked) return
    form.finish()
    onClose()
  }
  // Stands below the hooks, because React needs them to run in the same order on every render.
  if (!data) return null
  return (
    <FormDialog
      form={form}
      title={`Batalkan ${data.number}?`}
      submit={form.busy ? 'Memproses…' : 'Batalkan transaksi'}
      cancel="Kembali"
      color="error"
      disabled={request.busy}
      testId="void-ok"
      onClose={onClose}
    >
      <DialogContentText>{data.text}</DialogContentText>
      <TextField
        label="Alasan pembatalan"
        placeholder="mis. salah input barang"
        slotProps={{ htmlInput: { autoCapitalize: 'sentences', 'data-testid': 'void-reason' } }}
        {...form.text('reason', {
          check: (text) => text.trim().length < 3 && 'Isi alasan pembatalan (minimal 3 huruf)',
        })}
      />
      {needsSupervisor && !data.isRequested && (
        <Button
          variant="outlined"
          disabled={request.busy || form.busy}
          onClick={askOwner}
          data-testid="void-ask-owner"
        >
          Minta ke pemilik
        </Button>
      )}
      {data.isRequested && (
        <Alert severity="info" data-testid="void-requested">
          Permintaan pembatalan sudah dikirim — menunggu keputusan pemilik.
        </Alert>
      )}
      {needsSupervisor && (
        <SupervisorApprovalFields
          lead={WITHOUT_RIGHT}
          username={form.text('username', supervisorRule)}
          pin={form.secret('pin', supervisorRule)}
        />
      )}
    </FormDialog>
  )
}
