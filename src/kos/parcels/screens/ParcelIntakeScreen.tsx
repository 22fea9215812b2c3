/*
 * A parcel is recorded here as it comes in: the screen loads the kinds, rooms, couriers and COD
 * modes, then shows one form over them. All typed values sit in that form and its draft, while the
 * photo is kept by the camera hook and is added at save. Picking a suggested tenant fills in the
 * room as well, and a later change of name or room by hand drops the pick again. Before saving, a
 * COD amount that is to be paid now goes through the cash receipt guard.
 */
import Check from '@mui/icons-material/Check'
import Close from '@mui/icons-material/Close'
import ExpandLess from '@mui/icons-material/ExpandLess'
import ExpandMore from '@mui/icons-material/ExpandMore'
import PersonOutlined from '@mui/icons-material/PersonOutlined'
import {
  Box,
  Button,
  Card,
  FormHelperText,
  IconButton,
  List,
  Stack,
  TextField,
} from '@mui/material'
import { useState } from 'react'
import { useCashReceiptGuard } from '../../../pos/cash/screens/cash-receipt-guard'
import { ChoiceChip } from '../../../ui/ChoiceChip'
import { useFreshCore } from '../../../ui/core'
import { FilterBar } from '../../../ui/FilterBar'
import { useForm } from '../../../ui/form'
import { MoneyField } from '../../../ui/inputs'
import { ListRow } from '../../../ui/ListRow'
import { Loaded } from '../../../ui/Loaded'
import { OptionChips } from '../../../ui/OptionChips'
import { Page, useGoBack } from '../../../ui/Page'
import { PageForm } from '../../../ui/PageForm'
import { PaddedSectionTitle } from '../../../ui/rows'
import { SelectField } from '../../../ui/SelectField'
import { useSearch } from '../../../ui/search'
import { CameraPhotoButton, useCameraPhoto } from '../../photos/screens/camera-photo'
import type { IntakeForm } from '../intake-form'
import type { RecipientSuggestion } from '../recipients'
import { parcelIcon } from './kind-icons'

export function Component() {
  const start = useFreshCore((core) => core.parcels.intakeForm)
  return (
    <Page title="Catat paket" width={720}>
      <Loaded from={start}>{(loaded) => <Intake start={loaded} />}</Loaded>
    </Page>
  )
}

/**
 * These are the values of an untouched form, and they also fix its type for More. An amount of 0
 * means no COD, and the empty texts for room and courier mean unknown, which save turns into null.
 * The whole suggestion is kept in picked, not just its id, because the name field shows its label.
 */
const nothingYet = {
  kind: 'MAKANAN',
  recipientName: '',
  unitId: '',
  picked: null as RecipientSuggestion | null,
  courier: '',
  shelf: '',
  awb: '',
  codIdr: 0,
  codMode: 'HUBUNGI',
}

/** Made for a guard with a courier waiting: kind, a few letters of the name, photo, done. */
function Intake({ start }: { start: IntakeForm }) {
  const goBack = useGoBack()
  const guardCashReceipt = useCashReceiptGuard()
  const camera = useCameraPhoto()
  const form = useForm(nothingYet, {
    draft: 'package',
    // The guard is asked only if there is an amount and the mode isn't HUBUNGI. With codIdr 50000
    // and HUBUNGI the save goes on at once; with 50000 and another mode it depends on the guard's
    // answer; with 0 the mode doesn't matter.
    mayStart: async ({ codIdr, codMode }) =>
      codIdr === 0 || codMode === 'HUBUNGI' || guardCashReceipt(),
    // The pick is taken out of the values so that only its customerId is sent, and null goes along
    // if the name was merely typed. What remains in typed, such as the name, shelf and COD, passes
    // unchanged. The photo is awaited last, as a picture still being prepared doesn't hold back
    // the check below.
    save: async (core, { picked, unitId, courier, ...typed }) =>
      core.parcels.takeIn(
        {
          ...typed,
          customerId: picked?.customerId ?? null,
          unitId: unitId || null,
          courier: courier || null,
        },
        await camera.ready(),
      ),
    // The message comes from the result of takeIn, so its wording can differ from parcel to
    // parcel.
    doneText: ({ text }) => text,
    onSaved: goBack,
  })
  const { values, set } = form
  // Food and drinks are the exceptions, not the rule: a kind added to start.kinds later needs a
  // photo until it is named here.
  const needsPhoto = values.kind !== 'MAKANAN' && values.kind !== 'MINUMAN'
  // For food and drinks this is false at once, so no photo is asked. For the rest, a photo being
  // taken counts as present, and save waits for it. Changing the kind therefore changes the rule
  // for a form that is already filled in.
  const photo = form.checked(
    'photo',
    needsPhoto &&
      !camera.photo &&
      !camera.busy &&
      'Foto paket & label wajib untuk barang dan dokumen',
  )
  return (
    <PageForm
      form={form}
      submit="Simpan paket"
      icon={Check}
      locked={!start.canReceive && 'Anda tidak diberi izin menerima paket. Hubungi pemilik kos.'}
      testId="package-save"
    >
      <PaddedSectionTitle>Jenis</PaddedSectionTitle>
      <Box
        sx={{
          display: 'grid',
          gridTemplateColumns: 'repeat(auto-fit, minmax(7.5rem, 1fr))',
          gap: 1,
        }}
      >
        {start.kinds.map(({ value, label }) => (
          <ChoiceChip
            key={value}
            label={label}
            icon={parcelIcon(value)}
            chosen={value === values.kind}
            onClick={() => set({ kind: value })}
            testId={`package-kind-${value}`}
          />
        ))}
      </Box>

      <PaddedSectionTitle>Untuk siapa</PaddedSectionTitle>
      <TextField
        label="Nama seperti tertulis di paket"
        autoComplete="off"
        {...form.text('recipientName', {
          help: values.picked
            ? `Penghuni dipilih: ${values.picked.label}`
            : 'Ketik 2 huruf untuk saran penghuni',
        })}
        onChange={({ target }) => {
          // Typing undoes the pick, or the parcel would be saved under the customerId of somebody
          // whose name no longer stands in the field. The room that came with the pick stays. This
          // handler stands after the spread of form.text, so it is the one that counts and must
          // set the name itself.
          set({ recipientName: target.value, picked: null })
          // Who is found stands below, where the phone's keyboard leaves little room.
          target.scrollIntoView({ block: 'start' })
        }}
        slotProps={{
          input: {
            endAdornment: values.picked && (
              <IconButton
                aria-label="Hapus pilihan"
                edge="end"
                onClick={() => set({ picked: null })}
              >
                <Close />
              </IconButton>
            ),
          },
          htmlInput: {
            'data-testid': 'package-name',
            maxLength: 80,
            style: { scrollMarginTop: 16 },
          },
        }}
      />
      {!values.picked && (
        <FoundRecipients
          typed={values.recipientName}
          onPick={(picked) => set({ picked, unitId: picked.unitId })}
        />
      )}
      <SelectField
        label="Nomor kamar (pilihan)"
        options={[{ value: '', label: 'Tidak tahu' }, ...start.rooms]}
        testId="package-unit"
        {...form.text('unitId')}
        onChange={({ target }) => set({ unitId: target.value, picked: null })}
        sx={{ mt: 2 }}
      />

      <PaddedSectionTitle>Kurir</PaddedSectionTitle>
      <FilterBar
        options={start.couriers}
        value={values.courier}
        onChange={(courier) => set({ courier: courier === values.courier ? '' : courier })}
        testId="package-courier"
      />

      <Box sx={{ pt: 2 }}>
        <CameraPhotoButton
          camera={camera}
          name="photo"
          label={needsPhoto ? 'Foto paket & label (wajib)' : 'Foto paket (pilihan)'}
          doneLabel="Foto paket tersimpan"
          testId="package-photo"
          fullWidth
          variant="outlined"
          color={photo.error ? 'error' : 'primary'}
        />
        {photo.error && <FormHelperText error>{photo.helperText}</FormHelperText>}
      </Box>
      <More form={form} codModes={start.codModes} />
    </PageForm>
  )
}

