/*
 * The recipient of a parcel is changed here by tapping a room or a tenant. An empty search shows
 * all rooms, and any typed text shows matching tenants instead. Both lists end in the same pick
 * function, which saves the choice and closes the sheet.
 */
import { Box, List } from '@mui/material'
import { useState } from 'react'
import { BottomSheet } from '../../../ui/BottomSheet'
import { useAction } from '../../../ui/core'
import { ListRow } from '../../../ui/ListRow'
import { EmptyMessage, Loaded } from '../../../ui/Loaded'
import { SearchField, useSearch } from '../../../ui/search'
import type { ChosenRecipient } from '../change-recipient'
import type { ParcelPage } from '../parcel-page'
import { RoomChoices } from './RoomChoices'

interface RecipientSheetProps {
  parcel: ParcelPage
  onClose: () => void
}

/** Asks whose parcel it is: a room, or somebody who lives here. */
export function RecipientSheet({ parcel, onClose }: RecipientSheetProps) {
  const [typed, setTyped] = useState('')
  // Tenants are said to be told only when the parcel is synced.
  const change = useAction(
    (core) => core.parcels.changeRecipient,
    parcel.isSynced ? 'Penerima diubah. Penghuni dikabari.' : 'Penerima diubah',
  )
  // A second tap while the first is being saved does nothing, so two choices can't race each
  // other. The sheet closes only after run gives a truthy result; otherwise it stays open for
  // another try.
  const pick = async (chosen: ChosenRecipient) => {
    if (!change.busy && (await change.run(parcel.id, chosen))) onClose()
  }
  const title = 'Paket ini untuk'
  return (
    <BottomSheet title={title} onClose={onClose} tall>
      <Box sx={{ p: 2, pb: 1 }}>
        <SearchField
          label="Cari nama atau kamar"
          value={typed}
          onChange={setTyped}
          testId="package-recipient-search"
        />
      </Box>
      {typed.trim() ? (
        <Suggestions typed={typed} onPick={pick} />
      ) : (
        <RoomChoices label="Untuk kamar" onPick={(unitId) => pick({ unitId })} />
      )}
    </BottomSheet>
  )
}

interface SuggestionsProps {
  typed: string
  /**
   * A tenant comes with both customerId and unitId, while a room tapped in the other list gives
   * unitId alone.
   */
  onPick: (chosen: ChosenRecipient) => void
}

/**
 * With no results, the message depends on the length: one letter asks for more, two or more say
 * that nobody matches. The row key joins both ids, so one tenant found in two rooms gives two
 * separate rows.
 */
function Suggestions({ typed, onPick }: SuggestionsProps) {
  const found = useSearch((core) => core.parcels.suggestRecipients, typed)
  return (
    <Loaded from={found}>
      {(tenants) =>
        tenants.length === 0 ? (
          <EmptyMessage>
            {typed.trim().length < 2 ? 'Ketik minimal 2 huruf.' : 'Tidak ada penghuni seperti itu.'}
          </EmptyMessage>
        ) : (
          <List sx={{ overflowY: 'auto' }}>
            {tenants.map(({ customerId, unitId, unitCode, label }) => (
              <ListRow
                key={`${customerId} ${unitId}`}
                title={label}
                details={`Kamar ${unitCode}`}
                onClick={() => onPick({ customerId, unitId })}
                trailing={null}
                testId={`package-hint-${customerId}`}
              />
            ))}
          </List>
        )
      }
    </Loaded>
  )
}
