/*
 * Shows one form for both a new and an existing room type, depending on whether the route has an
 * id. The outer component loads the start values, choices and rights; the inner one holds the
 * typed values and hands them to the core on saving. Photos stay outside those values: they have
 * actions of their own and do not wait for the save button. The loaded start is kept beside the
 * typed values, so that the notes on electricity and water can compare the price before with the
 * price now.
 */
import Add from '@mui/icons-material/Add'
import Remove from '@mui/icons-material/Remove'
import { Box, IconButton, Stack, TextField, Typography } from '@mui/material'
import { useParams } from 'react-router'
import { SwitchRow } from '../../../ui/choice-rows'
import { useFreshCore } from '../../../ui/core'
import { FacilityChips } from '../../../ui/FacilityChips'
import { required, useForm } from '../../../ui/form'
import { MoneyField } from '../../../ui/inputs'
import { Loaded } from '../../../ui/Loaded'
import { OptionChips } from '../../../ui/OptionChips'
import { Page, useGoBack } from '../../../ui/Page'
import { PageForm } from '../../../ui/PageForm'
import { PaddedSectionTitle } from '../../../ui/rows'
import { ChangedPriceNote } from '../../settings/screens/NewPricesNote'
import { UtilityRuleEditor } from '../../settings/screens/UtilityRuleEditor'
import type { UnitTypeForm } from '../room-type-form'
import { UnitTypePhotos } from './UnitTypePhotos'

/**
 * The id is undefined on the route for a new type. It then chooses the title, asks the core for an
 * empty form and later makes the save add a type instead of changing one.
 */
export function Component() {
  const { id } = useParams()
  const form = useFreshCore((core) => core.roomTypes.form, id)
  // The form is a component of its own because useForm takes its start values as an argument, and
  // a hook can not be called inside the callback of Loaded. This way it first runs when the values
  // are there.
  return (
    <Page title={id ? 'Ubah jenis kamar' : 'Jenis kamar baru'}>
      <Loaded from={form}>{(start) => <TypeForm id={id} start={start} />}</Loaded>
    </Page>
  )
}

/**
 * Photos and the "Masih dipakai" switch appear only with an id: a photo is added to a type that is
 * already stored. Choosing 'TANPA' hides the bed counter but leaves bedCount in the values, so
 * choosing a bed again shows the same number.
 */
