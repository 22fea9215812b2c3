import ChevronRight from '@mui/icons-material/ChevronRight'
import {
  Box,
  ListItem,
  ListItemButton,
  ListItemIcon,
  ListItemText,
  type SvgIcon,
} from '@mui/material'
import type { ReactNode } from 'react'
import { Link } from 'react-router'
import { unbroken } from './unbroken'

interface ListRowProps {
  icon?: typeof SvgIcon
  /** In place of an icon: an avatar, or an icon with a colour of its own. */
  leading?: ReactNode
  title: ReactNode
  details?: ReactNode
  /** The page that a tap opens. Without it and `onClick` the row only shows. */
  to?: string | undefined
  onClick?: () => void
  /** In place of the arrow. */
  trailing?: ReactNode
  selected?: boolean
  disabled?: boolean
  /** Within a list item, such as a card of its own. */
  inItem?: boolean
  testId?: string
}

/** A row of a list: what it is about, two texts, and an arrow where it leads somewhere. */
export function ListRow({
  icon: Icon,
  leading = Icon && (
    <ListItemIcon>
      <Icon />
    </ListItemIcon>
  ),
  title,
  details,
  to,
  onClick,
  trailing = <ChevronRight color="action" />,
  selected = false,
  disabled = false,
  inItem = false,
  testId,
}: ListRowProps) {
  const content = (
    <Box
      sx={{
        flex: '1 1 min(8rem, 100% - 4rem)',
        minWidth: 0,
        display: 'flex',
        alignItems: 'center',
      }}
    >
      {leading}
      <ListItemText
        primary={unbroken(title)}
        secondary={unbroken(details)}
        slotProps={{ secondary: { sx: { whiteSpace: 'pre-line' } } }}
        sx={{ overflowWrap: 'anywhere' }}
      />
    </Box>
  )
  if (to === undefined && !onClick) {
    return (
      <ListItem component={inItem ? 'div' : 'li'} data-testid={testId}>
        {content}
      </ListItem>
    )
  }
  const button = (
    <ListItemButton
      {...(to !== undefined && { component: Link, to })}
      selected={selected}
      aria-current={selected || undefined}
      disabled={disabled}
      onClick={onClick}
      data-testid={testId}
      // With large letters a sum at the end of the row comes below.
      sx={{ flexWrap: 'wrap', justifyContent: 'flex-end' }}
    >
      {content}
      {trailing}
    </ListItemButton>
  )
  return inItem ? button : <li>{button}</li>
}
