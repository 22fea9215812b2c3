import { Drawer, List, Typography } from '@mui/material'
import { useState } from 'react'
import { useBackToClose } from '../../../ui/back-to-close'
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
    if (!resolve.busy && (await resolve.run(parcel.id, result, unitId))) onClose()
  }
  const title = isMixedUp ? 'Penerima yang benar' : 'Hasil klaim'
  useBackToClose(true, onClose)
  return (
    <Drawer
      anchor="bottom"
      open
      onClose={onClose}
      slotProps={{
        paper: { 'aria-label': title, sx: { maxHeight: '85dvh', maxWidth: 720, mx: 'auto' } },
      }}
    >
      <Typography variant="h6" component="h2" sx={{ px: 2, pt: 2 }}>
        {title}
      </Typography>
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
    </Drawer>
  )
}
