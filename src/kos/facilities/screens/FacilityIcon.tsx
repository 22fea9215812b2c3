import { ListItemIcon } from '@mui/material'
import { facilityKindIcon } from './facility-icons'

/** Begins the row of a facility; red while something is wrong with it. */
export function FacilityIcon({ kind, needsCare }: { kind: string; needsCare: boolean }) {
  const Icon = facilityKindIcon(kind)
  return (
    <ListItemIcon>
      <Icon color={needsCare ? 'error' : 'inherit'} />
    </ListItemIcon>
  )
}
