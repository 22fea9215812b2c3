/*
 * Draws a row for each due check and opens `CheckDialog` for the one that was tapped. The list
 * belongs to the caller; the state here is just the tapped tile.
 */
import CheckCircleOutlined from '@mui/icons-material/CheckCircleOutlined'
import { Box } from '@mui/material'
import { useState } from 'react'
import { ListRow } from '../../../ui/ListRow'
import type { FacilityTaskTile } from '../checks-due'
import { CheckDialog } from './CheckDialog'
import { facilityKindIcon } from './facility-icons'

/**
 * The task alone would not do as a key: one task may be listed for two due days, and React needs
 * distinct keys among siblings. The test id is built from the same text.
 */
const keyOf = ({ taskId, dueOn }: FacilityTaskTile) => `${taskId}-${dueOn}`

/**
 * Marks missed checks. The colour comes from MUI's CSS variable, so it follows the theme.
 */
const warningTint = {
  bgcolor: 'color-mix(in srgb, var(--mui-palette-warning-main) 16%, transparent)',
}

interface FacilityTaskTilesProps {
  checks: readonly FacilityTaskTile[]
  canCheck: boolean
}

/** The checks that are due; a tap does one. */
export function FacilityTaskTiles({ checks, canCheck }: FacilityTaskTilesProps) {
  // Keeps the whole tile, because its fields are spread into the dialog. Without `canCheck` the
  // rows get no `onClick`, so this stays undefined and no dialog opens.
  const [chosen, setChosen] = useState<FacilityTaskTile>()
  return (
    <>
      {checks.map((check) => (
        <Box key={keyOf(check)} sx={check.isMissed ? warningTint : undefined}>
          <ListRow
            inItem
            icon={facilityKindIcon(check.kind)}
            title={check.title}
            details={check.details}
            {...(canCheck && { onClick: () => setChosen(check) })}
            trailing={<CheckCircleOutlined color="action" sx={{ ml: 1 }} />}
            testId={`ftodo-${keyOf(check)}`}
          />
        </Box>
      ))}
      {chosen && <CheckDialog {...chosen} onClose={() => setChosen(undefined)} />}
    </>
  )
}
