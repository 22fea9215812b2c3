/*
 * Lets a lease change how electricity or water is paid for, from a chosen day on. The screen loads
 * the present ways and passes them as the starting point to the form, whose state and rules live
 * in useWayChange. The parts below share that one change object: the chosen mode decides which
 * price fields appear, and the meter part decides whether a reading and photo are asked for. The
 * question about a smaller reading is drawn beside the form, not within it.
 */
import EventOutlined from '@mui/icons-material/EventOutlined'
import { Box, FormHelperText, TextField, Typography } from '@mui/material'
import { useParams } from 'react-router'
import { useFreshCore } from '../../../ui/core'
import { DateFieldTile, MoneyField } from '../../../ui/inputs'
import { Loaded } from '../../../ui/Loaded'
import { OptionChips } from '../../../ui/OptionChips'
import { Page } from '../../../ui/Page'
import { PageForm } from '../../../ui/PageForm'
import { PaddedSectionTitle } from '../../../ui/rows'
import { CameraPhotoButton } from '../../photos/screens/camera-photo'
import { parseTypedMeterValue } from '../meter-keypad'
import type { UtilityWays } from '../utility-ways'
import { MeterTextField, meterValueProblem } from './MeterTextField'
import { useWayChange, type WayChange } from './way-change'

export function Component() {
  const { id = '' } = useParams()
  // Loaded without a day, in contrast to useWayChange, which asks again for the day chosen in the
  // form. This first result stays in use there until the other has arrived.
  const ways = useFreshCore((core) => core.meters.ways, id)
  return (
    <Page title={ways.data ? `Ganti cara · ${ways.data.roomCode}` : 'Ganti cara'}>
      <Loaded from={ways}>{(loaded) => <ChangeForm leaseId={id} start={loaded} />}</Loaded>
    </Page>
  )
}

/**
 * The values double as keys into the loaded ways, so they have to match the fields of UtilityWays.
 */
const utilities = [
  { value: 'electricity' as const, label: 'Listrik' },
  { value: 'water' as const, label: 'Air' },
]

/**
 * Changing the utility also empties the mode, because the modes on offer differ between the two
 * and a leftover one might not exist there.
 */
function ChangeForm({ leaseId, start }: { leaseId: string; start: UtilityWays }) {
  const change = useWayChange(leaseId, start)
  const { form, now, meter } = change
  const { values, set } = form
  // Choosing the present mode again means that only its price changes. The closing text follows
  // from this: for a metered price starting today or later it says that usage up to the next
  // reading keeps the old tariff, otherwise it tells how the month's bill is split.
  const isNewPrice = values.mode === now.mode
  return (
    <>
      <PageForm
        form={form}
        submit="Simpan perubahan"
        testId="way-save"
        missing={change.missing}
        spacing={2}
      >
        <OptionChips
          options={utilities}
          value={values.utility}
          onChange={(utility) => set({ utility, mode: '' })}
          testId="way-kind"
        />
        <Typography>Sekarang: {now.text}</Typography>
        <div>
          <PaddedSectionTitle>Cara baru</PaddedSectionTitle>
          <OptionChips
            options={now.options}
            value={values.mode}
            onChange={change.chooseMode}
            testId="way-mode"
          />
        </div>
        <RuleFields change={change} />
        <StartDay change={change} />
        {meter.needsReading && <ReadingFields change={change} />}
        <TextField
          label="Alasan (boleh kosong)"
          slotProps={{ htmlInput: { maxLength: 200, 'data-testid': 'way-reason' } }}
          {...form.text('reason')}
        />
        <Typography variant="body2" color="textSecondary">
          {isNewPrice && meter.isMetered
            ? values.on >= start.today &&
              'Pemakaian sampai angka meteran berikutnya masih dihitung dengan tarif lama. '
            : 'Tagihan bulan itu: cara lama sampai tanggal ganti, cara baru sesudahnya. '}
          Tagihan yang sudah terbit tidak berubah.
          {isNewPrice && ' Untuk penghuni baru, ubah juga harganya di Aturan sewa.'}
          {isNewPrice &&
            meter.isMetered &&
            ' Tarif lama salah ketik? Mundurkan tanggalnya ke hari tarif itu mulai berlaku.'}
        </Typography>
      </PageForm>
      {change.question}
    </>
  )
}

