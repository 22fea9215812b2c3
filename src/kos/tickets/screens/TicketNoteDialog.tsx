/*
 * Asks for a note to the tenant, an internal note and, where wanted, photos, and passes them to
 * the save function it was given. The two texts live in the form, the pictures and the switch
 * beside it in state of their own; they come together when the form saves. The dialog does not
 * know which step it serves: the caller decides that through the props, and onClose runs after a
 * save as well as on closing.
 */
import { TextField } from '@mui/material'
import { useState } from 'react'
import { SwitchRow } from '../../../ui/choice-rows'
import type { CoreClient } from '../../../ui/core-connection'
import { FormDialog } from '../../../ui/FormDialog'
import { useForm } from '../../../ui/form'
import type { AfterPhotos, TicketNotes } from '../change-status'
import { MAX_TICKET_PHOTOS } from '../ticket-limits'
import { PickedPhotos, usePickedPhotos } from './picked-photos'

interface TicketNoteDialogProps {
  title: string
  /** The tenant has to be told why. */
  needsReason?: boolean
  /**
   * Without it the photo part is not shown, and save gets an empty list of pictures with
   * showOnLink still true.
   */
  withPhotos?: boolean
  /** Under this name what was typed outlives the camera. */
  draft: string
  /**
   * Both notes are handed over, an untouched one as an empty text.
   */
  save: (core: CoreClient, notes: Required<TicketNotes>, photos: AfterPhotos) => Promise<void>
  onClose: () => void
}

/** What the tenant and what only staff should know of a step. */
export function TicketNoteDialog(props: TicketNoteDialogProps) {
  const { title, needsReason, withPhotos, draft, save, onClose } = props
  // Called even when withPhotos is off, since hooks have to run in the same order on every render.
  const photos = usePickedPhotos()
  const [showOnLink, setShowOnLink] = useState(true)
  const { pictures } = photos
  const form = useForm(
    { tenantNote: '', internalNote: '' },
    {
      draft,
      hasMore: pictures.length > 0,
      save: (core, notes) => save(core, notes, { pictures, showOnLink }),
      onSaved: onClose,
    },
  )
  // The props from form.text are spread last, so they win over one of the same name written above
  // them. Typing stops at 300 characters for the tenant and at 500 for the internal note.
  return (
    <FormDialog form={form} title={title} submit="Simpan" testId="note-ok" onClose={onClose}>
      <TextField
        label={
          needsReason
            ? 'Alasan untuk penghuni (wajib)'
            : 'Catatan untuk penghuni (tampil di tautan)'
        }
        multiline
        slotProps={{ inputLabel, htmlInput: { 'data-testid': 'note-tenant', maxLength: 300 } }}
        {...form.text('tenantNote')}
      />
      <TextField
        label="Catatan internal (tidak tampil)"
        multiline
        slotProps={{ inputLabel, htmlInput: { 'data-testid': 'note-internal', maxLength: 500 } }}
        {...form.text('internalNote')}
      />
      {withPhotos && (
        <>
          <PickedPhotos
            photos={photos}
            title={
              pictures.length > 0
                ? `Foto sesudah: ${pictures.length} dari ${MAX_TICKET_PHOTOS}`
                : 'Foto sesudah (disarankan)'
            }
            testId="note-photo"
          />
          <SwitchRow
            label="Tampilkan ke penghuni"
            hint="Foto sesudah tampil di tautan pelapor"
            checked={showOnLink}
            onChange={setShowOnLink}
            testId="note-photo-on-link"
          />
        </>
      )}
    </FormDialog>
  )
}

// In the small letters of a filled field it can be read whole.
const inputLabel = { shrink: true }
