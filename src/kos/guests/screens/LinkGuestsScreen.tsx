/*
 * Lists the guests whom tenants announced through their links, and lets those with the right
 * accept or refuse the ones still waiting. One load brings both the count and the rows, and the
 * filter merely narrows the rows already here. Accepting goes out straight from the card, while
 * refusing first asks for a reason in a dialog. Both use the same decide call and word their
 * message by the status it returns.
 */
import NightShelterOutlined from '@mui/icons-material/NightShelterOutlined'
import {
  Button,
  Card,
  CardActions,
  ListItemIcon,
  Stack,
  TextField,
  Typography,
} from '@mui/material'
import { useState } from 'react'
import { useAction, useCore } from '../../../ui/core'
import { FilterBar } from '../../../ui/FilterBar'
import { FormDialog } from '../../../ui/FormDialog'
import { required, useForm } from '../../../ui/form'
import { ListRow } from '../../../ui/ListRow'
import { EmptyMessage, Loaded } from '../../../ui/Loaded'
import { Page } from '../../../ui/Page'
import type { LinkGuestList } from '../link-guests'

type Shown = 'all' | 'waiting'

export function Component() {
  const [shown, setShown] = useState<Shown>('all')
  // The count that comes along is made apart from the rows, which are limited, so the number on
  // the filter may be higher than the cards it shows.
  const list = useCore((core) => core.guests.fromLinks)
  return (
    <Page title="Tamu dari tautan" width={720}>
      <Loaded from={list}>
        {({ waiting, guests }) => (
          <Stack spacing={1} useFlexGap>
            <FilterBar
              options={[
                { value: 'all', label: 'Semua' },
                { value: 'waiting', label: `Menunggu (${waiting})` },
              ]}
              value={shown}
              onChange={setShown}
              testId="link-guests-filter"
            />
            <Guests
              guests={shown === 'all' ? guests : guests.filter(({ isWaiting }) => isWaiting)}
              none={
                shown === 'all'
                  ? 'Belum ada tamu dari tautan'
                  : 'Tidak ada tamu yang menunggu persetujuan'
              }
            />
          </Stack>
        )}
      </Loaded>
    </Page>
  )
}

type Guest = LinkGuestList['guests'][number]

/**
 * The message comes from the caller, because an empty list means something else under each filter:
 * no guest was ever announced, or none is left to decide.
 */
const Guests = ({ guests, none }: { guests: readonly Guest[]; none: string }) =>
  guests.length === 0 ? (
    <EmptyMessage icon={NightShelterOutlined}>
      <strong>{none}</strong>
      <br />
      Penghuni bisa melapor tamu menginap dari tautan mereka.
    </EmptyMessage>
  ) : (
    guests.map((guest) => <GuestCard key={guest.id} guest={guest} />)
  )

function GuestCard({ guest }: { guest: Guest }) {
  // canDecide already joins the permission with the waiting status, so the buttons need no second
  // check of isWaiting.
  const { id, name, title, details, isWaiting, canDecide } = guest
  // The dialog is mounted only while this is true, so it starts with a new form each time it
  // opens.
  const [isRefusing, setRefusing] = useState(false)
  // 'DILAPOR' is the status that accepting asks for. It is not sent, but compared with the status
  // that comes back.
  const accepting = useAction((core) => core.guests.decide, decidedText(name, 'DILAPOR'))
  return (
    <Card data-testid={`link-guest-${id}`}>
      <ListRow
        inItem
        leading={
          <ListItemIcon>
            <NightShelterOutlined color={isWaiting ? 'primary' : 'inherit'} />
          </ListItemIcon>
        }
        title={<strong>{title}</strong>}
        details={details}
      />
      {canDecide && (
        <CardActions sx={{ justifyContent: 'flex-end', px: 2, pb: 2 }}>
          <Button
            variant="outlined"
            disabled={accepting.busy}
            onClick={() => setRefusing(true)}
            data-testid={`guest-reject-${id}`}
          >
            Tolak
          </Button>
          <Button
            variant="contained"
            disabled={accepting.busy}
            onClick={() => accepting.run(id, true)}
            data-testid={`guest-accept-${id}`}
          >
            Setujui
          </Button>
        </CardActions>
      )}
      {isRefusing && <RefusalDialog guest={guest} onClose={() => setRefusing(false)} />}
    </Card>
  )
}

/** Another phone may have told the tenant something else, and that holds. */
const decidedText = (name: string, asked: string) => (status: string) => {
  // Every status but 'DITOLAK' reads as accepted. If the status is not the one asked for, the text
  // says that another phone came first: accepting a guest who turns out 'DITOLAK' gives "sudah
  // ditolak di HP lain", while a refusal that holds gives just "ditolak".
  const answer = status === 'DITOLAK' ? 'ditolak' : 'disetujui'
  return `Tamu ${name} ${status === asked ? answer : `sudah ${answer} di HP lain`}`
}

function RefusalDialog({ guest: { id, name }, onClose }: { guest: Guest; onClose: () => void }) {
  const form = useForm(
    { reason: '' },
    {
      // false refuses, and the reason goes along with it. The status that comes back shapes the
      // message, so a refusal that came too late isn't announced as done.
      save: (core, { reason }) => core.guests.decide(id, false, reason),
      doneText: decidedText(name, 'DITOLAK'),
      onSaved: onClose,
    },
  )
  // A reason of blanks alone keeps the button disabled, since the tenant gets to read it.
  return (
    <FormDialog
      form={form}
      title={`Tolak tamu ${name}?`}
      submit="Tolak"
      testId="guest-reject-ok"
      disabled={!form.values.reason.trim()}
      onClose={onClose}
    >
      <Typography data-testid="guest-reject-dialog">Alasan tampil di tautan penghuni.</Typography>
      <TextField
        label="Alasan untuk penghuni (wajib)"
        autoFocus
        multiline
        autoComplete="off"
        slotProps={{ htmlInput: { maxLength: 200, 'data-testid': 'guest-reject-reason' } }}
        {...form.text('reason', { check: required })}
      />
    </FormDialog>
  )
}
