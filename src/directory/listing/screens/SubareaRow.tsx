/*
 * Shows the chosen subarea of a given area as a row that opens a picker. Picking writes to the
 * form, and a separate button sets the value back to null, since the field is optional.
 */
import Close from '@mui/icons-material/Close'
import HolidayVillageOutlined from '@mui/icons-material/HolidayVillageOutlined'
import { Card, IconButton, List } from '@mui/material'
import { useState } from 'react'
import { ListRow } from '../../../ui/ListRow'
import type { RegionRef } from '../../regions/region-pick'
import { SubareaPickerDialog } from '../../regions/screens/SubareaPickerDialog'
import type { ProfileForm } from './DirectoryProfileScreen'

/** The village within the district; the phone has no list of them. */
export function SubareaRow({ form, area }: { form: ProfileForm; area: RegionRef }) {
  const { subarea } = form.values
  const [isPicking, setPicking] = useState(false)
  // Spreading null adds no props, so trailing is overridden only once a subarea is chosen, when
  // the remove button takes its place at the end. That button stands beside the list, not inside
  // the row, so a tap on it does not also open the picker.
  return (
    <Card sx={{ display: 'flex', alignItems: 'center' }}>
      <List disablePadding sx={{ flex: 1, minWidth: 0 }}>
        <ListRow
          icon={HolidayVillageOutlined}
          title={subarea?.name ?? 'Kelurahan / desa (opsional)'}
          details={subarea ? 'Ketuk untuk mengganti' : 'Butuh internet untuk memilih'}
          onClick={() => setPicking(true)}
          {...(subarea && { trailing: null })}
          testId="pp-subarea"
        />
      </List>
      {subarea && (
        <IconButton aria-label="Hapus kelurahan" onClick={() => form.set({ subarea: null })}>
          <Close />
        </IconButton>
      )}
      {isPicking && (
        <SubareaPickerDialog
          area={area}
          onPick={(picked) => form.set({ subarea: picked })}
          onClose={() => setPicking(false)}
        />
      )}
    </Card>
  )
}
