/*
 * Holds two parts of the new-lease form: rent with its period and start day, and the deposit with
 * what is paid of it. Both read and write the same form, and agreed ties a money field to the
 * matching price of the chosen room. Until a room is chosen those prices are undefined, and the
 * hints that compare with the room's today stay away. A booking adds its own notes and, if its
 * money becomes deposit, lowers what is still to be paid.
 */
import EventOutlined from '@mui/icons-material/EventOutlined'
import { Alert, Box, Button, Stack, Typography } from '@mui/material'
import { Link } from 'react-router'
import { ChoiceChip } from '../../../../ui/ChoiceChip'
import { DateFieldTile, MoneyField } from '../../../../ui/inputs'
import { OptionChips } from '../../../../ui/OptionChips'
import { PaddedSectionTitle } from '../../../../ui/rows'
import { shortDateText } from '../../../../values/days'
import { rupiahText } from '../../../../values/money'
import { leaseEndDate } from '../../../leases/lease-period'
import { leasePeriodLabel } from '../../../leases/lease-period-text'
import type { NewLeaseForm } from '../../../leases/new-lease-form'
import { isPaidAhead } from './typed-lease'
import type { LeaseForm } from './use-new-lease-form'

interface PartProps {
  form: LeaseForm
  start: NewLeaseForm
}

/** Who moves into the app with the house may have lived there for many years. */
const MOST_DAYS_THERE = 30 * 365

/**
 * Choosing another period also sets periodPriceIdr to null, so a price agreed for one length isn't
 * carried over to another. The period price is asked only when isPaidAhead says so, beside the
 * monthly rent and not in place of it.
 */
export function RentFields({ form, start }: PartProps) {
  const { values, set, room, agreed } = form
  const { periodMonths } = values
  // Kept in a variable because its value is needed again: a rent of 0 is accepted, and once a room
  // is chosen a helper text says what it means.
  const rent = agreed('monthlyIdr', room?.monthlyIdr)
  // Can be empty for a lease without an end, and then no warning appears. With an end before the
  // room's today, the user is told that the lease has already run out, but nothing here stops the
  // form.
  const endOn = leaseEndDate(values.startOn, periodMonths)
  return (
    <>
      <PaddedSectionTitle>Lama sewa & harga</PaddedSectionTitle>
      <OptionChips
        options={start.periods}
        value={periodMonths}
        onChange={(months) => set({ periodMonths: months, periodPriceIdr: null })}
        testId="lease-months"
      />
      <Stack spacing={2} sx={{ pt: 2 }}>
        <MoneyField
          label="Sewa per bulan"
          testId="lease-monthly"
          {...rent}
          {...(room && rent.value === 0 && { helperText: 'Kosong berarti tanpa sewa.' })}
        />
        {isPaidAhead(values) && (
          <MoneyField
            label={`Harga ${leasePeriodLabel(periodMonths)} (dibayar di muka)`}
            testId="lease-period-price"
            {...agreed('periodPriceIdr', room?.periodPrices[periodMonths])}
          />
        )}
      </Stack>
      <Box sx={{ mx: -2, pt: 1 }}>
        <DateFieldTile
          icon={EventOutlined}
          label="Tanggal masuk"
          day={values.startOn}
          onChange={(startOn) => set({ startOn })}
          daysBack={MOST_DAYS_THERE}
          testId="lease-start"
        />
      </Box>
      {start.booking && room && values.startOn > room.today && (
        <Typography variant="body2" color="textSecondary" data-testid="lease-starts-later">
          Sewa dihitung mulai tanggal ini. Sudah masuk? Pilih hari ini.
        </Typography>
      )}
      {endOn && room && endOn < room.today && (
        <Alert severity="warning" data-testid="lease-ended">
          Kontrak sudah habis {shortDateText(endOn)}. Isi tanggal perpanjangan terakhir, atau pilih
          Bulanan terus.
        </Alert>
      )}
      {form.billing && (
        <BillingStart
          options={form.billing.options}
          value={form.billing.value}
          onChange={(billingStart) => set({ billingStart })}
          canImport={start.canImport}
        />
      )}
    </>
  )
}

/**
 * Everything but canImport is passed straight on to OptionChips, so these names must match its
 * props. The block appears only when form.billing is set.
 */
