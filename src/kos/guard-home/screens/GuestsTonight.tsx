/*
 * Shows tonight's guests as a card of rows, or a message when there are none. It loads nothing
 * itself: both the guard's home and the plate screen hand it rows that `guestsTonight` has already
 * put into words.
 */
import NightShelterOutlined from '@mui/icons-material/NightShelterOutlined'
import { Box, Card, List } from '@mui/material'
import { ListRow } from '../../../ui/ListRow'
import { EmptyMessage } from '../../../ui/Loaded'
import { PaddedSectionTitle } from '../../../ui/rows'
import type { GuestTonightRow } from '../house-guests'

/**
 * The rows have no link, so they serve for reading alone.
 */
export const GuestsTonight = ({ guests }: { guests: readonly GuestTonightRow[] }) => (
  <Box sx={{ mt: 2 }}>
    <PaddedSectionTitle>Tamu menginap malam ini</PaddedSectionTitle>
    {guests.length === 0 ? (
      <EmptyMessage>Tidak ada tamu menginap malam ini</EmptyMessage>
    ) : (
      <Card>
        <List disablePadding>
          {guests.map(({ id, title, details }) => (
            <ListRow
              key={id}
              icon={NightShelterOutlined}
              title={title}
              details={details}
              testId={`guest-${id}`}
            />
          ))}
        </List>
      </Card>
    )}
  </Box>
)
