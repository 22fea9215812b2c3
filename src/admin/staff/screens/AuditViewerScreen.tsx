/*
 * Shows the activity log under a row of filters. The whole filter is one state object in
 * Component, which each control changes in part and which goes to the core as the argument for the
 * entries. The choices for the selects are loaded apart from the entries, and the list has a
 * Loaded of its own below the controls, so the controls don't hang on the list. Entries then draws
 * the result as it comes, without sorting or filtering it again.
 */
import History from '@mui/icons-material/History'
import WarningAmber from '@mui/icons-material/WarningAmber'
import { Box, List, ListItem, ListItemIcon, ListItemText } from '@mui/material'
import { useState } from 'react'
import { atMostLines } from '../../../ui/at-most-lines'
import { useCore } from '../../../ui/core'
import { EmptyMessage, Loaded } from '../../../ui/Loaded'
import { OptionChips } from '../../../ui/OptionChips'
import { Page } from '../../../ui/Page'
import { PaddedSectionTitle } from '../../../ui/rows'
import { SelectField } from '../../../ui/SelectField'
import type { AuditFilter } from '../audit-entries'

/**
 * The values go into filter.days as they are. The filter below starts with 1, so 'Hari ini' is the
 * chip chosen at first; another start value needs a chip here to show as chosen.
 */
const periods = [
  { value: 1, label: 'Hari ini' },
  { value: 7, label: '7 hari' },
  { value: 30, label: '30 hari' },
]

export function Component() {
  // The two ids start with the value that the 'Semua staf' and 'Semua outlet' options carry, so
  // both selects show those options at first. Keep the three places alike.
  const [filter, setFilter] = useState<AuditFilter>({
    days: 1,
    userId: '',
    locationId: '',
    loginsOnly: false,
  })
  // Merges into the latest state, not the one of this render, so two changes in quick succession
  // both count and the other filters stay as they were.
  const set = (changes: Partial<AuditFilter>) => setFilter((old) => ({ ...old, ...changes }))
  // When locations comes back empty, the outlet select isn't drawn and locationId stays at its
  // start value.
  const choices = useCore((core) => core.staff.activityChoices)
  const entries = useCore((core) => core.staff.activity, filter)
  return (
    <Page title="Aktivitas" width={840}>
      <Loaded from={choices}>
        {({ staff, locations }) => (
          <>
            <Box
              sx={{
                display: 'flex',
                gap: 2,
                overflowX: 'auto',
                m: -2,
                p: 2,
                '& > *': { flexShrink: 0 },
              }}
            >
              <OptionChips
                options={periods}
                value={filter.days}
                onChange={(days) => set({ days })}
              />
              <OptionChips
                options={[{ value: 'logins', label: 'Hanya login' }]}
                value={filter.loginsOnly ? 'logins' : undefined}
                onChange={() => set({ loginsOnly: !filter.loginsOnly })}
                testId="activity"
              />
            </Box>
            <Box sx={{ display: 'flex', gap: 1.5, pt: 2.5 }}>
              <SelectField
                label="Staf"
                options={[{ value: '', label: 'Semua staf' }, ...staff]}
                value={filter.userId}
                onChange={({ target }) => set({ userId: target.value })}
              />
              {locations.length > 0 && (
                <SelectField
                  label="Outlet"
                  options={[{ value: '', label: 'Semua outlet' }, ...locations]}
                  value={filter.locationId}
                  onChange={({ target }) => set({ locationId: target.value })}
                />
              )}
            </Box>
            <Loaded from={entries}>{(list) => <Entries entries={list} />}</Loaded>
          </>
        )}
      </Loaded>
    </Page>
  )
}

/**
 * What a row needs from an activity entry. The list loaded above is checked against this shape by
 * its fields, so a field renamed in the core shows up here as a type error.
 */
interface Entry {
  /**
   * Serves as the React key, so it has to be unique within the list.
   */
  id: string
  title: string
  details: string
  /**
   * Changes only the look: a red warning icon and a bolder title. It has no influence on the
   * order.
   */
  isSensitive: boolean
}

/**
 * The number in the heading counts the entries that match the filter as loaded, not the whole log.
 * Long titles wrap, even in the middle of a word, while details are cut after two lines.
 */
const Entries = ({ entries }: { entries: Entry[] }) => (
  <>
    <PaddedSectionTitle>Riwayat ({entries.length})</PaddedSectionTitle>
    {entries.length === 0 && <EmptyMessage>Belum ada aktivitas</EmptyMessage>}
    <List disablePadding>
      {entries.map(({ id, title, details, isSensitive }) => (
        <ListItem
          key={id}
          disableGutters
          // Hundreds of entries scroll smoothly when only those in sight are laid out.
          sx={{ contentVisibility: 'auto', containIntrinsicHeight: 'auto 64px' }}
        >
          <ListItemIcon sx={{ minWidth: 40 }}>
            {isSensitive ? <WarningAmber color="error" /> : <History color="secondary" />}
          </ListItemIcon>
          <ListItemText
            primary={title}
            secondary={details}
            slotProps={{
              primary: { sx: { fontWeight: isSensitive ? 600 : 400, overflowWrap: 'anywhere' } },
              secondary: { sx: atMostLines(2) },
            }}
          />
        </ListItem>
      ))}
    </List>
  </>
)
