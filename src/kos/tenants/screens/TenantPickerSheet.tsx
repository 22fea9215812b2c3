/*
 * Lets the user pick a tenant from a searchable sheet, or add one without leaving it. Both ways
 * end in the same onPick callback with an id and a name, so the caller need not know which was
 * used. The sheet does not close itself after a pick; that is up to the caller. The dialog for a
 * new tenant lies over the sheet, loads its start data first and uses the same fields as the full
 * page.
 */
import PersonAddAlt1 from '@mui/icons-material/PersonAddAlt1'
import { Box, Drawer, Typography } from '@mui/material'
import { useVirtualizer } from '@tanstack/react-virtual'
import { useRef, useState } from 'react'
import { useBackToClose } from '../../../ui/back-to-close'
import { useFreshCore } from '../../../ui/core'
import { FormDialog } from '../../../ui/FormDialog'
import { ListRow } from '../../../ui/ListRow'
import { Loaded } from '../../../ui/Loaded'
import { listItem } from '../../../ui/VirtualList'
import { TenantSearchField, useSearch } from '../../tenancies/screens/tenant-search'
import type { TenantForm } from '../save-tenant'
import type { TenantRow } from '../tenant-list'
import { TenantFields, useTenantForm } from './TenantFields'

interface TenantPickerProps {
  onPick: (customerId: string, name: string) => void
  onClose: () => void
}

/** Asks who a room is for: somebody known, or somebody who is added on the way. */
export function TenantPickerSheet({ onPick, onClose }: TenantPickerProps) {
  const [query, setQuery] = useState('')
  const [isAdding, setAdding] = useState(false)
  const tenants = useSearch((core) => core.tenants.choices, query.trim())
  // Off while the dialog for a new tenant is open, so that going back does not close the sheet
  // underneath it.
  useBackToClose(!isAdding, onClose)
  return (
    <>
      <Drawer
        anchor="bottom"
        open
        onClose={onClose}
        slotProps={{
          paper: {
            'aria-label': 'Pilih penghuni',
            sx: { height: '85dvh', maxWidth: 720, mx: 'auto' },
          },
        }}
      >
        <Typography variant="h6" component="h2" sx={{ px: 2, pt: 2 }}>
          Pilih penghuni
        </Typography>
        <Box sx={{ p: 2, pb: 1 }}>
          <TenantSearchField value={query} onChange={setQuery} testId="tenant-pick-search" />
        </Box>
        <Box>
          <ListRow
            inItem
            icon={PersonAddAlt1}
            title="Penghuni baru"
            onClick={() => setAdding(true)}
            testId="tenant-pick-new"
          />
        </Box>
        <Loaded from={tenants}>{(rows) => <Choices rows={rows} onPick={onPick} />}</Loaded>
      </Drawer>
      {isAdding && <NewTenantDialog onSaved={onPick} onClose={() => setAdding(false)} />}
    </>
  )
}

interface ChoicesProps {
  rows: TenantRow[]
  onPick: TenantPickerProps['onPick']
}

function Choices({ rows, onPick }: ChoicesProps) {
  // The element that scrolls. The virtualizer reads its height and position to know which rows to
  // draw, so it has to stay the one with overflowY and a limited height.
  const box = useRef<HTMLDivElement>(null)
  const list = useVirtualizer({
    count: rows.length,
    getScrollElement: () => box.current,
    // Only a first guess in pixels; measureElement replaces it with the real height of each row
    // once drawn.
    estimateSize: () => 72,
    // Keyed by tenant, so measured heights stay with the right person when a search changes the
    // order. The index is only for a position that has no row.
    getItemKey: (index) => rows[index]?.id ?? index,
    overscan: 6,
  })
  return (
    <Box ref={box} sx={{ flex: 1, minHeight: 0, overflowY: 'auto' }}>
      <Box role="list" sx={{ position: 'relative' }} style={{ height: list.getTotalSize() }}>
        {list.getVirtualItems().map(({ key, index, start }) => {
          // The virtualizer counts up to rows.length, so the row exists and the cast only drops
          // undefined.
          const { id, title, details } = rows[index] as TenantRow
          return (
            <div
              key={key}
              ref={list.measureElement}
              data-index={index}
              {...listItem(index, rows.length)}
              style={{ position: 'absolute', width: '100%', transform: `translateY(${start}px)` }}
            >
              <ListRow
                inItem
                title={title}
                details={details}
                onClick={() => onPick(id, title)}
                trailing={null}
                testId={`tenant-pick-${id}`}
              />
            </div>
          )
        })}
      </Box>
    </Box>
  )
}

interface NewTenantProps {
  onSaved: TenantPickerProps['onPick']
  onClose: () => void
}

function NewTenantDialog(props: NewTenantProps) {
  // The form is asked for without an id, which means somebody new. Nothing is drawn until it has
  // arrived, because NewTenantForm takes its first values from it.
  const start = useFreshCore((core) => core.tenants.form)
  return start.data && <NewTenantForm start={start.data} {...props} />
}

function NewTenantForm({ start, onSaved, onClose }: NewTenantProps & { start: TenantForm }) {
  const form = useTenantForm({
    start,
    // Saving hands back only the id, so the name comes from what was typed, trimmed because the
    // caller may show it. Using form inside its own plan works since this runs after a save, long
    // after form was assigned.
    onSaved: (customerId) => onSaved(customerId, form.values.name.trim()),
  })
  return (
    <FormDialog
      form={form}
      title="Penghuni baru"
      submit="Simpan penghuni"
      testId="tenant-save"
      onClose={onClose}
    >
      <Box>
        <TenantFields form={form} start={start} />
      </Box>
    </FormDialog>
  )
}
