/*
 * The settings for parcels and the tenant survey are shown and changed here. Two small helpers
 * draw the selects and switches from the stored values, and a change goes to the core as an object
 * with just that one key. There is no form and no local copy, so what is shown is what was loaded.
 * Somebody who can't manage sees the same values but can't change them.
 */
import { Box, Stack } from '@mui/material'
import { SwitchRow } from '../../../ui/choice-rows'
import { useAction, useCore } from '../../../ui/core'
import { Loaded } from '../../../ui/Loaded'
import { Page } from '../../../ui/Page'
import { PaddedSectionTitle } from '../../../ui/rows'
import { SelectField } from '../../../ui/SelectField'
import type { ParcelSettings } from '../parcel-settings'

/**
 * The fixed literal types let each key pass into number() below. The survey's interval is missing
 * here because it stands under its own heading further down.
 */
const numbers = [
  { key: 'foodWaitHours', label: 'Ingatkan makanan sesudah (jam)' },
  { key: 'foodKeepHours', label: 'Makanan boleh dibuang sesudah (jam)' },
  { key: 'packageWaitDays', label: 'Paket dianggap lama sesudah (hari)' },
] as const

export function Component() {
  const settings = useCore((core) => core.parcels.settings)
  return (
    <Page title="Pengaturan paket & survei" width={720}>
      <Loaded from={settings}>{(stored) => <Settings stored={stored} />}</Loaded>
    </Page>
  )
}

/** Each choice is saved at once. */
function Settings({ stored }: { stored: ParcelSettings }) {
  const { canManage, packagesOn, switches, choices } = stored
  const save = useAction((core) => core.parcels.saveSetting)
  // Parcels as a whole are switched by a separate call, not by saveSetting. Where packagesOn is
  // undefined, the switch isn't shown at all.
  const switchPackages = useAction((core) => core.parcels.switchPackages)
  // The select works with text and the setting is a number, so the value is turned one way for
  // display and back for saving: 3 shows as "3", and choosing "4" for foodWaitHours saves {
  // foodWaitHours: 4 }. The key also names the list of choices.
  const number = (key: keyof ParcelSettings['numbers'], label: string) => (
    <SelectField
      key={key}
      label={label}
      options={choices[key]}
      value={String(stored.numbers[key])}
      disabled={!canManage}
      onChange={({ target }) => save.run({ [key]: Number(target.value) })}
      testId={`comfort-${key}`}
    />
  )
  // Without the right to manage, the row gets no handler but still shows its state.
  const onOff = (key: keyof typeof switches, label: string, hint?: string) => (
    <SwitchRow
      label={label}
      hint={hint}
      checked={switches[key]}
      onChange={canManage ? (on) => save.run({ [key]: on }) : undefined}
      testId={`comfort-${key}`}
    />
  )
  return (
    <Stack>
      <PaddedSectionTitle>Paket</PaddedSectionTitle>
      {packagesOn !== undefined && (
        <SwitchRow
          label="Paket masuk di Kos sederhana"
          hint="Catat paket dari kurir, kode ambil, dan kabar ke penghuni."
          checked={packagesOn}
          onChange={canManage ? (on) => switchPackages.run(on) : undefined}
          testId="comfort-packagesOn"
        />
      )}
      <Stack spacing={2.5} sx={{ py: 1.5 }}>
        {numbers.map(({ key, label }) => number(key, label))}
      </Stack>
      {onOff('foodCode', 'Kode ambil untuk makanan & minuman')}
      {onOff(
        'codAdvance',
        'Talangan COD',
        'Mati: petugas menghubungi penghuni dulu. Nyala: uang laci boleh dipakai, masuk tagihan atau dibayar saat diambil.',
      )}
      <PaddedSectionTitle>Kepuasan penghuni</PaddedSectionTitle>
      {onOff(
        'survey',
        'Survei 3 pertanyaan di tautan',
        `Tiap ${stored.numbers.surveyEveryMonths} bulan. Penghuni boleh melewati dan boleh mengirim saran tanpa nama.`,
      )}
      <Box sx={{ pt: 1.5 }}>{number('surveyEveryMonths', 'Survei tiap (bulan)')}</Box>
    </Stack>
  )
}
