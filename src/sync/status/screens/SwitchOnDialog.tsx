/*
 * Asks for a device code and switches sync on with it. Saving the form calls switchOn, which first
 * tries without merging and repeats the call with permission to merge only after the user has said
 * yes. Its boolean result tells the form whether there is a success to report.
 */
import { DialogContentText } from '@mui/material'
import { askConfirmation } from '../../../ui/confirm'
import type { CoreClient } from '../../../ui/core-connection'
import { FormDialog } from '../../../ui/FormDialog'
import { useForm } from '../../../ui/form'
import { AppError } from '../../../values/app-error'
import { DeviceCodeField, refusedCode } from '../../membership/screens/DeviceCodeField'

interface SwitchOnDialogProps {
  /** By which the others of the store knew this phone before. */
  knownCode?: string | null
  onClose: () => void
}

export function SwitchOnDialog({ knownCode, onClose }: SwitchOnDialogProps) {
  // A phone that had a code is offered the same one again; null and undefined both fall back to
  // H1.
  const form = useForm(
    { deviceCode: knownCode ?? 'H1' },
    {
      // Rejections of either attempt pass through refusedCode.
      save: (core, { deviceCode }) => switchOn(core, deviceCode).catch(refusedCode),
      // False means that the merge was declined, and then there is nothing to announce.
      doneText: (isOn) => (isOn ? 'Sinkron aktif — data dikirim ke server' : ''),
      onSaved: onClose,
    },
  )
  return (
    <FormDialog
      form={form}
      title="Cadangkan ke server"
      submit={form.busy ? 'Menghubungi server…' : 'Aktifkan'}
      cancel="Nanti"
      testId="sync-enable-ok"
      onClose={onClose}
    >
      <DialogContentText>
        Semua data toko di HP ini dikirim ke server dan setelah itu tercadang otomatis. HP lain atau
        komputer kasir bisa bergabung ke toko yang sama.
      </DialogContentText>
      <DeviceCodeField
        {...form.text('deviceCode', { help: '2–4 huruf/angka, unik per toko (mis. H1)' })}
      />
    </FormDialog>
  )
}

/** Where the cloud holds another phone's store already, nothing is mixed without a clear yes. */
async function switchOn(core: CoreClient, code: string) {
  try {
    await core.sync.switchOn(code, false)
    return true
  } catch (error) {
    // Only this code is a question to the user; everything else is a failure and goes on to the
    // form.
    if (!(error instanceof AppError) || error.code !== 'TENANT_HAS_DATA') throw error
    const isSure = await askConfirmation({
      title: 'Usaha ini sudah punya data',
      text: error.message,
      yes: 'Tetap gabungkan',
      testId: 'sync-merge-ok',
    })
    // An error of this second attempt is not caught here again, so the question cannot come up in
    // a loop.
    if (isSure) await core.sync.switchOn(code, true)
    return isSure
  }
}
