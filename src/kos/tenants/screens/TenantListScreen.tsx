/*
 * Lists tenants with a search field and a choice between those living here now and everybody. Both
 * filters are read from the address when the screen opens and written back on each change, and
 * together they form the question sent to the core. The answer holds the rows and the number of
 * others outside the present choice, which a button below the list offers to show. Long lists are
 * drawn through a virtual list with rows of a fixed height.
 */
import { Box, Button, Card, Typography } from '@mui/material'
import { useState } from 'react'
import { useSearchParams } from 'react-router'
import { AddButton } from '../../../ui/AddButton'
import { ListRow } from '../../../ui/ListRow'
import { EmptyMessage, Loaded } from '../../../ui/Loaded'
import { OptionChips } from '../../../ui/OptionChips'
import { Page } from '../../../ui/Page'
import { VirtualList } from '../../../ui/VirtualList'
import { TenantSearchField, useSearch } from '../../tenancies/screens/tenant-search'
import type { TenantList } from '../tenant-list'

const scopes = [
  { value: 'living', label: 'Tinggal sekarang' },
  { value: 'all', label: 'Semua' },
]

/** The search lies in the address, so that who comes back from a tenant finds it again. */
function useTenantFilter() {
  const [params, setParams] = useSearchParams()
  // The typed text is also kept here, so the field follows each key by itself; the address is only
  // read for the first value.
  const [query, setQuery] = useState(params.get('cari') ?? '')
  // Only the presence of the name counts, not its value, which is why choose can set it to an
  // empty text.
  const onlyLiving = !params.has('semua')
  const change = (name: string, value: string | undefined) => {
    setParams(
      (old) => {
        // Just one name is touched, so searching keeps the scope and changing the scope keeps the
        // search. The entry in the history is replaced, otherwise going back would step through
        // every typed letter.
        if (value === undefined) old.delete(name)
        else old.set(name, value)
        return old
      },
      { replace: true, preventScrollReset: true },
    )
    // The new result may be far shorter than the old one, so the list starts again from the top.
    scrollTo(0, 0)
  }
  return {
    query,
    onlyLiving,
    search(typed: string) {
      setQuery(typed)
      // An emptied field takes the name out of the address instead of leaving it there without a
      // value.
      change('cari', typed || undefined)
    },
    choose: (scope: string) => change('semua', scope === 'all' ? '' : undefined),
  }
}

export function Component() {
  const { query, onlyLiving, search, choose } = useTenantFilter()
  // Trimmed only for the question: the field keeps a blank between two words while the second is
  // still to be typed.
  const tenants = useSearch((core) => core.tenants.list, { onlyLiving, query: query.trim() })
  return (
    <Page
      title="Penghuni"
      width={720}
      floating={
        tenants.data?.canAdd && (
          <AddButton label="Penghuni" to="/penghuni/baru" testId="tenants-add" />
        )
      }
    >
      <TenantSearchField value={query} onChange={search} testId="tenants-search" />
      <Box sx={{ py: 2 }}>
        <OptionChips
          options={scopes}
          value={onlyLiving ? 'living' : 'all'}
          onChange={choose}
          testId="tenants"
        />
      </Box>
      <Loaded from={tenants}>
        {(list) => <Tenants {...list} onShowAll={() => choose('all')} />}
      </Loaded>
    </Page>
  )
}

function Tenants({ rows, others, onShowAll }: TenantList & { onShowAll: () => void }) {
  // Taken over all rows, not only those in view, so the room column keeps one width while
  // scrolling. For no rows it is minus infinity, which is not used, as the list is then not drawn.
  const letters = longestWord(rows)
  return (
    <>
      {rows.length === 0 ? (
        <EmptyMessage>Belum ada penghuni di sini.</EmptyMessage>
      ) : (
        <Card>
          <VirtualList id="tenant-list" items={rows} keyOf={({ id }) => id} height={() => 72}>
            {({ id, roomCode, title, details }) => (
              <ListRow
                inItem
                leading={<RoomCode code={roomCode} letters={letters} />}
                title={title}
                details={details}
                to={`/penghuni/${id}`}
                testId={`tenant-${id}`}
              />
            )}
          </VirtualList>
        </Card>
      )}
      {others > 0 && (
        <Button fullWidth onClick={onShowAll} sx={{ mt: 1 }} data-testid="tenants-others">
          Lihat {others} penghuni lain
        </Button>
      )}
    </>
  )
}

/** Rooms are called "101" in one house and "Anggrek 12" in another. */
const longestWord = (rows: TenantList['rows']) =>
  Math.max(
    ...rows.flatMap(({ roomCode }) => (roomCode ?? '').split(' ').map((word) => word.length)),
  )

/**
 * A code may wrap between words, so the column needs room for the longest word only, plus one
 * character. "101" asks for 4ch and "Anggrek 12" for 8ch, since "Anggrek" has seven letters. The
 * width stays between 3rem and 40% of the row; a word longer than that breaks anywhere.
 */
const RoomCode = ({ code, letters }: { code: string | null; letters: number }) => (
  <Typography
    variant="body2"
    color={code ? 'primary' : 'textSecondary'}
    sx={{
      width: `clamp(3rem, ${letters + 1}ch, 40%)`,
      flexShrink: 0,
      pr: 1,
      fontWeight: 600,
      overflowWrap: 'anywhere',
    }}
  >
    {code ?? '-'}
  </Typography>
)
