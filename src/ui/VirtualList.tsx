import { Box } from '@mui/material'
import { useWindowVirtualizer, type VirtualItem } from '@tanstack/react-virtual'
import { type ReactNode, useLayoutEffect, useRef, useState } from 'react'

// Who comes back to a list finds the place again only if the rows above are as high as before.
const heightsOf = new Map<string, VirtualItem[]>()

interface VirtualListProps<Item> {
  /** Names the list, also for tests. */
  id: string
  items: readonly Item[]
  keyOf: (item: Item) => string
  /** About how high a row will be. */
  height: (item: Item) => number
  gap?: number
  /** Each row holds several items, which say themselves what they are. */
  rowsHoldItems?: boolean
  children: (item: Item) => ReactNode
}

/** A long list that scrolls with the page; only the rows in sight are drawn. */
export function VirtualList<Item>(props: VirtualListProps<Item>) {
  const { id, items, keyOf, height, gap = 0, rowsHoldItems, children } = props
  const list = useRef<HTMLDivElement>(null)
  const [top, setTop] = useState(0)
  useLayoutEffect(() => setTop(list.current!.getBoundingClientRect().top + scrollY), [])
  const virtual = useWindowVirtualizer({
    count: items.length,
    estimateSize: (index) => height(items[index] as Item),
    getItemKey: (index) => keyOf(items[index] as Item),
    scrollMargin: top,
    // The way back from another page has scrolled this one by the time it matters.
    initialOffset: undefined,
    initialMeasurementsCache: heightsOf.get(id) ?? [],
    gap,
    overscan: 6,
  })
  useLayoutEffect(
    () => () => {
      heightsOf.set(id, virtual.takeSnapshot())
    },
    [virtual, id],
  )
  return (
    <Box
      ref={list}
      role="list"
      data-testid={id}
      style={{ height: virtual.getTotalSize() }}
      sx={{ position: 'relative' }}
    >
      {virtual.getVirtualItems().map(({ key, index, start }) => (
        <div
          key={key}
          ref={virtual.measureElement}
          data-index={index}
          // Most rows are not there, so their number has to be told.
          {...(!rowsHoldItems && listItem(index, items.length))}
          style={{
            position: 'absolute',
            width: '100%',
            transform: `translateY(${start - top}px)`,
          }}
        >
          {children(items[index] as Item)}
        </div>
      ))}
    </Box>
  )
}

/** Tells screen readers where an item stands in its list. */
export const listItem = (index: number, count: number) => ({
  role: 'listitem',
  'aria-posinset': index + 1,
  'aria-setsize': count,
})
