import Add from '@mui/icons-material/Add'
import { Button, type SvgIcon } from '@mui/material'
import { Link } from 'react-router'
import { BottomBar } from './Page'

interface AddButtonProps {
  label: string
  /** The page on which it is added, or what opens a dialog for it. */
  to: string | (() => void)
  icon?: typeof SvgIcon
  testId: string
}

/** The `floating` button of a page with a list. In its own bar it covers nothing that can be tapped. */
export const AddButton = ({ label, to, icon: Icon = Add, testId }: AddButtonProps) => (
  <BottomBar>
    <Button
      variant="contained"
      startIcon={<Icon />}
      {...(typeof to === 'string' ? { component: Link, to } : { onClick: to })}
      data-testid={testId}
      sx={{ display: 'flex', width: '100%', maxWidth: 640, mx: 'auto' }}
    >
      {label}
    </Button>
  </BottomBar>
)
