/*
 * Shows the text on whether a tenant's data can be erased and, where the offer allows it, a button
 * that opens a dialog asking for a reason. The section itself only remembers whether that dialog
 * is open. The dialog owns the form, sends the reason together with the customer id, and closes
 * through the callback it was given.
 */
import DeleteOutlined from '@mui/icons-material/DeleteOutlined'
import { Button, DialogContentText, TextField, Typography } from '@mui/material'
import { useState } from 'react'
import { forgetDrafts } from '../../../ui/draft'
import { FormDialog } from '../../../ui/FormDialog'
import { useForm } from '../../../ui/form'
import { PaddedSectionTitle } from '../../../ui/rows'
import type { TenantPage } from '../tenant-page'

interface EraseTenantProps {
  customerId: string
  /**
   * Not null here: the tenant page leaves the whole section out when it carries no offer.
   */
  offer: NonNullable<TenantPage['erase']>
}

/** For somebody who has left and asks for it; says what is still in the way. */
export function EraseTenantSection({ customerId, offer }: EraseTenantProps) {
  const [isAsked, setAsked] = useState(false)
  return (
    <>
      <PaddedSectionTitle>Hapus data penghuni</PaddedSectionTitle>
      <Typography variant="body2" color="textSecondary" data-testid="tenant-erase-text">
        {offer.text}
      </Typography>
      {offer.canErase && (
        <Button
          fullWidth
          variant="outlined"
          color="error"
          startIcon={<DeleteOutlined />}
          onClick={() => setAsked(true)}
          sx={{ mt: 1.5 }}
          data-testid="tenant-erase"
        >
          Hapus data penghuni ini
        </Button>
      )}
      {isAsked && <AskReason customerId={customerId} onClose={() => setAsked(false)} />}
    </>
  )
}

function AskReason({ customerId, onClose }: { customerId: string; onClose: () => void }) {
  const form = useForm(
    { reason: '' },
    {
      save: (core, { reason }) => core.tenants.erase(customerId, reason),
      doneText: 'Data penghuni dihapus',
      // The tenant's edit form keeps its draft under this same key, "tenant/" plus the id. Without
      // this step, personal data typed there could outlive the record it belongs to.
      onSaved: () => {
        forgetDrafts(`tenant/${customerId}`)
        onClose()
      },
    },
  )
  return (
    <FormDialog
      form={form}
      title="Hapus data penghuni ini?"
      submit="Hapus"
      color="error"
      testId="erase-ok"
      onClose={onClose}
    >
      <DialogContentText>Data pribadi tidak bisa dikembalikan.</DialogContentText>
      <TextField
        label="Alasan"
        autoFocus
        slotProps={{ htmlInput: { 'data-testid': 'erase-reason' } }}
        {...form.text('reason', {
          // Blanks at the ends do not count: " ok " has two characters left and is refused, "tua"
          // has three and passes.
          check: (reason) => reason.trim().length < 3 && 'Tulis alasan penghapusan',
        })}
      />
    </FormDialog>
  )
}
