import CameraAltOutlined from '@mui/icons-material/CameraAltOutlined'
import Check from '@mui/icons-material/Check'
import EventOutlined from '@mui/icons-material/EventOutlined'
import { Box, Button, FormHelperText, TextField, Typography } from '@mui/material'
import { useRef, useState } from 'react'
import { useParams } from 'react-router'
import { useAction, useCore, useFreshCore } from '../../../ui/core'
import { useForm } from '../../../ui/form'
import { DateFieldTile, MoneyField } from '../../../ui/inputs'
import { Loaded } from '../../../ui/Loaded'
import { OptionChips } from '../../../ui/OptionChips'
import { Page, useGoBack } from '../../../ui/Page'
import { PageForm } from '../../../ui/PageForm'
import { PaddedSectionTitle } from '../../../ui/rows'
import { captureCameraPhotoBytes } from '../../photos/screens/camera-photo'
import type { Utility, UtilityRule } from '../../settings/utility-rules'
import type { UtilityModeChange } from '../change-utility-mode'
import { parseTypedMeterValue } from '../meter-keypad'
import type { UtilityWays } from '../utility-ways'
import { MeterTextField, meterValueProblem } from './MeterTextField'
import { useSmallerValueQuestion } from './SmallerValueDialog'

export function Component() {
  const { id = '' } = useParams()
  const ways = useFreshCore((core) => core.meters.ways, id)
  return (
    <Page title={ways.data ? `Ganti cara · ${ways.data.roomCode}` : 'Ganti cara'}>
      <Loaded from={ways}>{(loaded) => <ChangeForm leaseId={id} start={loaded} />}</Loaded>
    </Page>
  )
}

const utilities: { value: Utility; label: string }[] = [
  { value: 'electricity', label: 'Listrik' },
  { value: 'water', label: 'Air' },
]

const perOptions = [
  { value: 'UNIT' as const, label: 'Per kamar' },
  { value: 'PERSON' as const, label: 'Per orang' },
]

const emptyForm = {
  utility: 'electricity' as Utility,
  mode: '',
  priceIdr: 0,
  fixedIdr: 0,
  per: 'UNIT' as 'UNIT' | 'PERSON',
  meterNo: '',
  reading: '',
  tokenLeft: '',
  reason: '',
}

type Typed = typeof emptyForm

function newRule({ mode, priceIdr, fixedIdr, per, meterNo }: Typed): UtilityRule {
  switch (mode) {
    case 'SUBMETER':
      return { mode, price_per_kwh_idr: priceIdr, fixed_idr: fixedIdr }
    case 'METERAN':
      return { mode, price_per_m3_idr: priceIdr, fixed_idr: fixedIdr }
    case 'TETAP':
      return { mode, amount_idr: priceIdr, per }
    case 'TOKEN':
      return { mode, ...(meterNo.trim() && { meter_no: meterNo.trim() }) }
    default:
      return { mode }
  }
}

const priceLabels: Record<string, string | undefined> = {
  SUBMETER: 'Tarif per kWh',
  METERAN: 'Tarif per m³',
  TETAP: 'Biaya air per bulan',
}

