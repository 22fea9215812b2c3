import { ListItemIcon } from '@mui/material'
import { ticketCategoryIcon } from './ticket-icons'

interface CategoryIconProps {
  ticket: { category: string; isEmergency: boolean }
}

/** Leads the row of a ticket; red where somebody is in danger. */
export function CategoryIcon({ ticket: { category, isEmergency } }: CategoryIconProps) {
  const Icon = ticketCategoryIcon(category)
  return (
    <ListItemIcon sx={{ color: 'inherit' }}>
      <Icon color={isEmergency ? 'error' : 'inherit'} />
    </ListItemIcon>
  )
}
