import Add from '@mui/icons-material/Add'
import { Fab, type SvgIcon } from '@mui/material'
import { useRef } from 'react'
import { Link } from 'react-router'
import { useIsInTheWay } from './in-the-way'

interface AddButtonProps {
  label: string
  /** The page on which it is added, or what opens a dialog for it. */
  to: string | (() => void)
  icon?: typeof SvgIcon
  testId: string
}

/** The `floating` button of a page with a list. Over another button it shows its icon only. */
export function AddButton({ label, to, icon: Icon = Add, testId }: AddButtonProps) {
  const button = useRef<HTMLButtonElement>(null)
  const isSmall = useIsInTheWay(button)
  return (
    <Fab
      ref={button}
      variant={isSmall ? 'circular' : 'extended'}
      color="primary"
      aria-label={label}
      {...(typeof to === 'string' ? { component: Link, to } : { onClick: to })}
      data-testid={testId}
    >
      <Icon sx={{ mr: isSmall ? 0 : 1 }} />
      {!isSmall && label}
    </Fab>
  )
}
