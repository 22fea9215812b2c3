/*
 * Edits the house rules of one building at a time and shows the sentences they produce while the
 * user is still typing. Component holds the chosen building and loads its rules; RulesForm keeps
 * the edited values and saves them for that same building. Many inputs appear only when another
 * answer makes them relevant. RulesPreview sends the unsaved values to the core for wording, so
 * the sentences are not put together here.
 */
import { Card, Stack, TextField, Typography } from '@mui/material'
import { keepPreviousData, useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { SwitchRow } from '../../../ui/choice-rows'
import { coreQuery, useCoreClient, useFreshCore } from '../../../ui/core'
import { FacilityChips } from '../../../ui/FacilityChips'
import { useForm } from '../../../ui/form'
import { DigitsField, MoneyField } from '../../../ui/inputs'
import { Loaded } from '../../../ui/Loaded'
import { OptionChips } from '../../../ui/OptionChips'
import { Page, useGoBack } from '../../../ui/Page'
import { PageForm } from '../../../ui/PageForm'
import { PaddedSectionTitle } from '../../../ui/rows'
import type { HouseRulesForm } from '../../settings/house-rules-form'
import { BuildingChoice } from '../../settings/screens/BuildingChoice'
import {
  cookingChoices,
  genderChoices,
  guestOppositeChoices,
  overnightChoices,
  overnightPerChoices,
  petChoices,
  petKindChoices,
  smokingChoices,
} from './house-rule-choices'

export function Component() {
  // Undefined until the user picks a building. The core then decides which one to answer with, and
  // the screen reads it back from start.locationId rather than from this state.
  const [building, setBuilding] = useState<string>()
  // The building is passed on as the argument of houseRules, so a new choice asks for that
  // building's rules.
  const rules = useFreshCore((core) => core.settings.houseRules, building)
  // The key on RulesForm matters: a different locationId makes React throw the old form away and
  // mount a new one. Without it the form state of the first building would live on under the
  // second, and a save could write one building's answers to the other.
  return (
    <Page title="Aturan kos" width={720}>
      <Loaded from={rules}>
        {({ buildings, ...start }) => (
          <>
            <BuildingChoice
              buildings={buildings}
              value={start.locationId}
              onChange={setBuilding}
              testId="rules-b"
            />
            <RulesForm key={start.locationId} {...start} />
          </>
        )}
      </Loaded>
    </Page>
  )
}

interface RulesFormProps {
  values: HouseRulesForm
  /**
   * The building that the values belong to. It is used for the draft name, the save and the
   * preview, so all three must get the same one.
   */
  locationId: string
  canManage: boolean
}

function RulesForm({ values: stored, locationId, canManage }: RulesFormProps) {
  const goBack = useGoBack()
  // The draft name contains the building, for example house-rules/ followed by its id, so
  // buildings do not share one name.
  const form = useForm(stored, {
    draft: `house-rules/${locationId}`,
    // Takes the locationId the form was mounted with, which the key in Component keeps in step
    // with the values on screen.
    save: (core, typed) => core.settings.saveHouseRules(typed, locationId),
    doneText: 'Aturan kos disimpan',
    onSaved: goBack,
  })
  const { values, set } = form
  // Follow-up inputs depend on current answers: 'AREA' shows the smoking place, 'SOME' the kinds
  // of pet, and any pets answer but 'NO' the fee. Hiding an input does not clear it here, because
  // each handler sets just its own field; a smoking place typed before switching away is still in
  // the values that are saved and previewed. Chips cannot hold null, so guestOpposite and cooking
  // show null as '' and turn '' back into null on change. A sharedKitchen that is not true shows
  // as off, and the switch then writes a plain true or false.
  return (
    <PageForm
      form={form}
      submit="Simpan aturan"
      locked={!canManage && 'Hanya pemilik / admin yang bisa mengubah.'}
      testId="rules-save"
    >
      <PaddedSectionTitle>Jenis kos</PaddedSectionTitle>
      <OptionChips
        options={genderChoices}
        value={values.gender}
        onChange={(gender) => set({ gender })}
        testId="rules-gender"
      />
      <SwitchRow
        label="Boleh pasutri"
        checked={values.couples}
        onChange={(couples) => set({ couples })}
        testId="rules-couples"
      />

      <PaddedSectionTitle>Merokok</PaddedSectionTitle>
      <Stack spacing={2}>
        <OptionChips
          options={smokingChoices}
          value={values.smoking}
          onChange={(smoking) => set({ smoking })}
          testId="rules-smoking"
        />
        {values.smoking === 'AREA' && (
          <TextField label="Tempat merokok" autoCapitalize="none" {...form.text('smokingArea')} />
        )}
      </Stack>

      <PaddedSectionTitle>Hewan</PaddedSectionTitle>
      <Stack spacing={2}>
        <OptionChips
          options={petChoices}
          value={values.pets}
          onChange={(pets) => set({ pets })}
          testId="rules-pets"
        />
        {values.pets === 'SOME' && (
          <FacilityChips
            options={petKindChoices}
            chosen={values.petKinds}
            onChange={(petKinds) => set({ petKinds })}
            testId="rules-pet"
          />
        )}
        {values.pets !== 'NO' && (
          <MoneyField
            label="Biaya hewan per bulan (boleh kosong)"
            testId="rules-pet-fee"
            {...form.money('petFeeIdr')}
          />
        )}
      </Stack>

      <PaddedSectionTitle>Tamu</PaddedSectionTitle>
      <Stack spacing={2}>
        <Stack direction="row" spacing={1.5}>
          <ClockField label="Jam bertamu dari" hint="08.00" {...form.text('guestFrom')} />
          <ClockField label="sampai" hint="22.00" {...form.text('guestTo')} />
        </Stack>
        <OptionChips
          options={guestOppositeChoices}
          value={values.guestOpposite ?? ''}
          onChange={(chosen) => set({ guestOpposite: chosen || null })}
          testId="rules-guest-opposite"
        />
      </Stack>

      <PaddedSectionTitle>Tamu menginap</PaddedSectionTitle>
      <OptionChips
        options={overnightChoices}
        value={values.overnight}
        onChange={(overnight) => set({ overnight })}
        testId="rules-overnight"
      />
      {values.overnight !== 'NO' && (
        <>
          <Stack spacing={2} sx={{ py: 2 }}>
            <MoneyField
              label="Biaya per malam (boleh kosong)"
              testId="rules-overnight-price"
              {...form.money('overnightPriceIdr')}
            />
            <OptionChips
              options={overnightPerChoices}
              value={values.overnightPer}
              onChange={(overnightPer) => set({ overnightPer })}
              testId="rules-overnight-per"
            />
            <DigitsField
              label="Maks. malam berturut-turut"
              maxLength={3}
              testId="rules-max-row"
              {...form.text('overnightMaxRow')}
            />
            <DigitsField
              label="Maks. malam per bulan"
              maxLength={3}
              testId="rules-max-month"
              {...form.text('overnightMaxMonth')}
            />
          </Stack>
          {values.gender !== 'CAMPUR' && (
            <SwitchRow
              label="Tamu lawan jenis boleh menginap"
              checked={values.overnightOpposite}
              onChange={(overnightOpposite) => set({ overnightOpposite })}
              testId="rules-overnight-opposite"
            />
          )}
          <SwitchRow
            label="Tamu dari tautan perlu disetujui petugas"
            hint={
              values.needsApproval
                ? 'Laporan penghuni menunggu Setujui atau Tolak.'
                : 'Laporan penghuni langsung tercatat.'
            }
            checked={values.needsApproval}
            onChange={(needsApproval) => set({ needsApproval })}
            testId="rules-guest-approval"
          />
        </>
      )}

      <PaddedSectionTitle>Jam gerbang</PaddedSectionTitle>
      <ClockField
        label="Gerbang tutup jam (kosong = tanpa jam)"
        hint="22.00"
        {...form.text('gate')}
      />

      <PaddedSectionTitle>Masak di kamar</PaddedSectionTitle>
      <Stack spacing={2}>
        <OptionChips
          options={cookingChoices}
          value={values.cooking ?? ''}
          onChange={(chosen) => set({ cooking: chosen || null })}
          testId="rules-cooking"
        />
        {values.cooking === 'SOME' && (
          <TextField
            label="Alat yang boleh (pisahkan dengan koma)"
            placeholder="rice cooker, ketel"
            autoCapitalize="none"
            slotProps={{ inputLabel: { shrink: true } }}
            {...form.text('cookingTools')}
          />
        )}
      </Stack>
      <SwitchRow
        label="Ada dapur bersama"
        checked={values.sharedKitchen === true}
        onChange={(sharedKitchen) => set({ sharedKitchen })}
        testId="rules-kitchen"
      />

      <PaddedSectionTitle>Aturan tambahan</PaddedSectionTitle>
      <TextField label="Satu aturan per baris" multiline minRows={3} {...form.text('extra')} />

      <PaddedSectionTitle>Kalimat aturan</PaddedSectionTitle>
      <RulesPreview typed={values} locationId={locationId} />
    </PageForm>
  )
}

/**
 * A text field for a time such as 22.00, which fills the five characters allowed. It limits the
 * length but does not check that the text is a time. The label is kept shrunk because the
 * placeholder would otherwise be hidden behind it in an empty field. The test id comes from the
 * form's field name, so 'gate' becomes rules-gate.
 */
const ClockField = ({
  hint,
  ...field
}: { label: string; hint: string } & ReturnType<ReturnType<typeof useForm>['text']>) => (
  <TextField
    {...field}
    placeholder={hint}
    autoComplete="off"
    slotProps={{
      inputLabel: { shrink: true },
      htmlInput: { inputMode: 'decimal', maxLength: 5, 'data-testid': `rules-${field.name}` },
    }}
  />
)

/** As tenants will read them. */
function RulesPreview({ typed, locationId }: { typed: HouseRulesForm; locationId: string }) {
  const core = useCoreClient()
  // The typed values are arguments of the query, so an edit asks for new sentences. Keeping the
  // previous data as placeholder leaves the old sentences on screen until the new ones arrive,
  // instead of blanking the card on each keystroke. With gcTime at 0, results for earlier states
  // of the form are dropped once unused rather than piling up in the cache.
  const { data } = useQuery({
    ...coreQuery(core.settings.houseRulesPreview, typed, locationId),
    placeholderData: keepPreviousData,
    gcTime: 0,
  })
  // Before the first answer data is undefined and the card is empty. The sentences are joined with
  // line breaks, and pre-line is what makes the browser show them as separate lines.
  return (
    <Card sx={{ p: 2 }} data-testid="rules-preview">
      <Typography sx={{ fontWeight: 600, pb: 1 }}>{data?.labels}</Typography>
      <Typography variant="body2" sx={{ whiteSpace: 'pre-line' }}>
        {data?.sentences.map((sentence) => `• ${sentence}`).join('\n')}
      </Typography>
    </Card>
  )
}
