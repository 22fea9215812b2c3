/*
 * Lets staff close a claim by choosing one of the results that the parcel page offers. Most are
 * saved at once; TERTUKAR first swaps the list for a choice of rooms, since it is saved together
 * with the room where the parcel belongs.
 */
import { List } from '@mui/material'
import { useState } from 'react'
import { BottomSheet } from '../../../ui/BottomSheet'
import { useAction } from '../../../ui/core'
import { ListRow } from '../../../ui/ListRow'
import type { ParcelPage } from '../parcel-page'
import { RoomChoices } from './RoomChoices'

interface ClaimResultSheetProps {
  parcel: ParcelPage
  onClose: () => void
}

/** What became of a parcel that its tenant missed, and where it belongs if somebody else had it. */
export function ClaimResultSheet({ parcel, onClose }: ClaimResultSheetProps) {
  const [isMixedUp, setMixedUp] = useState(false)
  const resolve = useAction((core) => core.parcels.resolveClaim, 'Klaim selesai')
  const settle = async (result: string, unitId?: string) => {
    // A second tap while the first is being saved does nothing. The sheet closes only after
    // success, so a failed save leaves the choice open for another try.
    if (!resolve.busy && (await resolve.run(parcel.id, result, unitId))) onClose()
  }
  const title = isMixedUp ? 'Penerima yang benar' : 'Hasil klaim'
  return (
    <BottomSheet title={title} onClose={onClose}>
      {isMixedUp ? (
        <RoomChoices label="Kamar" onPick={(unitId) => settle('TERTUKAR', unitId)} />
      ) : (
        <List sx={{ pb: 2 }}>
          {parcel.claimResults.map(({ value, label }) => (
            <ListRow
              key={value}
              title={label}
              onClick={() => (value === 'TERTUKAR' ? setMixedUp(true) : settle(value))}
              trailing={value === 'TERTUKAR' ? undefined : null}
              testId={`package-claim-${value}`}
            />
          ))}
        </List>
      )}
    </BottomSheet>
  )
}
