/*
 * Draws a switch for each monthly fee and, once a fee is on, the fields it needs: plates for a fee
 * tied to vehicles, or a count. Everything typed lives in form.values.fees, keyed by fee code, and
 * a code with undefined is a fee that is off. The folded section shows a summary made from the
 * same values, so the choices can be read without opening it.
 */
import { Alert, Button, Stack, TextField } from '@mui/material'
import { SwitchRow } from '../../../../ui/choice-rows'
import { DigitsField } from '../../../../ui/inputs'
import type { FeeChoice } from '../../../leases/new-lease-form'
import { FoldedSection } from './FoldedSection'
import type { TypedFee } from './typed-lease'
import type { LeaseForm } from './use-new-lease-form'

/** What the tenant pays every month beside the rent. */
export function FeeFields({ form, fees }: { form: LeaseForm; fees: FeeChoice[] }) {
  const { values, set, quotaNotes } = form
  // Copies the record and replaces one code, so the other fees keep what was typed. Switching a
  // fee off stores undefined and loses its count and plates; switching it on again starts from a
  // count of '1' and one empty plate.
  const change = (code: string, typed: TypedFee | undefined) =>
    set({ fees: { ...values.fees, [code]: typed } })
  return (
    <FoldedSection
      title="Biaya lain bulanan"
      summary={feeSummary(fees, values.fees)}
      testId="lease-fees"
    >
      {fees.map((fee) => {
        // Undefined means the switch is off. A fee with needsPlate gets plate fields and never the
        // count field, even if isCounted is set too. A fee that isn't priced gets no onChange.
        // Quota notes are matched by their beginning, the fee's label followed by a colon and a
        // space, so a change in that wording would hide them here.
        const typed = values.fees[fee.code]
        return (
          <Stack key={fee.code}>
            <SwitchRow
              label={fee.label}
              hint={fee.details}
              checked={typed !== undefined}
              onChange={
                fee.isPriced
                  ? (on) => change(fee.code, on ? { count: '1', plates: [''] } : undefined)
                  : undefined
              }
              testId={`lease-fee-${fee.code}`}
            />
            {typed && fee.needsPlate && (
              <Plates fee={fee} typed={typed} onChange={(next) => change(fee.code, next)} />
            )}
            {quotaNotes
              .filter((note) => note.startsWith(`${fee.label}: `))
              .map((note) => (
                <Alert key={note} severity="warning" sx={{ mb: 1 }}>
                  {note}
                </Alert>
              ))}
            {typed && fee.isCounted && !fee.needsPlate && (
              <DigitsField
                label={`Jumlah ${fee.unitLabel}`.trim()}
                value={typed.count}
                maxLength={3}
                onChange={({ target }) => change(fee.code, { ...typed, count: target.value })}
                testId={`lease-count-${fee.code}`}
                sx={{ my: 1 }}
              />
            )}
          </Stack>
        )
      })}
    </FoldedSection>
  )
}

interface PlatesProps {
  fee: FeeChoice
  typed: TypedFee
  onChange: (typed: TypedFee) => void
}

/**
 * Edits go out as a new TypedFee with a copied list, leaving the form's own array untouched. A row
 * can be emptied but not removed, so blank plates may stay between filled ones.
 */
const Plates = ({ fee, typed, onChange }: PlatesProps) => (
  <Stack spacing={1.5} sx={{ py: 1, alignItems: 'flex-start' }}>
    {typed.plates.map((plate, index) => (
      <TextField
        // biome-ignore lint/suspicious/noArrayIndexKey: a vehicle is its place in the list
        key={index}
        label={`Plat nomor ${fee.unitLabel}`.trim()}
        value={plate}
        autoFocus={plate === ''}
        autoCapitalize="characters"
        autoComplete="off"
        {...(!hasPlate(typed) && { helperText: 'Tanpa plat, biaya ini tidak ditagih.' })}
        onChange={({ target }) =>
          onChange({ ...typed, plates: typed.plates.with(index, target.value) })
        }
        slotProps={{
          htmlInput: {
            maxLength: 15,
            style: { textTransform: 'uppercase' },
            'data-testid': `lease-plate-${fee.code}-${index}`,
          },
        }}
      />
    ))}
    <Button onClick={() => onChange({ ...typed, plates: [...typed.plates, ''] })}>
      Tambah {fee.unitLabel || 'kendaraan'}
    </Button>
  </Stack>
)

/**
 * One plate with something other than spaces is enough: ['', ' '] gives false, ['', 'B 12'] gives
 * true.
 */
const hasPlate = ({ plates }: TypedFee) => plates.some((plate) => plate.trim())

function feeSummary(fees: FeeChoice[], typed: Record<string, TypedFee | undefined>) {
  // Fees that are off return an empty array, which flatMap drops. With a parking fee on but no
  // plate and a laundry fee on, the summary reads 'Parkir (isi platnya), Laundry'.
  const ticked = fees.flatMap(({ code, label, needsPlate }) => {
    const fee = typed[code]
    if (!fee) return []
    return needsPlate && !hasPlate(fee) ? `${label} (isi platnya)` : label
  })
  // With no fee on, join gives an empty string and 'Tidak ada' takes its place.
  return ticked.join(', ') || 'Tidak ada'
}
