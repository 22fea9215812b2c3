/*
 * Shows the chosen prices in order and lets the owner move, remove or pick them, or take the best
 * sellers. The choice isn't kept in local state but derived from the loaded candidates. Every edit
 * builds a complete new list of ids and sends it to core.publicPrices.save, which overwrites the
 * old one. That is why the buttons are off while a save runs: a second list built from the same
 * old state would undo the first.
 */
import ArrowDownward from '@mui/icons-material/ArrowDownward'
import ArrowUpward from '@mui/icons-material/ArrowUpward'
import Checklist from '@mui/icons-material/Checklist'
import Close from '@mui/icons-material/Close'
import TrendingUp from '@mui/icons-material/TrendingUp'
import { Button, IconButton, List, ListItem, ListItemText, Typography } from '@mui/material'
import { useState } from 'react'
import { ActionRow } from '../../../ui/ActionRow'
import { askConfirmation } from '../../../ui/confirm'
import { useAction, useCore } from '../../../ui/core'
import { Loaded } from '../../../ui/Loaded'
import { PaddedSectionTitle } from '../../../ui/rows'
import { directoryHost } from '../../../values/identity'
import { MOST_PRICES, priceText } from '../../push/price-text'
import type { PublicPriceCandidate } from '../public-prices'
import { ListedItemsPicker } from './ListedItemsPicker'

/** Which prices stand on the public page. Each change is kept at once. */
export function PublicPricesSection() {
  const candidates = useCore((core) => core.publicPrices.candidates)
  return (
    <section>
      <PaddedSectionTitle>
        Harga yang tampil di {directoryHost} (maks. {MOST_PRICES})
      </PaddedSectionTitle>
      <Typography variant="body2" color="textSecondary">
        Centang layanan/produk yang harganya ingin Anda tampilkan. "Mulai dari Rp…" dihitung dari
        yang termurah.
      </Typography>
      {/* Unread, they must not look like none: the next change would replace them. */}
      <Loaded from={candidates}>{(items) => <ChosenPrices candidates={items} />}</Loaded>
    </section>
  )
}

/**
 * Nothing chosen can mean two things, which the text keeps apart: there are no items at all, or
 * none has been picked. Without candidates the buttons are left out, as both would have nothing to
 * offer.
 */
function ChosenPrices({ candidates }: { candidates: PublicPriceCandidate[] }) {
  const [isPicking, setPicking] = useState(false)
  // One action for moving, removing and picking, so the three share one busy state.
  const saving = useAction((core) => core.publicPrices.save)
  // Reading and saving form one action, so busy covers both. If reading the best sellers fails,
  // save isn't reached and the present choice stays.
  const topSellers = useAction(
    (core) => async () => core.publicPrices.save(await core.publicPrices.topSellers()),
  )
  // Needs no sorting: candidates come with the public ones first, by public_sort. An item archived
  // since it was chosen is no candidate, so the next save from here also clears its flag.
  const chosen = candidates.filter(({ isPublic }) => isPublic)
  const ids = chosen.map(({ itemId }) => itemId)
  const busy = saving.busy || topSellers.busy
  // Takes the id out and puts it back `by` places further: with a, b, c, move(2, -1) leaves a, b
  // and inserts c at 1, which gives a, c, b. The target isn't checked. At the top, -1 would count
  // from the end and put the item before the last one; the rows prevent that by disabling the
  // arrow.
  const move = (index: number, by: number) => {
    const others = ids.toSpliced(index, 1)
    return saving.run(others.toSpliced(index + by, 0, ids[index]!))
  }
  const takeTopSellers = async () => {
    // With nothing chosen there is nothing to lose, so the question is skipped. Otherwise a
    // refusal ends here and nothing is saved.
    if (ids.length === 0 || (await askConfirmation(replacement(ids.length)))) topSellers.run()
  }
  return (
    <>
      {chosen.length === 0 && (
        <Typography data-testid="pp-prices-empty" sx={{ pt: 2 }}>
          {candidates.length === 0
            ? 'Belum ada layanan atau produk. Harga kamar tidak ikut tampil.'
            : 'Belum ada yang dipilih.'}
        </Typography>
      )}
      <List disablePadding data-testid="pp-prices">
        {chosen.map((item, index) => (
          <PriceRow
            key={item.itemId}
            item={item}
            busy={busy}
            isFirst={index === 0}
            isLast={index === chosen.length - 1}
            onMove={(by) => move(index, by)}
            onRemove={() => saving.run(ids.toSpliced(index, 1))}
          />
        ))}
      </List>
      {candidates.length > 0 && (
        <ActionRow>
          <Button
            variant="outlined"
            startIcon={<Checklist />}
            disabled={busy}
            onClick={() => setPicking(true)}
            data-testid="pp-prices-edit"
          >
            {chosen.length === 0 ? 'Pilih item' : 'Ubah item'}
          </Button>
          <Button
            variant="outlined"
            startIcon={<TrendingUp />}
            disabled={busy}
            onClick={takeTopSellers}
            data-testid="pp-prices-top"
          >
            Pilih 5 layanan paling laku
          </Button>
        </ActionRow>
      )}
      {isPicking && (
        <ListedItemsPicker
          candidates={candidates}
          chosen={ids}
          onPick={saving.run}
          onClose={() => setPicking(false)}
        />
      )}
    </>
  )
}

/**
 * The count is how many items are shown now, not how many will take their place.
 */
const replacement = (count: number) => ({
  title: 'Ganti pilihan harga?',
  text: `${count} item yang sekarang tampil diganti dengan yang paling laku.`,
  yes: 'Ganti',
  testId: 'pp-prices-top-ok',
})

interface PriceRowProps {
  item: PublicPriceCandidate
  /**
   * True during either action, so rows are locked while the best sellers are fetched too.
   */
  busy: boolean
  isFirst: boolean
  isLast: boolean
  /**
   * Takes -1 for up and 1 for down. The row doesn't know its index; the parent adds it.
   */
  onMove: (by: number) => void
  onRemove: () => void
}

/**
 * isFirst and isLast switch off the arrow that would lead out of the list, which move relies on. A
 * single row has both arrows off.
 */
const PriceRow = ({ item, busy, isFirst, isLast, onMove, onRemove }: PriceRowProps) => (
  <ListItem disableGutters data-testid={`pp-price-row-${item.itemId}`}>
    <ListItemText
      primary={item.name}
      secondary={priceText(item)}
      slotProps={{ primary: { noWrap: true } }}
    />
    <IconButton
      aria-label="Naikkan"
      disabled={busy || isFirst}
      onClick={() => onMove(-1)}
      data-testid={`pp-price-up-${item.itemId}`}
    >
      <ArrowUpward />
    </IconButton>
    <IconButton
      aria-label="Turunkan"
      disabled={busy || isLast}
      onClick={() => onMove(1)}
      data-testid={`pp-price-down-${item.itemId}`}
    >
      <ArrowDownward />
    </IconButton>
    <IconButton aria-label="Hapus" disabled={busy} onClick={onRemove} edge="end">
      <Close />
    </IconButton>
  </ListItem>
)