interface BillingStartProps {
  options: { value: string; label: string }[]
  value: string
  onChange: (start: string) => void
  canImport: boolean
}

/** Of somebody who has lived there for a while: what they paid so far stands in the old books. */
const BillingStart = ({ canImport, ...choice }: BillingStartProps) => (
  <Stack spacing={1} sx={{ pb: 1 }}>
    <Typography variant="subtitle2">Ditagih mulai</Typography>
    <OptionChips {...choice} testId="lease-billing" />
    {canImport && (
      <Box>
        <Button component={Link} to="/pengaturan/impor">
          Banyak penghuni lama? Impor dari Excel
        </Button>
      </Box>
    )}
  </Stack>
)

/**
 * Offered only for money received now. A deposit that was already held asks for no method, as it
 * isn't entered as today's cash.
 */
const methods = [
  { value: 'CASH', label: 'Tunai' },
  { value: 'TRANSFER', label: 'Transfer' },
  { value: 'QRIS_STATIC', label: 'QRIS' },
]

/**
 * isOldDeposit turns the paid field from money received into money already held: the label, the
 * help text and the chip change, and the method disappears. The field also shows then for a user
 * who otherwise can't take money.
 */
export function DepositFields({ form, start }: PartProps) {
  const { values, set, room, agreed, isOldDeposit } = form
  const { depositPaidIdr } = values
  // Without a booking these defaults make the booking money 0, so the note about it is hidden and
  // the rest equals the full deposit.
  const { heldIdr = 0, becomesDeposit = false } = start.booking ?? {}
  // The third argument is a hint on how the deposit was suggested; without a room, or without
  // depositMonths, it speaks of 1 month's rent.
  const deposit = agreed(
    'depositIdr',
    room?.depositIdr,
    `Saran: ${room?.depositMonths ?? 1} × sewa bulanan. Boleh 0.`,
  )
  // What is still to come after the booking money, if that counts towards the deposit. With a
  // deposit of 1,000,000 and 300,000 held, 700,000 is left; if the held money is for the first
  // rent instead, it stays 1,000,000. At 0 or below, the chip for the full amount isn't shown.
  const rest = deposit.value - (becomesDeposit ? heldIdr : 0)
  // Worked out from the amounts and not stored, so typing the exact rest also marks the chip as
  // chosen, and a different deposit can unmark it. Tapping a chosen chip sets the paid amount back
  // to 0.
  const isAllPaid = depositPaidIdr === rest
  return (
    <>
      <PaddedSectionTitle>Uang jaminan (deposit)</PaddedSectionTitle>
      <Stack spacing={2}>
        <MoneyField label="Deposit" testId="lease-deposit" {...deposit} />
        {heldIdr > 0 && (
          <Typography data-testid="lease-held">
            Tanda jadi {rupiahText(heldIdr)} sudah diterima.{' '}
            {becomesDeposit ? 'Uang itu jadi bagian deposit.' : 'Uang itu untuk sewa pertama.'}
          </Typography>
        )}
        {(start.canTakeMoney || isOldDeposit) && (
          <>
            <MoneyField
              label={
                isOldDeposit
                  ? 'Deposit yang sudah Anda pegang (boleh kosong)'
                  : 'Deposit diterima sekarang (boleh kosong)'
              }
              testId="lease-deposit-paid"
              {...form.money('depositPaidIdr', {
                check: (paid) => paid > deposit.value && 'Lebih besar dari deposit',
                ...(isOldDeposit && { help: 'Saldo awal, tidak masuk kas hari ini' }),
              })}
            />
            {rest > 0 && (
              <Box>
                <ChoiceChip
                  label={`${isOldDeposit ? 'Dipegang' : 'Diterima'} penuh ${rupiahText(rest)}`}
                  chosen={isAllPaid}
                  onClick={() => set({ depositPaidIdr: isAllPaid ? 0 : rest })}
                  testId="lease-deposit-all"
                />
              </Box>
            )}
            {depositPaidIdr > 0 && !isOldDeposit && (
              <OptionChips
                options={methods}
                value={values.method}
                onChange={(method) => set({ method })}
                testId="lease-method"
              />
            )}
          </>
        )}
      </Stack>
    </>
  )
}
