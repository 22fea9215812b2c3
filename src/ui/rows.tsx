/*
 * Headings and label-value rows for lists and forms, without state of their own. The removable row
 * wraps the plain one, so both lay out their text alike, and a value passes through unbroken
 * before it is shown.
 */
import Close from '@mui/icons-material/Close'
import { Box, IconButton, Typography } from '@mui/material'
import type { ReactNode } from 'react'
import { unbroken } from './unbroken'

export const ListSectionHeading = ({ children }: { children: ReactNode }) => (
  <Typography variant="subtitle1" component="h2" sx={{ fontWeight: 700, pl: 2, pt: 2 }}>
    {children}
  </Typography>
)

/** Opens a section of a form. */
export const PaddedSectionTitle = ({
  children,
  trailing,
}: {
  children: ReactNode
  /**
   * Stands at the right end of the title line, because the title takes the free width.
   */
  trailing?: ReactNode
}) => (
  <Box sx={{ display: 'flex', alignItems: 'center', pt: 3, pb: 1, '&:first-of-type': { pt: 1 } }}>
    <Typography
      variant="subtitle1"
      component="h2"
      color="primary"
      sx={{ flex: 1, fontWeight: 600 }}
    >
      {children}
    </Typography>
    {trailing}
  </Box>
)

/**
 * Shared by the plain and the removable row; the latter passes these props on untouched.
 */
interface KeyValueRowProps {
  label: string
  /**
   * Any node will do, since it is placed in a div rather than a paragraph. It takes at most 60% of
   * the row, and its automatic left margin keeps it at the right edge even when it wraps below the
   * label.
   */
  value: ReactNode
  /** For totals. */
  strong?: boolean
  /**
   * Colours the value, not the label.
   */
  color?: string
}

/** A value that doesn't fit beside its label stands below it. */
export const KeyValueRow = ({ label, value, strong, color }: KeyValueRowProps) => (
  <Box sx={{ display: 'flex', flexWrap: 'wrap', alignItems: 'baseline', columnGap: 2, py: 0.75 }}>
    <Typography
      variant={strong ? 'subtitle1' : 'body2'}
      component="p"
      sx={{ flex: 1, fontWeight: strong ? 700 : 400 }}
    >
      {label}
    </Typography>
    <Typography
      variant={strong ? 'subtitle1' : 'body2'}
      component="div"
      color={color}
      sx={{
        minWidth: 'min-content',
        maxWidth: '60%',
        ml: 'auto',
        textAlign: 'right',
        overflowWrap: 'anywhere',
        fontWeight: strong ? 700 : 600,
        fontVariantNumeric: 'tabular-nums',
      }}
    >
      {unbroken(value)}
    </Typography>
  </Box>
)

/**
 * Without onRemove no button is drawn, so one list can mix fixed and removable rows.
 */
export const RemovableKeyValueRow = ({
  onRemove,
  ...row
}: KeyValueRowProps & { onRemove?: () => void }) => (
  <Box sx={{ display: 'flex', alignItems: 'center' }}>
    <Box sx={{ flex: 1 }}>
      <KeyValueRow {...row} />
    </Box>
    {onRemove && (
      <IconButton aria-label="Hapus baris" onClick={onRemove} edge="end">
        <Close />
      </IconButton>
    )}
  </Box>
)
