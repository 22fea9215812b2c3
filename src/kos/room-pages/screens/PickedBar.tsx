/*
 * Shows how many rooms are picked and gives them all another type in one call. The picks belong to
 * the parent: this bar reads them and reports through onDone, both after a change and when the
 * user cancels. Its own state is just whether the sheet of types is open.
 */
import { Box, Button, List, Typography } from '@mui/material'
import { useState } from 'react'
import { BottomSheet } from '../../../ui/BottomSheet'
import { useAction, useCore } from '../../../ui/core'
import { ListRow } from '../../../ui/ListRow'
import { EmptyMessage, Loaded } from '../../../ui/Loaded'
import { BottomBar } from '../../../ui/Page'

/** What can be done to the rooms that were picked on the board. */
export function PickedBar({ picked, onDone }: { picked: readonly string[]; onDone: () => void }) {
  const [choosesType, setChoosesType] = useState(false)
  const change = useAction((core) => core.rooms.changeType, 'Jenis kamar diubah')
  const choose = async (typeId: string) => {
    // The sheet closes first; while the change runs, the button that opens it is disabled.
    setChoosesType(false)
    await change.run([...picked], typeId)
    // Waits for the call to end, because on the board onDone empties the picks and with them
    // removes this bar.
    onDone()
  }
  return (
    <>
      <BottomBar>
        <Box
          data-testid="board-picked"
          sx={{ display: 'flex', flexWrap: 'wrap', alignItems: 'center', gap: 1 }}
        >
          <Typography aria-live="polite" sx={{ flex: '1 0 100%', fontWeight: 600 }}>
            {picked.length} kamar dipilih
          </Typography>
          <Button
            variant="contained"
            disabled={change.busy}
            onClick={() => setChoosesType(true)}
            data-testid="board-picked-type"
          >
            Ubah jenis kamar
          </Button>
          <Button onClick={onDone}>Batal pilih</Button>
        </Box>
      </BottomBar>
      {choosesType && (
        <TypeSheet
          title={`Jenis kamar untuk ${picked.length} kamar`}
          onChoose={choose}
          onClose={() => setChoosesType(false)}
        />
      )}
    </>
  )
}

interface TypeSheetProps {
  title: string
  /**
   * The sheet does not close itself after a choice; the caller does that.
   */
  onChoose: (typeId: string) => void
  onClose: () => void
}

function TypeSheet({ title, onChoose, onClose }: TypeSheetProps) {
  // The sheet is mounted when it opens, so the types are not asked for while rooms are merely
  // being picked.
  const types = useCore((core) => core.rooms.typeChoices)
  return (
    <BottomSheet title={title} onClose={onClose}>
      <Loaded from={types}>
        {(choices) =>
          choices.length === 0 ? (
            <EmptyMessage>Buat jenis kamar dulu di Pengaturan → Jenis kamar.</EmptyMessage>
          ) : (
            <List sx={{ pb: 2 }}>
              {choices.map(({ id, name, priceText }) => (
                <ListRow
                  key={id}
                  title={name}
                  details={priceText}
                  onClick={() => onChoose(id)}
                  trailing={null}
                  testId={`board-type-${id}`}
                />
              ))}
            </List>
          )
        }
      </Loaded>
    </BottomSheet>
  )
}
