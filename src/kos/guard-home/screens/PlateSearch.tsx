/*
 * Finds registered vehicles while the guard types part of a plate, and lists them under the field.
 * The typed text is held here and handed to the search on each render; focusing the field also
 * scrolls the whole section up, to leave room for the results.
 */
import DirectionsCarOutlined from '@mui/icons-material/DirectionsCarOutlined'
import TwoWheelerOutlined from '@mui/icons-material/TwoWheelerOutlined'
import { Box, Card, List, Typography } from '@mui/material'
import { useRef, useState } from 'react'
import { ListRow } from '../../../ui/ListRow'
import { EmptyMessage } from '../../../ui/Loaded'
import { PaddedSectionTitle } from '../../../ui/rows'
import { SearchField, useSearch } from '../../../ui/search'

/** `place` begins the keys of what stands here. */
export function PlateSearch({ place }: { place: 'satpam' | 'post' }) {
  // The raw text stays in the field; blanks and small letters are evened out by the search, not
  // here.
  const [typed, setTyped] = useState('')
  // No data, as when one letter is too few to search for, shows neither message nor list. An empty
  // array means a real search without a match.
  const found = useSearch((core) => core.guardHome.searchPlates, typed)
  const section = useRef<HTMLDivElement>(null)
  return (
    <Box
      ref={section}
      onFocus={() => keepAboveKeys(section.current)}
      // The whole hint fits into a narrow phone.
      sx={{ 'input::placeholder': { fontSize: 13 } }}
    >
      <PaddedSectionTitle>Cari plat</PaddedSectionTitle>
      <SearchField
        label="Ketik 2 sampai 3 huruf atau angka plat"
        value={typed}
        onChange={setTyped}
        testId={`${place}-plate`}
      />
      {found.data?.length === 0 && <EmptyMessage>Plat tidak terdaftar</EmptyMessage>}
      {found.data && found.data.length > 0 && (
        <Card sx={{ mt: 1 }}>
          <List disablePadding>
            {found.data.map(({ id, plate, isCar, details }) => (
              <ListRow
                key={id}
                icon={isCar ? DirectionsCarOutlined : TwoWheelerOutlined}
                title={<Typography sx={{ fontSize: 20, fontWeight: 700 }}>{plate}</Typography>}
                details={details}
                testId={`${place === 'post' ? 'post-' : ''}plate-${plate}`}
              />
            ))}
          </List>
        </Card>
      )}
    </Box>
  )
}

/** What is found stands below the field, where the keyboard would hide it. */
function keepAboveKeys(section: HTMLElement | null) {
  // Runs at once and again after the next resize, since an opening keyboard can shrink the window
  // after the focus. `once` removes the listener after that.
  const scroll = () => section?.scrollIntoView({ block: 'start' })
  scroll()
  window.addEventListener('resize', scroll, { once: true })
}