interface FoundRecipientsProps {
  typed: string
  onPick: (recipient: RecipientSuggestion) => void
}

/**
 * Suggestions show only from two letters on, counted without outer spaces: " a " has one and shows
 * nothing. No match shows nothing either, as a name that belongs to no known tenant is still a
 * valid entry. The caller takes this away once somebody is picked.
 */
function FoundRecipients({ typed, onPick }: FoundRecipientsProps) {
  // The empty default covers the time before the first answer, so the form shows no loading state
  // between its fields.
  const { data: found = [] } = useSearch((core) => core.parcels.suggestRecipients, typed)
  if (typed.trim().length < 2 || found.length === 0) return null
  return (
    <Card sx={{ mt: 1 }}>
      <List disablePadding>
        {found.map((recipient) => (
          <ListRow
            key={recipient.customerId + recipient.unitId}
            icon={PersonOutlined}
            title={recipient.label}
            details={`Kamar ${recipient.unitCode}`}
            onClick={() => onPick(recipient)}
            trailing={null}
            testId={`package-hint-${recipient.customerId}`}
          />
        ))}
      </List>
    </Card>
  )
}

/**
 * The type of the form as Intake makes it, with the result of saving left unknown because More
 * only reads and sets values.
 */
type IntakeValues = ReturnType<typeof useForm<typeof nothingYet, unknown>>

/** It opens below the edge of a small screen. */
const showWhole = (section: HTMLElement | null) => section?.scrollIntoView({ block: 'nearest' })

/** What most parcels do without. */
function More({ form, codModes }: { form: IntakeValues } & Pick<IntakeForm, 'codModes'>) {
  const { values, set } = form
  // The section starts open if an amount is already there, so that a COD sum isn't hidden behind
  // the button. This is read once, when More first appears: clearing the amount later doesn't
  // close it. A shelf or receipt number alone leaves it closed.
  const [isOpen, setOpen] = useState(values.codIdr > 0)
  return (
    <>
      <Button
        onClick={() => setOpen(!isOpen)}
        endIcon={isOpen ? <ExpandLess /> : <ExpandMore />}
        aria-expanded={isOpen}
        data-testid="package-more"
        sx={{ alignSelf: 'flex-start', mt: 1 }}
      >
        Rak, resi, COD
      </Button>
      {isOpen && (
        <Stack ref={showWhole} spacing={2} sx={{ pt: 1 }}>
          <Stack direction="row" spacing={2}>
            <TextField
              label="Rak"
              autoComplete="off"
              slotProps={{ htmlInput: { 'data-testid': 'package-shelf', maxLength: 20 } }}
              {...form.text('shelf')}
            />
            <TextField
              label="Nomor resi"
              autoComplete="off"
              slotProps={{ htmlInput: { 'data-testid': 'package-awb', maxLength: 60 } }}
              {...form.text('awb')}
            />
          </Stack>
          <MoneyField
            label="COD (bayar di tempat)"
            testId="package-cod"
            {...form.money('codIdr')}
          />
          <OptionChips
            options={codModes}
            value={values.codMode}
            onChange={(codMode) => set({ codMode })}
            testId="package-cod"
          />
        </Stack>
      )}
    </>
  )
}
