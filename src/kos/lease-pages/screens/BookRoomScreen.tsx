/*
 * Holds a room for somebody until a chosen day, with or without money paid down. The room and the
 * prospect come from the address, and the core answers with the starting values and with what this
 * user may do, which decides the fields that are shown. The hook keeps the typed values, and after
 * saving it opens the chat with the tenant and goes on to the new lease. Picking a known tenant
 * takes the place of typing a name and phone.
 */
import EventOutlined from '@mui/icons-material/EventOutlined'
import PersonSearch from '@mui/icons-material/PersonSearch'
import WhatsApp from '@mui/icons-material/WhatsApp'
import { Box, Card, FormHelperText, Stack, TextField } from '@mui/material'
import { useState } from 'react'
import { useNavigate, useSearchParams } from 'react-router'
import { useCashReceiptGuard } from '../../../pos/cash/screens/cash-receipt-guard'
import { useCoreClient, useFreshCore } from '../../../ui/core'
import { required, useForm } from '../../../ui/form'
import { DateFieldTile, MoneyField } from '../../../ui/inputs'
import { ListRow } from '../../../ui/ListRow'
import { Loaded } from '../../../ui/Loaded'
import { OptionChips } from '../../../ui/OptionChips'
import { Page } from '../../../ui/Page'
import { PageForm } from '../../../ui/PageForm'
import { PaddedSectionTitle } from '../../../ui/rows'
import { openWhatsAppChat } from '../../../ui/whatsapp-chat'
import type { BookingForm } from '../../leases/booking-form'
import { TenantPickerSheet } from '../../tenants/screens/TenantPickerSheet'

/**
 * These two are not fields of the form, so they are handed on separately up to the save.
 */
interface Origin {
  unitId: string
  prospectId: string | null
}

export function Component() {
  const [params] = useSearchParams()
  // Without a room in the address the id is an empty string, while a prospect that is not there
  // stays null.
  const origin = { unitId: params.get('kamar') ?? '', prospectId: params.get('prospek') }
  const start = useFreshCore((core) => core.leases.bookingForm, origin.unitId, origin.prospectId)
  const title = start.data ? `Tanda jadi kamar ${start.data.roomCode}` : 'Tanda jadi'
  return (
    <Page title={title} width={720}>
      <Loaded from={start}>{(loaded) => <Form origin={origin} start={loaded} />}</Loaded>
    </Page>
  )
}

/**
 * Cash has to stay first: where only cash is taken, the form shows just the first entry of this
 * list.
 */
const methods = [
  { value: 'CASH', label: 'Tunai' },
  { value: 'TRANSFER', label: 'Transfer' },
  { value: 'QRIS_STATIC', label: 'QRIS' },
]

/**
 * A draft is kept under the prospect if there is one, otherwise under the room. Two prospects for
 * the same room therefore do not share a draft, but one prospect looking at two rooms does.
 */
function useBookingForm({ unitId, prospectId }: Origin, start: BookingForm) {
  const core = useCoreClient()
  const navigate = useNavigate()
  const mayTakeCash = useCashReceiptGuard()
  // The amount starts at 0 and the method at cash. Whoever may not take money never sees those
  // fields, and a booking of 0 passes the cash check below.
  return useForm(
    { ...start.values, customerId: null as string | null, amount: 0, method: 'CASH', note: '' },
    {
      draft: `booking/${prospectId ?? unitId}`,
      // The guard is asked only when cash really changes hands: 200,000 by transfer goes through
      // without it, 200,000 in cash does not.
      mayStart: async ({ amount, method }) => amount === 0 || method !== 'CASH' || mayTakeCash(),
      // The room and prospect stand after the typed values, so nothing in the form can replace
      // them.
      save: (client, typed) => client.leases.book({ ...typed, unitId, prospectId }),
      // The message can only be fetched now, since it needs the id that saving returned.
      onSaved: async (leaseId) => {
        const { phone, text } = await core.leases.bookingChat(leaseId)
        openWhatsAppChat(phone, text)
        // Replacing the entry keeps the back button from returning to a form that has already been
        // saved.
        navigate(`/kontrak/${leaseId}`, { replace: true })
      },
    },
  )
}

