import { Link } from '@mui/material'
import type { ReactNode } from 'react'

/** To a page that is none of the app's. */
export const OutsideLink = ({ href, children }: { href: string; children: ReactNode }) => (
  <Link href={href} target="_blank" rel="noreferrer">
    {children}
  </Link>
)
