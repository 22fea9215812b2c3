/*
 * Shows a button for a location's opening hours and, once tapped, a form dialog around
 * OpeningHoursEditor. The week lives in the form while it is edited and reaches the core only on
 * saving; a successful save closes the dialog.
 */
import Schedule from '@mui/icons-material/Schedule'
import { Button } from '@mui/material'
import { useState } from 'react'
import { FormDialog } from '../../../ui/FormDialog'
import { useForm } from '../../../ui/form'
import { parseOpeningHours, usualWeek } from '../../../values/opening-hours'
import { OpeningHoursEditor } from './OpeningHoursEditor'

interface OpeningHoursProps {
  locationId: string
  /** null: none are set. */
  openingHoursJson: string | null
}

/** Changes a building's hours without the form of a branch. */
export function OpeningHoursButton(props: OpeningHoursProps) {
  // The dialog is mounted only while this is true, so each opening starts a new form from the
  // current props and a cancelled edit is not kept.
  const [isOpen, setOpen] = useState(false)
  return (
    <>
      <Button
        variant="outlined"
        startIcon={<Schedule />}
        onClick={() => setOpen(true)}
        data-testid="opening-hours"
      >
        {props.openingHoursJson ? 'Ubah jam buka' : 'Atur jam buka'}
      </Button>
      {isOpen && <OpeningHoursDialog {...props} onClose={() => setOpen(false)} />}
    </>
  )
}

function OpeningHoursDialog({
  locationId,
  openingHoursJson,
  onClose,
}: OpeningHoursProps & { onClose: () => void }) {
  // Where parsing gives no week, the editor starts from usualWeek, which is stored only if the
  // user saves.
  const form = useForm(
    { week: parseOpeningHours(openingHoursJson) ?? usualWeek },
    {
      save: (core, { week }) => core.locations.saveHours(locationId, week),
      doneText: 'Jam buka disimpan',
      onSaved: onClose,
    },
  )
  return (
    <FormDialog
      form={form}
      title="Jam buka"
      submit="Simpan"
      testId="opening-hours-save"
      onClose={onClose}
    >
      <OpeningHoursEditor week={form.values.week} onChange={(week) => form.set({ week })} />
    </FormDialog>
  )
}