/**
 * Two things can lock the form: a role that may not save, which has its own text, and otherwise
 * the refusal that came with the starting values.
 */
function Form({ origin, start }: { origin: Origin; start: BookingForm }) {
  const form = useBookingForm(origin, start)
  const { values, set } = form
  // The date tile is given no error of its own, so the check is made here and its text stands
  // under the tile.
  const dayProblem = form.checked('bookedUntil', false)
  return (
    <PageForm
      form={form}
      submit="Simpan & kirim WA"
      icon={WhatsApp}
      locked={start.canSave ? start.refusal : 'Peran Anda tidak bisa memesan kamar.'}
      testId="booking-save"
    >
      <Stack spacing={2}>
        {start.canPickTenants && <TenantRow {...values} onPick={set} />}
        {!values.customerId && (
          <>
            <TextField
              label="Nama"
              autoCapitalize="words"
              autoComplete="off"
              slotProps={{ htmlInput: { 'data-testid': 'booking-name', maxLength: 240 } }}
              {...form.text('name', { check: required })}
            />
            <TextField
              label="No. HP (WA)"
              type="tel"
              autoComplete="off"
              slotProps={{ htmlInput: { 'data-testid': 'booking-phone', maxLength: 60 } }}
              {...form.text('phone', { check: required })}
            />
          </>
        )}
        {start.canTakeMoney && (
          <MoneyField
            label="Tanda jadi"
            testId="booking-amount"
            {...form.money('amount', {
              help: `Tanda jadi ${start.becomesDeposit ? 'jadi bagian deposit' : 'memotong sewa pertama'}. Bila batal, hangus.`,
            })}
          />
        )}
      </Stack>
      <Box sx={{ mx: -2, pt: 1 }}>
        <DateFieldTile
          icon={EventOutlined}
          label="Kamar disimpan sampai"
          day={values.bookedUntil}
          onChange={(bookedUntil) => set({ bookedUntil })}
          testId="booking-until"
        />
        {dayProblem.error && (
          <FormHelperText error sx={{ mx: 2 }}>
            {dayProblem.helperText}
          </FormHelperText>
        )}
      </Box>
      {start.canTakeMoney && (
        <>
          <PaddedSectionTitle>Cara bayar</PaddedSectionTitle>
          <OptionChips
            options={start.takesOnlyCash ? methods.slice(0, 1) : methods}
            value={values.method}
            onChange={(method) => set({ method })}
            testId="booking-method"
          />
        </>
      )}
      <TextField
        label="Catatan (boleh kosong)"
        multiline
        sx={{ mt: 3 }}
        slotProps={{ htmlInput: { 'data-testid': 'booking-note', maxLength: 300 } }}
        {...form.text('note')}
      />
    </PageForm>
  )
}

interface TenantRowProps {
  customerId: string | null
  name: string
  /**
   * Id and name travel together: the id hides the typed fields, and the name is what the row then
   * shows.
   */
  onPick: (holder: { customerId: string; name: string }) => void
}

/**
 * The sheet exists only while somebody is picking, and until a tenant is chosen the row says that
 * typing below will do as well.
 */
function TenantRow({ customerId, name, onPick }: TenantRowProps) {
  const [isPicking, setPicking] = useState(false)
  return (
    <Card>
      <ListRow
        inItem
        icon={PersonSearch}
        title={customerId ? name : 'Pilih penghuni yang sudah ada'}
        details={!customerId && 'Atau isi nama & HP di bawah'}
        onClick={() => setPicking(true)}
        testId="booking-pick"
      />
      {isPicking && (
        <TenantPickerSheet
          onPick={(id, picked) => {
            // The form's own setter is passed in as this callback, so the keys must be the names
            // of the form's fields.
            onPick({ customerId: id, name: picked })
            setPicking(false)
          }}
          onClose={() => setPicking(false)}
        />
      )}
    </Card>
  )
}
