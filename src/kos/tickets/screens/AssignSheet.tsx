/*
 * Offers those to whom a ticket can go: users, technicians without the app, or nobody. A tap on
 * one of them runs the assign action, and the sheet closes once that succeeds. The last row
 * assigns nothing but leads to the page of the technicians.
 */
import EngineeringOutlined from '@mui/icons-material/EngineeringOutlined'
import PersonAddAlt from '@mui/icons-material/PersonAddAlt'
import PersonOffOutlined from '@mui/icons-material/PersonOffOutlined'
import PersonOutlined from '@mui/icons-material/PersonOutlined'
import { List } from '@mui/material'
import { BottomSheet } from '../../../ui/BottomSheet'
import { useAction, useCore } from '../../../ui/core'
import { ListRow } from '../../../ui/ListRow'
import { Loaded } from '../../../ui/Loaded'
import type { Assignee } from '../assign-ticket'

export function AssignSheet({ id, onClose }: { id: string; onClose: () => void }) {
  const people = useCore((core) => core.tickets.assignees)
  const assign = useAction((core) => core.tickets.assign)
  // Builds the tap handler of a row. The key that is set tells the kinds apart: userId for a user,
  // vendorId for a technician, and an empty object for nobody.
  const choose = (assignee: Assignee) => async () => {
    // Here `id` is the ticket. Inside the two lists below the same name means a user or a vendor,
    // so the call has to stay out here.
    if (await assign.run(id, assignee)) onClose()
  }
  // Spread into the rows that assign: while one assignment runs, none of them takes another tap.
  // The link row goes without it.
  const row = { disabled: assign.busy, trailing: null }
  return (
    <BottomSheet title="Tugaskan ke" onClose={onClose}>
      <Loaded from={people}>
        {({ users, vendors }) => (
          <List sx={{ pb: 2 }}>
            {users.map(({ id, name, job }) => (
              <ListRow
                key={id}
                icon={PersonOutlined}
                title={name}
                details={job}
                onClick={choose({ userId: id })}
                testId={`assign-user-${id}`}
                {...row}
              />
            ))}
            {vendors.map(({ id, name }) => (
              <ListRow
                key={id}
                icon={EngineeringOutlined}
                title={name}
                details="Teknisi tanpa aplikasi"
                onClick={choose({ vendorId: id })}
                testId={`assign-vendor-${id}`}
                {...row}
              />
            ))}
            <ListRow
              icon={PersonOffOutlined}
              title="Tidak ditugaskan"
              onClick={choose({})}
              testId="assign-nobody"
              {...row}
            />
            <ListRow
              icon={PersonAddAlt}
              title="Tambah teknisi tanpa aplikasi"
              to="/teknisi"
              testId="assign-vendors"
            />
          </List>
        )}
      </Loaded>
    </BottomSheet>
  )
}
