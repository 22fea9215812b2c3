/*
 * Shows the guest stays of one lease, with the actions open for each. The rights come with the
 * data as canAdd, canPay and canCancel, so nothing is decided here. Without data the whole section
 * is hidden, while an empty list still shows it with a message. Each row keeps its own payment
 * state: it asks what is due when the pay button is tapped and hands the answer to the payment
 * dialog.
 */
import NightShelterOutlined from '@mui/icons-material/NightShelterOutlined'
import { Button, Card, List, ListItem, ListItemIcon, ListItemText, Stack } from '@mui/material'
import { useState } from 'react'
import { Link } from 'react-router'
import { ActionRow } from '../../../ui/ActionRow'
import { askConfirmation } from '../../../ui/confirm'
import { useAction } from '../../../ui/core'
import { PaddedSectionTitle } from '../../../ui/rows'
import type { GuestDue } from '../guest-payments'
import type { LeaseGuests } from '../lease-guests'
import { GuestPaymentDialog } from './GuestPaymentDialog'

interface GuestsSectionProps {
  leaseId: string
  guests: LeaseGuests | null
}

/** The tenant's guests who stayed the night, and what became of the money for them. */
export const GuestsSection = ({ leaseId, guests }: GuestsSectionProps) =>
  guests && (
    <section>
      <PaddedSectionTitle>Tamu menginap</PaddedSectionTitle>
      <Card>
        <List disablePadding>
          {guests.rows.length === 0 && (
            <ListItem>
              <ListItemText secondary="Belum ada tamu menginap." />
            </ListItem>
          )}
          {guests.rows.map((guest) => (
            <Guest key={guest.id} guest={guest} />
          ))}
        </List>
      </Card>
      {guests.canAdd && (
        <ActionRow>
          <Button
            component={Link}
            to={`/kontrak/${leaseId}/tamu`}
            variant="outlined"
            data-testid="lease-guest-add"
          >
            Catat tamu menginap
          </Button>
        </ActionRow>
      )}
    </section>
  )

function Guest({ guest }: { guest: LeaseGuests['rows'][number] }) {
  const { id, number, name, title, details, canPay, canCancel } = guest
  const [due, setDue] = useState<GuestDue>()
  // Asked on each tap and not taken from the row, so the dialog opens with the amount that holds
  // now. It has no message of success, since nothing is stored yet.
  const asking = useAction((core) => core.guests.due)
  const cancelling = useAction((core) => core.guests.cancel, 'Tamu dibatalkan')
  // A run without a result and a stay that owes nothing both end as undefined, which keeps the
  // dialog shut.
  const pay = async () => setDue((await asking.run(id))?.value ?? undefined)
  const cancel = async () => {
    // Nothing is sent unless the user agrees. The text warns of both effects: the charge goes
    // away, and money already paid is not handed back but becomes the tenant's credit.
    const isSure = await askConfirmation({
      title: `Batalkan tamu ${name}?`,
      text: 'Biayanya dihapus. Yang sudah dibayar jadi saldo penghuni.',
      yes: 'Batalkan',
      no: 'Tidak',
      testId: 'guest-cancel-ok',
    })
    if (isSure) await cancelling.run(id)
  }
  // The calls go by id; the number serves only to build the test ids.
  return (
    <ListItem data-testid={`lease-guest-${number}`}>
      <ListItemIcon>
        <NightShelterOutlined />
      </ListItemIcon>
      <ListItemText primary={title} secondary={details} sx={{ overflowWrap: 'anywhere' }} />
      <Stack sx={{ ml: 1 }}>
        {canPay && (
          <Button
            variant="contained"
            disabled={asking.busy}
            onClick={pay}
            data-testid={`lease-guest-pay-${number}`}
          >
            Bayar
          </Button>
        )}
        {canCancel && (
          <Button
            disabled={cancelling.busy}
            onClick={cancel}
            data-testid={`lease-guest-cancel-${number}`}
          >
            Batalkan
          </Button>
        )}
      </Stack>
      {due && <GuestPaymentDialog due={due} onClose={() => setDue(undefined)} />}
    </ListItem>
  )
}
