import ChevronRight from '@mui/icons-material/ChevronRight'
import { ListItem, ListItemButton, ListItemIcon, ListItemText, type SvgIcon } from '@mui/material'
import type { ReactNode } from 'react'
import { Link } from 'react-router'
import { atMostLines } from './at-most-lines'

interface ListRowProps {
  icon?: typeof SvgIcon
  /** In place of an icon: an avatar, or an icon with a colour of its own. */
  leading?: ReactNode
  title: ReactNode
  details?: ReactNode
  /** How many lines the details may take. */
  lines?: number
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
  lines = 2,
  to,
  onClick,
  trailing = <ChevronRight color="action" />,
  selected = false,
  disabled = false,
  inItem = false,
  testId,
}: ListRowProps) {
  const content = (
    <>
      {leading}
      <ListItemText
        primary={title}
        secondary={details}
        slotProps={{ secondary: { sx: { whiteSpace: 'pre-line', ...atMostLines(lines) } } }}
      />
    </>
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
    >
      {content}
      {trailing}
    </ListItemButton>
  )
  return inItem ? button : <li>{button}</li>
}
