/*
 * Records a guest who stays overnight under a lease, shows the cost while the form is filled in,
 * and goes on to payment if something is due. The route gives the lease, and the query string or
 * the router state may fill in some values beforehand. Component loads the starting values and
 * mounts Form with them; Form saves under a stay id fixed at mount and then asks what is owed.
 * Quote only reads the form's values and never holds up the saving.
 */
import Add from '@mui/icons-material/Add'
import Check from '@mui/icons-material/Check'
import EventOutlined from '@mui/icons-material/EventOutlined'
import Remove from '@mui/icons-material/Remove'
import { Box, FormHelperText, IconButton, Stack, TextField, Typography } from '@mui/material'
import { keepPreviousData, useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { useLocation, useParams, useSearchParams } from 'react-router'
import { coreQuery, useCoreClient, useFreshCore } from '../../../ui/core'
import { useForm } from '../../../ui/form'
import { DateFieldTile } from '../../../ui/inputs'
import { Loaded } from '../../../ui/Loaded'
import { OptionChips } from '../../../ui/OptionChips'
import { Page, useGoBack } from '../../../ui/Page'
import { PageForm } from '../../../ui/PageForm'
import { KeyValueRow, PaddedSectionTitle } from '../../../ui/rows'
import { addDays } from '../../../values/days'
import type { GuestForm } from '../guest-form'
import type { GuestDue } from '../guest-payments'
import type { PlannedStay } from '../guest-quote'
import { GuestPaymentDialog } from './GuestPaymentDialog'

export function Component() {
  const { id = '' } = useParams()
  // Without the parameter get returns null; the form call then receives undefined, as if no night
  // had been given.
  const night = useSearchParams()[0].get('malam') ?? undefined
  /** Who and how many they are, when the gate has written it down. */
  const known: Partial<GuestForm['values']> | null = useLocation().state
  // What the router state knows is spread over the loaded values, so it wins field by field, and
  // null adds nothing.
  const start = useFreshCore((core) => core.guests.form, id, night)
  return (
    <Page
      title={start.data ? `Tamu menginap · ${start.data.roomCode}` : 'Tamu menginap'}
      width={720}
    >
      <Loaded from={start}>
        {(loaded) => (
          <Form leaseId={id} start={{ ...loaded, values: { ...loaded.values, ...known } }} />
        )}
      </Loaded>
    </Page>
  )
}

/**
 * The empty string stands for no answer. The form shows a null gender as this chip, and turns the
 * chip back into null when it is tapped.
 */
const genders = [
  { value: '', label: 'Tidak diisi' },
  { value: 'L', label: 'Pria' },
  { value: 'P', label: 'Wanita' },
] as const

function Form({ leaseId, start }: { leaseId: string; start: GuestForm }) {
  const goBack = useGoBack()
  // Kept from the first render, so that freshly loaded start values can't change it. A save that
  // is tried again goes out under the same id and not as another stay.
  const [stayId] = useState(start.stayId)
  // Set once the stay is saved and something is owed. It opens the payment dialog and disables the
  // submit button, so the stay isn't saved again behind it.
  const [due, setDue] = useState<GuestDue>()
  const form = useForm(start.values, {
    draft: `tamu/${leaseId}`,
    // The stay must be recorded before due can be asked for it by its id.
    save: async (core, typed) => {
      await core.guests.record({ leaseId, ...typed }, stayId)
      return core.guests.due(stayId)
    },
    doneText: 'Tamu menginap dicatat',
    // With nothing owed the screen goes back at once. Otherwise it waits until the payment dialog
    // closes, whether or not anything was paid: the stay is recorded by then.
    onSaved: (owed) => (owed ? setDue(owed) : goBack()),
  })
  // Picking a first night moves the day of leaving only if that would no longer come after it.
  // With a stay from 10 to 12 May, picking the 12th moves leaving to the 13th, while picking the
  // 11th keeps the 12th.
  const { values, set } = form
  // The date tiles take no error text, so the message for the day of leaving is read here and
  // shown below them.
  const leaving = form.checked('toOn', false)
  return (
    <>
      <PageForm
        form={form}
        submit="Simpan tamu"
        icon={Check}
        missing={!values.guestName.trim() && 'Isi nama tamu dulu'}
        disabled={due !== undefined}
        locked={!start.canSave && 'Peran Anda tidak bisa mencatat tamu menginap.'}
        testId="guest-save"
      >
        <TextField
          label="Nama tamu"
          autoCapitalize="words"
          autoComplete="off"
          slotProps={{ htmlInput: { 'data-testid': 'guest-name', maxLength: 120 } }}
          {...form.text('guestName')}
        />

        <PaddedSectionTitle>Hubungan</PaddedSectionTitle>
        <Stack spacing={2}>
          <OptionChips
            options={start.relations}
            value={values.relation}
            onChange={(relation) => set({ relation })}
            testId="guest-rel"
          />
          <OptionChips
            options={genders}
            value={values.guestGender ?? ''}
            onChange={(gender) => set({ guestGender: gender || null })}
            testId="guest-gender"
          />
          <GuestCount count={values.guestCount} onChange={(guestCount) => set({ guestCount })} />
        </Stack>

        <Box sx={{ mx: -2 }}>
          <DateFieldTile
            icon={EventOutlined}
            label="Malam pertama"
            day={values.fromOn}
            onChange={(fromOn) =>
              set({ fromOn, ...(values.toOn <= fromOn && { toOn: addDays(fromOn, 1) }) })
            }
            testId="guest-from"
          />
          <DateFieldTile
            icon={EventOutlined}
            label="Pulang"
            day={values.toOn}
            onChange={(toOn) => set({ toOn })}
            testId="guest-to"
          />
          {leaving.error && (
            <FormHelperText error sx={{ mx: 2 }}>
              {leaving.helperText}
            </FormHelperText>
          )}
        </Box>
        <Quote leaseId={leaseId} stay={values} />

        <PaddedSectionTitle>Cara bayar</PaddedSectionTitle>
        <OptionChips
          options={start.payModes}
          value={values.payMode}
          onChange={(payMode) => set({ payMode })}
          testId="guest-pay"
        />
        <TextField
          label="Catatan (boleh kosong)"
          multiline
          sx={{ mt: 3 }}
          slotProps={{ htmlInput: { 'data-testid': 'guest-note', maxLength: 300 } }}
          {...form.text('note')}
        />
      </PageForm>
      {due && <GuestPaymentDialog due={due} onClose={goBack} />}
    </>
  )
}

/**
 * The buttons keep the count from 1 to 10: at 1 the minus is disabled, at 10 the plus.
 */
const GuestCount = ({ count, onChange }: { count: number; onChange: (count: number) => void }) => (
  <Box sx={{ display: 'flex', alignItems: 'center' }}>
    <Typography sx={{ flex: 1 }}>Jumlah tamu</Typography>
    <IconButton aria-label="Kurangi" disabled={count < 2} onClick={() => onChange(count - 1)}>
      <Remove />
    </IconButton>
    <Typography aria-live="polite" sx={{ minWidth: 24, textAlign: 'center' }}>
      {count}
    </Typography>
    <IconButton
      aria-label="Tambah"
      disabled={count > 9}
      onClick={() => onChange(count + 1)}
      data-testid="guest-more"
    >
      <Add />
    </IconButton>
  </Box>
)

/** What the stay will cost, and what the house has against it. */
function Quote({ leaseId, stay }: { leaseId: string; stay: PlannedStay }) {
  const core = useCoreClient()
  const { fromOn, toOn, guestCount, guestGender, payMode } = stay
  // The form hands over all its values, with name and note among them. Only those that bear on the
  // cost are picked, so typing a name asks the same question as before.
  const planned = { leaseId, fromOn, toOn, guestCount, guestGender, payMode }
  // The last quote stays visible while a new one is worked out, so the section doesn't flicker
  // with each change. With gcTime 0 an answer is dropped once nothing shows it, so going back to
  // earlier dates works the quote out afresh.
  const { data: quote } = useQuery({
    ...coreQuery(core.guests.quote, planned),
    placeholderData: keepPreviousData,
    gcTime: 0,
  })
  // Until the first answer there is no earlier quote to keep, so the section is left out.
  if (!quote) return null
  return (
    <Box component="section" data-testid="guest-quote">
      <PaddedSectionTitle>Biaya</PaddedSectionTitle>
      <KeyValueRow label={quote.nights} value={quote.amount} strong />
      {quote.warnings.map((text) => (
        <Typography key={text} variant="body2" color="error" sx={{ py: 0.5 }}>
          ⚠ {text}
        </Typography>
      ))}
    </Box>
  )
}
