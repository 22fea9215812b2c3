/*
 * Makes a lease for a new tenant, or out of a booking. The address says where it starts from, the
 * core proposes the values for that, and one form object is then shared by all the groups of
 * fields. The room belongs to that object too, and nothing can be saved until there is one.
 */
import Check from '@mui/icons-material/Check'
import MeetingRoomOutlined from '@mui/icons-material/MeetingRoomOutlined'
import { Card, Typography } from '@mui/material'
import { useState } from 'react'
import { useSearchParams } from 'react-router'
import { useFreshCore } from '../../../ui/core'
import { ListRow } from '../../../ui/ListRow'
import { Loaded } from '../../../ui/Loaded'
import { Page } from '../../../ui/Page'
import { PageForm } from '../../../ui/PageForm'
import type { NewLeaseForm, NewLeaseOrigin } from '../../leases/new-lease-form'
import { VacantRoomSheet } from '../../prospects/screens/VacantRoomSheet'
import { PeopleFields } from './new-lease/PeopleFields'
import { DepositFields, RentFields } from './new-lease/PriceFields'
import { TermFields } from './new-lease/TermFields'
import { type LeaseForm, useNewLeaseForm } from './new-lease/use-new-lease-form'

export function Component() {
  const [params] = useSearchParams()
  // Each of the three may be missing and is then null. Only a booking changes the title, because a
  // lease is then made of something that exists already.
  const origin: NewLeaseOrigin = {
    unitId: params.get('kamar'),
    bookingId: params.get('pesanan'),
    prospectId: params.get('prospek'),
  }
  const start = useFreshCore((core) => core.leases.newForm, origin)
  return (
    <Page title={origin.bookingId ? 'Jadikan kontrak' : 'Penghuni baru'} width={720}>
      <Loaded from={start}>{(loaded) => <Form origin={origin} start={loaded} />}</Loaded>
    </Page>
  )
}

/** What everybody has to look at comes first; what is nearly always right is folded away. */
function Form({ origin, start }: { origin: NewLeaseOrigin; start: NewLeaseForm }) {
  // All groups below must get this same object, or what is typed in one would be lost to the
  // others and to the save.
  const form = useNewLeaseForm(origin, start)
  return (
    <PageForm
      form={form}
      submit="Simpan kontrak"
      icon={Check}
      missing={!form.room && 'Pilih kamar dulu'}
      testId="lease-save"
    >
      <RoomRow form={form} isFixed={start.isRoomFixed} />
      <PeopleFields form={form} start={start} />
      <RentFields form={form} start={start} />
      <DepositFields form={form} start={start} />
      <TermFields form={form} />
      <Typography variant="body2" color="textSecondary" sx={{ pt: 3 }}>
        {start.disclaimer}
      </Typography>
    </PageForm>
  )
}

/**
 * A fixed room gets no click handler at all, so the picker cannot be opened for it.
 */
function RoomRow({ form: { room, chooseRoom }, isFixed }: { form: LeaseForm; isFixed: boolean }) {
  const [isPicking, setPicking] = useState(false)
  return (
    <Card>
      <ListRow
        inItem
        icon={MeetingRoomOutlined}
        title={room ? `Kamar ${room.code}` : 'Pilih kamar'}
        details={room?.description}
        {...(!isFixed && { onClick: () => setPicking(true) })}
        testId="lease-room"
      />
      {isPicking && (
        <VacantRoomSheet
          title="Pilih kamar kosong"
          withStatus
          onPick={(unitId) => {
            // The sheet hands over only an id. The form turns it into the room whose code and
            // description this row shows.
            chooseRoom(unitId)
            setPicking(false)
          }}
          onClose={() => setPicking(false)}
        />
      )}
    </Card>
  )
}