function ChangeForm({ leaseId, start }: { leaseId: string; start: UtilityWays }) {
  const goBack = useGoBack()
  const question = useSmallerValueQuestion()
  const camera = useAction(() => captureCameraPhotoBytes)
  const [photo, setPhoto] = useState<Uint8Array>()
  const explained = useRef<UtilityModeChange['reading']>(undefined)
  const form = useForm(
    { ...emptyForm, on: start.today },
    {
      draft: `way-change/${leaseId}`,
      mayStart: async ({ reading }): Promise<boolean> => {
        explained.current = needsReading ? await explainedReading(reading) : null
        return explained.current !== undefined
      },
      save: (core, typed): Promise<void> =>
        core.meters.changeWay(
          {
            leaseId,
            utility: typed.utility,
            on: typed.on,
            rule: newRule(typed),
            reading: explained.current ?? null,
            tokenLeftMilli: leavesToken ? parseTypedMeterValue(typed.tokenLeft) : null,
            reason: typed.reason,
          },
          needsReading ? photo : null,
        ),
      doneText: (_, { utility }) => `Cara ${utility === 'water' ? 'air' : 'listrik'} diganti`,
      onSaved: goBack,
    },
  )
  const { values, set } = form
  const { mode, utility } = values
  // Both depend on the day: the terms may have changed before, or change later.
  const ways = useCore((core) => core.meters.ways, leaseId, values.on).data ?? start
  const now = ways[utility]
  const isClosing = now.mode === now.meteredMode
  const isMetered = mode === now.meteredMode
  const needsReading = mode !== '' && mode !== now.mode && (isClosing || isMetered)
  const leavesToken = needsReading && now.mode === 'TOKEN'
  const priceLabel = priceLabels[mode]
  const isSameTariff =
    mode === now.mode &&
    values.priceIdr === now.priceIdr &&
    (isMetered ? values.fixedIdr === now.fixedIdr : values.per === now.per)

  const explainedReading = async (typed: string) => {
    const valueMilli = parseTypedMeterValue(typed) ?? 0
    const { lastMilli, unit } = now
    if (!isClosing || lastMilli === null || valueMilli >= lastMilli) return { valueMilli }
    const explanation = await question.ask({ lastMilli, valueMilli, unit })
    return explanation && { valueMilli, ...explanation }
  }
  const chooseMode = (chosen: string) => {
    const { priceIdr, fixedIdr, per } = chosen === now.mode ? now : emptyForm
    set({ mode: chosen, priceIdr, fixedIdr, per })
  }
  const takePhoto = async () => {
    const taken = (await camera.run())?.value
    if (taken) setPhoto(taken)
  }
  const checkValue = (typed: string) => parseTypedMeterValue(typed) === null && meterValueProblem
  const day = form.checked('on', false)
  return (
    <>
      <PageForm
        form={form}
        submit="Simpan perubahan"
        testId="way-save"
        disabled={!mode || isSameTariff || (needsReading && !photo)}
        spacing={2}
      >
        <OptionChips
          options={utilities}
          value={utility}
          onChange={(chosen) => set({ utility: chosen, mode: '' })}
          testId="way-kind"
        />
        <Typography>Sekarang: {now.text}</Typography>
        <div>
          <PaddedSectionTitle>Cara baru</PaddedSectionTitle>
          <OptionChips options={now.options} value={mode} onChange={chooseMode} testId="way-mode" />
        </div>
        {priceLabel && (
          <MoneyField
            label={priceLabel}
            testId="way-price"
            {...form.money('priceIdr', { check: (price) => price === 0 && 'Isi tarifnya' })}
          />
        )}
        {isMetered && (
          <MoneyField
            label="Beban per bulan (boleh 0)"
            testId="way-fixed"
            {...form.money('fixedIdr')}
          />
        )}
        {mode === 'TETAP' && (
          <OptionChips options={perOptions} value={values.per} onChange={(per) => set({ per })} />
        )}
        {mode === 'TOKEN' && (
          <TextField
            label="Nomor meter / ID pelanggan PLN"
            autoComplete="off"
            slotProps={{
              htmlInput: { inputMode: 'numeric', maxLength: 20, 'data-testid': 'way-meter-no' },
            }}
            {...form.text('meterNo')}
          />
        )}
        <Box sx={{ mx: -2 }}>
          <DateFieldTile
            icon={EventOutlined}
            label="Berlaku mulai"
            day={values.on}
            onChange={(on) => set({ on })}
            daysBack={ways.daysSinceStart}
            {...(needsReading && { daysAhead: 0 })}
            testId="way-on"
          />
          {day.error && (
            <FormHelperText error sx={{ mx: 2 }}>
              {day.helperText}
            </FormHelperText>
          )}
        </Box>
        {needsReading && (
          <>
            <PaddedSectionTitle>Angka meteran hari ganti</PaddedSectionTitle>
            <MeterTextField
              label={isClosing ? 'Angka penutup meteran lama' : 'Angka awal meteran baru'}
              unit={now.unit}
              testId="way-reading"
              {...form.text('reading', { check: checkValue })}
            />
            {leavesToken && (
              <MeterTextField
                label="Sisa kWh token (boleh kosong)"
                unit="kWh"
                testId="way-token-left"
                {...form.text('tokenLeft', { check: (typed) => typed !== '' && checkValue(typed) })}
              />
            )}
            <Button
              variant="outlined"
              startIcon={photo ? <Check /> : <CameraAltOutlined />}
              onClick={takePhoto}
              disabled={camera.busy}
              data-testid="way-photo"
              sx={{ alignSelf: 'start' }}
            >
              {photo ? 'Foto tersimpan' : 'Foto meteran (wajib)'}
            </Button>
          </>
        )}
        <TextField
          label="Alasan (boleh kosong)"
          slotProps={{ htmlInput: { maxLength: 200, 'data-testid': 'way-reason' } }}
          {...form.text('reason')}
        />
        <Typography variant="body2" color="textSecondary">
          {mode === now.mode && isMetered
            ? 'Pemakaian sampai angka meteran berikutnya masih dihitung dengan tarif lama. Tagihan yang sudah terbit tidak berubah.'
            : 'Tagihan bulan itu: cara lama sampai tanggal ganti, cara baru sesudahnya. Tagihan yang sudah terbit tidak berubah.'}
        </Typography>
      </PageForm>
      {question.dialog}
    </>
  )
}
