/*
 * Shows a form that adds one vehicle to a lease, with a parking fee, a plate and the first day of
 * parking. The fees come from lease.vehicles.parkingFees, and that same list is searched again by
 * code to find the vehicle's kind and any problem with the chosen fee. A problem doesn't block
 * saving; it changes the text under the fields and the message after saving.
 */
import EventOutlined from '@mui/icons-material/EventOutlined'
import { Box, TextField, Typography } from '@mui/material'
import { FormDialog } from '../../../../ui/FormDialog'
import { useForm } from '../../../../ui/form'
import { DateFieldTile } from '../../../../ui/inputs'
import { OptionChips } from '../../../../ui/OptionChips'
import type { LeasePage } from '../../lease-page'

/** For a house that has at least one parking fee. */
export function AddVehicleDialog({ lease, onClose }: { lease: LeasePage; onClose: () => void }) {
  const { parkingFees } = lease.vehicles
  // Gives undefined both for a fee without a problem and for a code that isn't in the list. It is
  // asked about the chosen code while typing and about the saved code in doneText.
  const problemOf = (feeCode: string) => parkingFees.find(({ value }) => value === feeCode)?.problem
  const form = useForm(
    { feeCode: parkingFees[0]?.value ?? '', plate: '', from: lease.today },
    {
      save: (core, { feeCode, plate, from }) => {
        // The form holds only the fee code, so the kind is looked up on saving. 'MOTOR' steps in
        // when no fee matches the code or the fee found has no kind.
        const kind = parkingFees.find(({ value }) => value === feeCode)?.kind ?? 'MOTOR'
        return core.leases.addVehicle(lease.id, { feeCode, plate, kind, note: null }, from)
      },
      doneText: (_, { feeCode }) =>
        problemOf(feeCode)
          ? 'Kendaraan ditambah, belum ditagih'
          : 'Kendaraan ditambah, dihitung mulai tagihan berikutnya',
      onSaved: onClose,
    },
  )
  const { values, set } = form
  const problem = problemOf(values.feeCode)
  return (
    <FormDialog
      form={form}
      title="Tambah kendaraan"
      submit="Simpan"
      testId="vehicle-save"
      onClose={onClose}
    >
      <OptionChips
        options={parkingFees}
        value={values.feeCode}
        onChange={(feeCode) => set({ feeCode })}
        testId="vehicle-fee"
      />
      <TextField
        label="Plat nomor"
        autoCapitalize="characters"
        autoComplete="off"
        slotProps={{ htmlInput: { 'data-testid': 'vehicle-plate', maxLength: 15 } }}
        {...form.text('plate', { check: (plate) => !plate.trim() && 'Isi plat nomor kendaraan' })}
      />
      <Box sx={{ mx: -2 }}>
        <DateFieldTile
          icon={EventOutlined}
          label="Mulai parkir"
          day={values.from}
          onChange={(from) => set({ from })}
          testId="vehicle-from"
        />
      </Box>
      <Typography variant="body2" color={problem ? 'error' : 'textSecondary'}>
        {problem
          ? `${problem} di Pengaturan, Biaya lain. Sesudah itu dihitung mulai tagihan berikutnya.`
          : 'Biaya dihitung mulai tagihan berikutnya.'}
      </Typography>
    </FormDialog>
  )
}
