/*
 * Lists the groups of visitors who are inside, one GuestGroupTile each, or a message when there
 * are none. The tiles record a leaving themselves, so this screen only reads
 * core.gate.guestsInside; its floating button leads to the page for a new arrival.
 */
import PersonAddOutlined from '@mui/icons-material/PersonAddOutlined'
import { Stack } from '@mui/material'
import { gateTexts } from '../../../catalog/gate-texts'
import { AddButton } from '../../../ui/AddButton'
import { useCore } from '../../../ui/core'
import { EmptyMessage, Loaded } from '../../../ui/Loaded'
import { Page } from '../../../ui/Page'
import { GuestGroupTile } from './GuestGroupTile'

export function Component() {
  const guests = useCore((core) => core.gate.guestsInside)
  return (
    <Page
      title={gateTexts.guestsInside}
      width={720}
      floating={
        <AddButton
          label={gateTexts.guestIn}
          icon={PersonAddOutlined}
          to="/pos-jaga/tamu/masuk"
          testId="guest-in-open"
        />
      }
    >
      <Loaded from={guests}>
        {(groups) =>
          groups.length === 0 ? (
            <EmptyMessage>{gateTexts.guestEmpty}</EmptyMessage>
          ) : (
            <Stack spacing={1.5} data-testid="guests">
              {groups.map((group) => (
                <GuestGroupTile key={group.eventId} group={group} />
              ))}
            </Stack>
          )
        }
      </Loaded>
    </Page>
  )
}