/**
 * Doubles as the list of modes that have a price: a mode without an entry, such as TOKEN or the
 * empty one, gets no price field.
 */
const priceLabels: Record<string, string | undefined> = {
  SUBMETER: 'Tarif per kWh',
  METERAN: 'Tarif per m³',
  TETAP: 'Biaya air per bulan',
}

/**
 * Matters for TETAP alone, the one mode whose rule carries this choice.
 */
const perOptions = [
  { value: 'UNIT' as const, label: 'Per kamar' },
  { value: 'PERSON' as const, label: 'Per orang' },
]

/** What the new way needs to know. */
function RuleFields({ change: { form, now, meter } }: { change: WayChange }) {
  const { values, set } = form
  // undefined for a mode without a price, which hides the field below.
  const priceLabel = priceLabels[values.mode]
  return (
    <>
      {priceLabel && (
        <MoneyField
          label={priceLabel}
          testId="way-price"
          {...form.money('priceIdr', {
            // Only an exact 0 is refused, with words that depend on whether the price is per unit
            // of usage. The fixed charge further down has no such check, as it may be 0.
            check: (price) =>
              price === 0 && (meter.isMetered ? `Isi harga per ${now.unit}` : 'Isi tarifnya'),
          })}
        />
      )}
      {meter.isMetered && (
        <MoneyField
          label="Beban per bulan (boleh 0)"
          testId="way-fixed"
          {...form.money('fixedIdr')}
        />
      )}
      {values.mode === 'TETAP' && (
        <OptionChips options={perOptions} value={values.per} onChange={(per) => set({ per })} />
      )}
      {values.mode === 'TOKEN' && (
        <TextField
          label="Nomor meter / ID pelanggan PLN"
          autoComplete="off"
          slotProps={{
            htmlInput: { inputMode: 'numeric', maxLength: 20, 'data-testid': 'way-meter-no' },
          }}
          {...form.text('meterNo')}
        />
      )}
    </>
  )
}

/**
 * The day can go back as far as daysSinceStart. When a reading is needed it can't lie ahead, so a
 * day after today is on offer only for changes that leave the meter out of it.
 */
function StartDay({ change: { form, meter, daysSinceStart } }: { change: WayChange }) {
  // The date tile is given no error of its own, so the message is fetched here and drawn beneath
  // it.
  const { error, helperText } = form.checked('on', false)
  return (
    <Box sx={{ mx: -2 }}>
      <DateFieldTile
        icon={EventOutlined}
        label="Berlaku mulai"
        day={form.values.on}
        onChange={(on) => form.set({ on })}
        daysBack={daysSinceStart}
        // A meter can't be read ahead.
        {...(meter.needsReading && { daysAhead: 0 })}
        testId="way-on"
      />
      {error && (
        <FormHelperText error sx={{ mx: 2 }}>
          {helperText}
        </FormHelperText>
      )}
    </Box>
  )
}

/**
 * Gives the message for unreadable text and false for a readable one. An empty text isn't exempt
 * here; the optional token field makes that exception itself before calling this.
 */
const checkValue = (typed: string) => parseTypedMeterValue(typed) === null && meterValueProblem

/**
 * Shown only when a reading is needed, and then exactly one of isClosing and isMetered is true. So
 * a reading that doesn't close the old meter must be the first of the new one, which is why the
 * label needs just one test.
 */
function ReadingFields({ change: { form, now, meter, camera } }: { change: WayChange }) {
  return (
    <>
      <PaddedSectionTitle>Angka meteran hari ganti</PaddedSectionTitle>
      <MeterTextField
        label={meter.isClosing ? 'Angka penutup meteran lama' : 'Angka awal meteran baru'}
        unit={now.unit}
        testId="way-reading"
        {...form.text('reading', { check: checkValue })}
      />
      {meter.leavesToken && (
        <MeterTextField
          label="Sisa kWh token (boleh kosong)"
          unit="kWh"
          testId="way-token-left"
          {...form.text('tokenLeft', { check: (typed) => typed !== '' && checkValue(typed) })}
        />
      )}
      <CameraPhotoButton
        camera={camera}
        label="Foto meteran (wajib)"
        variant="outlined"
        testId="way-photo"
        sx={{ alignSelf: 'start' }}
      />
    </>
  )
}
