/*
 * Records what a repair cost and whether the building or the tenant bears it. The chosen mode
 * steers the form: a charge to the tenant asks for a reason, unless there is a bill already, in
 * which case saving is disabled and a button leads to that bill. Whether the tenant can be
 * charged, and which bill it is, comes from `costs`.
 */
import { Alert, Button, TextField } from '@mui/material'
import { Link } from 'react-router'
import { asOptions, moduleCatalog } from '../../../catalog/module-catalog'
import { FormDialog } from '../../../ui/FormDialog'
import { useForm } from '../../../ui/form'
import { MoneyField } from '../../../ui/inputs'
import { OptionChips } from '../../../ui/OptionChips'
import type { TicketCosts } from '../ticket-costs'

/**
 * Built once for all tickets; the dialog leaves out PENGHUNI where canCharge is false.
 */
const modes = asOptions(moduleCatalog.kos.ticketCostModes)

interface TicketCostDialogProps {
  id: string
  costs: TicketCosts
  onClose: () => void
}

export function TicketCostDialog({ id, costs, onClose }: TicketCostDialogProps) {
  const { canCharge, bill } = costs
  // GEDUNG is offered for every ticket, so it can be the default. The amount of 0 does not pass
  // its check and has to be replaced.
  const form = useForm(
    { amountIdr: 0, mode: 'GEDUNG', reason: '' },
    {
      save: (core, cost) => core.tickets.addCost(id, cost),
      doneText: 'Biaya tercatat',
      onSaved: onClose,
    },
  )
  const { values, set } = form
  const isCharge = values.mode === 'PENGHUNI'
  // A bill stands in the way of PENGHUNI only: back on GEDUNG, the form can be saved again.
  const isBilled = isCharge && bill !== undefined
  return (
    <FormDialog
      form={form}
      title="Biaya perbaikan"
      submit="Simpan"
      testId="cost-ok"
      disabled={isBilled}
      onClose={onClose}
    >
      <MoneyField
        label="Biaya"
        testId="cost-amount"
        {...form.money('amountIdr', { check: (amount) => !amount && 'Isi biaya lebih dari 0' })}
      />
      <OptionChips
        options={modes.filter(({ value }) => value !== 'PENGHUNI' || canCharge)}
        value={values.mode}
        onChange={(mode) => set({ mode })}
        testId="cost-mode"
      />
      {isBilled && (
        <Alert severity="info" icon={false}>
          Biaya untuk penghuni sudah ada di tagihan {bill.number}. Ubah di sana.
          <Button
            component={Link}
            to={`/tagihan/${bill.id}`}
            sx={{ display: 'flex', ml: -1 }}
            data-testid="cost-bill"
          >
            Buka tagihan
          </Button>
        </Alert>
      )}
      {isCharge && !isBilled && (
        <TextField
          label="Alasan (tampil di tautan penghuni)"
          slotProps={{ htmlInput: { maxLength: 200, 'data-testid': 'cost-reason' } }}
          {...form.text('reason', {
            // Outer spaces do not count: "ab " has two characters and is refused.
            check: (reason) => reason.trim().length < 3 && 'Tulis alasan biaya untuk penghuni',
          })}
        />
      )}
    </FormDialog>
  )
}
