/*
 * Lets the owner tick the items whose prices are shown, in a bottom sheet. Ticks change a local
 * list of ids, and only the button at the bottom hands that list over; closing the sheet otherwise
 * drops it. The order of the list is the order in which the prices will stand.
 */
import { Box, Button, Checkbox, List, ListItemButton, ListItemText } from '@mui/material'
import { useState } from 'react'
import { BottomSheet } from '../../../ui/BottomSheet'
import { EmptyMessage } from '../../../ui/Loaded'
import { directoryHost } from '../../../values/identity'
import { MOST_PRICES, priceText } from '../../push/price-text'
import type { PublicPriceCandidate } from '../public-prices'

interface ListedItemsPickerProps {
  candidates: readonly PublicPriceCandidate[]
  /** In the owner's order. */
  chosen: readonly string[]
  /**
   * Gets the complete new choice and not a difference, since saving replaces the old one.
   */
  onPick: (itemIds: string[]) => void
  onClose: () => void
}

export function ListedItemsPicker({
  candidates,
  chosen: chosenBefore,
  onPick,
  onClose,
}: ListedItemsPickerProps) {
  // Copied once, when the sheet is mounted. A later change of the prop doesn't reach it.
  const [chosen, setChosen] = useState([...chosenBefore])
  // A new tick goes to the end. With a, b, c chosen, taking b off and ticking it again gives a, c,
  // b.
  const toggle = (id: string) =>
    setChosen(chosen.includes(id) ? chosen.filter((other) => other !== id) : [...chosen, id])
  // Doesn't wait for an answer from onPick: the sheet closes whether or not the choice has been
  // stored by then.
  const finish = () => {
    onPick(chosen)
    onClose()
  }
  return (
    <BottomSheet
      title={`Harga yang tampil di ${directoryHost} (${chosen.length}/${MOST_PRICES})`}
      onClose={onClose}
    >
      <Box sx={{ flex: 1, overflowY: 'auto' }}>
        {candidates.length === 0 && <EmptyMessage>Belum ada layanan atau produk</EmptyMessage>}
        <List disablePadding>
          {candidates.map((item) => {
            const isChosen = chosen.includes(item.itemId)
            // The whole row acts as the checkbox, so the one drawn inside is hidden from screen
            // readers and the tab order. When the list is full, only rows not chosen are disabled;
            // a chosen one can still be given up for another.
            return (
              <li key={item.itemId}>
                <ListItemButton
                  role="checkbox"
                  aria-checked={isChosen}
                  disabled={!isChosen && chosen.length >= MOST_PRICES}
                  onClick={() => toggle(item.itemId)}
                  data-testid={`pp-price-pick-${item.itemId}`}
                >
                  <ListItemText primary={item.name} secondary={priceText(item)} />
                  <Checkbox edge="end" checked={isChosen} tabIndex={-1} disableRipple aria-hidden />
                </ListItemButton>
              </li>
            )
          })}
        </List>
      </Box>
      <Box sx={{ p: 2 }}>
        <Button variant="contained" fullWidth onClick={finish} data-testid="pp-prices-pick-done">
          Simpan ({chosen.length})
        </Button>
      </Box>
    </BottomSheet>
  )
}
