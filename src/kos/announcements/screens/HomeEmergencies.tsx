/*
 * Shows a red card for each running emergency, linking to its answers, and below them the button
 * to raise a new one. With neither, the stack has no children and its rule for :empty hides it
 * together with its margin.
 */
import CrisisAlert from '@mui/icons-material/CrisisAlert'
import { Card, Stack } from '@mui/material'
import { ListRow } from '../../../ui/ListRow'
import { EmergencyButton } from './EmergencyButton'

interface HomeEmergenciesProps {
  emergencies: readonly { id: string; title: string }[]
  /** There are people to warn, and this person may. */
  canRaise: boolean
}

/** Before anything else on a home. */
export const HomeEmergencies = ({ emergencies, canRaise }: HomeEmergenciesProps) => (
  <Stack spacing={1.5} sx={{ mb: 2, '&:empty': { display: 'none' } }}>
    {emergencies.map(({ id, title }) => (
      <Card key={id} sx={alarm}>
        <ListRow
          inItem
          icon={CrisisAlert}
          title={<strong>{title}</strong>}
          details="Lihat siapa yang belum menjawab"
          to={`/pengumuman/${id}`}
          testId={`home-emergency-${id}`}
        />
      </Card>
    ))}
    {canRaise && <EmergencyButton />}
  </Stack>
)

/**
 * Shared with the banner of the detail page. Icons and details inherit the colour, to stay
 * readable on red.
 */
export const alarm = {
  bgcolor: 'error.main',
  color: 'error.contrastText',
  '.MuiListItemIcon-root, .MuiSvgIcon-root, .MuiListItemText-secondary': { color: 'inherit' },
}