function TypeForm({ id, start }: { id: string | undefined; start: UnitTypeForm }) {
  const { choices, canManage } = start
  const goBack = useGoBack()
  // The draft is named after the type, with 'new' for one that has no id yet, so what was typed
  // for one type does not turn up in the form of another.
  const form = useForm(start.values, {
    draft: `room-type/${id ?? 'new'}`,
    // Without an id this adds a type; with one it changes that type.
    save: (core, typed) => core.roomTypes.save(typed, id),
    doneText: 'Jenis kamar disimpan',
    onSaved: goBack,
  })
  const { values, set } = form
  // The bathroom chips and the room chips share this one list. A change replaces the whole list,
  // so what a group hands back has to contain the choices of the other group as well, or they
  // would be lost.
  const facilities = {
    chosen: values.facilities,
    onChange: (chosen: string[]) => set({ facilities: chosen }),
    testId: 'type-fac',
  }
  // locked is false for those who may manage and otherwise the text that says why not. The minus
  // button stops at 1 because it is disabled below 2; the plus button has no upper limit here.
  return (
    <PageForm
      form={form}
      submit="Simpan jenis kamar"
      locked={!canManage && 'Hanya pemilik / admin yang bisa mengubah.'}
      testId="type-save"
    >
      <TextField
        label="Nama jenis kamar"
        placeholder="Deluxe AC KM dalam"
        slotProps={{ htmlInput: { 'data-testid': 'type-name' } }}
        {...form.text('name', { check: required })}
      />

      {id && (
        <>
          <PaddedSectionTitle>Foto kamar</PaddedSectionTitle>
          <UnitTypePhotos
            typeId={id}
            photoIds={start.photoIds}
            canAdd={start.canAddPhoto}
            canRemove={canManage}
          />
        </>
      )}

      <PaddedSectionTitle>Harga sewa</PaddedSectionTitle>
      <Stack spacing={2}>
        {choices.periods.map(({ months, label }) => {
          // A period without a price counts as 0, which in this form means the same as an empty
          // field.
          const price = values.prices[months] ?? 0
          // Only the monthly price is required: a price of 0 gives the message, any other gives
          // false and so no error. A longer period may stay empty and then stands for the months
          // times the monthly price, as its helper text says: at 900.000 a month, an empty twelve
          // months means 10.800.000.
          const field =
            months === 1
              ? { label, ...form.checked('prices', !price && 'Isi harga sewa per bulan') }
              : {
                  label: `${label} (boleh kosong)`,
                  helperText: `Kosong = ${months}× harga per bulan`,
                }
          // prices is one value of the form, so a change copies the other periods and replaces
          // just this one. Setting only the typed period would drop the rest.
          return (
            <MoneyField
              key={months}
              {...field}
              value={price}
              onChange={(typed) => set({ prices: { ...values.prices, [months]: typed } })}
              testId={`type-price-${months}`}
            />
          )
        })}
        {id && (
          <Typography variant="body2" color="textSecondary">
            Harga sewa baru berlaku untuk penghuni baru. Yang sudah tinggal tetap membayar harga di
            kontraknya, juga saat memperpanjang untuk lama yang sama.
          </Typography>
        )}
      </Stack>

      <PaddedSectionTitle>Luas</PaddedSectionTitle>
      <Box sx={{ display: 'flex', alignItems: 'center', gap: 1.5 }}>
        <TextField
          label="Panjang (m)"
          slotProps={{ htmlInput: { inputMode: 'decimal', 'data-testid': 'type-length' } }}
          {...form.text('length')}
        />
        ×
        <TextField
          label="Lebar (m)"
          slotProps={{ htmlInput: { inputMode: 'decimal', 'data-testid': 'type-width' } }}
          {...form.text('width')}
        />
      </Box>

      <PaddedSectionTitle>Kasur</PaddedSectionTitle>
      <OptionChips
        options={choices.bed}
        value={values.bed}
        onChange={(bed) => set({ bed })}
        testId="type-bed"
      />
      {values.bed !== 'TANPA' && (
        <Box sx={{ display: 'flex', alignItems: 'center', pt: 1 }}>
          <Typography sx={{ flex: 1 }}>Jumlah kasur</Typography>
          <IconButton
            aria-label="Kurangi"
            disabled={values.bedCount < 2}
            onClick={() => set({ bedCount: values.bedCount - 1 })}
          >
            <Remove />
          </IconButton>
          <Typography aria-live="polite" sx={{ minWidth: 24, textAlign: 'center' }}>
            {values.bedCount}
          </Typography>
          <IconButton aria-label="Tambah" onClick={() => set({ bedCount: values.bedCount + 1 })}>
            <Add />
          </IconButton>
        </Box>
      )}

      <PaddedSectionTitle>Jendela</PaddedSectionTitle>
      <OptionChips
        options={choices.window}
        value={values.window}
        onChange={(window) => set({ window })}
        testId="type-window"
      />

      <PaddedSectionTitle>Pendingin</PaddedSectionTitle>
      <OptionChips
        options={choices.ac}
        value={values.ac}
        onChange={(ac) => set({ ac })}
        testId="type-ac"
      />

      <PaddedSectionTitle>Kamar mandi</PaddedSectionTitle>
      <Stack spacing={1}>
        <OptionChips
          options={choices.bathroom}
          value={values.bathroom}
          onChange={(bathroom) => set({ bathroom })}
          testId="type-bath"
        />
        <FacilityChips options={choices.bathroomFacilities} {...facilities} />
      </Stack>

      <PaddedSectionTitle>Fasilitas kamar</PaddedSectionTitle>
      <FacilityChips options={choices.roomFacilities} {...facilities} />
      <TextField
        label="Fasilitas lain (satu per baris)"
        multiline
        minRows={2}
        sx={{ mt: 2 }}
        {...form.text('other')}
      />

      <PaddedSectionTitle>Listrik</PaddedSectionTitle>
      <UtilityRuleEditor
        utility="electricity"
        value={values.electricity}
        onChange={(electricity) => set({ electricity })}
        checked={form.checked('electricity', undefined)}
        inherit="Ikut pengaturan gedung"
      />
      <ChangedPriceNote
        isLivedIn={start.isLivedIn}
        before={start.values.electricity}
        now={values.electricity}
      />

      <PaddedSectionTitle>Air</PaddedSectionTitle>
      <UtilityRuleEditor
        utility="water"
        value={values.water}
        onChange={(water) => set({ water })}
        checked={form.checked('water', undefined)}
        inherit="Ikut pengaturan gedung"
      />
      <ChangedPriceNote
        isLivedIn={start.isLivedIn}
        before={start.values.water}
        now={values.water}
      />

      {id && (
        <SwitchRow
          label="Masih dipakai"
          checked={values.active}
          onChange={(active) => set({ active })}
        />
      )}
    </PageForm>
  )
}
