import { Box, Card, Typography } from '@mui/material'
import { Fragment } from 'react'
import type { ReportPage } from '../report-page'

/** Plain table rows: a large house has hundreds of deposits. */
export const ReportTableCard = ({ table }: { table: ReportPage['tables'][number] }) => (
  <Card sx={{ px: 2, py: 1.5, containerType: 'inline-size' }} data-testid={`report-${table.title}`}>
    <Typography component="h3" sx={{ fontWeight: 700, pb: 0.5 }}>
      {table.title}
    </Typography>
    {table.rows.length === 0 ? (
      <Typography variant="body2" color="textSecondary">
        Belum ada data.
      </Typography>
    ) : (
      <Box component="table" sx={tableLook}>
        {table.headings && (
          <thead>
            <Row cells={table.headings} cell="th" />
          </thead>
        )}
        <tbody>
          {table.rows.map((cells, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: rows have no name of their own
            <Row key={index} cells={cells} cell="td" />
          ))}
        </tbody>
      </Box>
    )}
    {table.note && (
      <Typography variant="caption" component="p" color="textSecondary" sx={{ pt: 0.5 }}>
        {table.note}
      </Typography>
    )}
  </Card>
)

/** Only names are longer than this, and may be broken. */
const LONGEST_IN_ONE = 16

interface RowProps {
  cells: readonly string[]
  cell: 'td' | 'th'
}

/** What a row is about on the left, all that it says on the right, broken between two values only. */
const Row = ({ cells: [first, ...others], cell: Cell }: RowProps) => (
  <tr>
    <Cell>{first}</Cell>
    <Cell>
      {others.map((text, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a value is known by its column
        <Fragment key={index}>
          {index > 0 && ' '}
          <span style={{ whiteSpace: text.length > LONGEST_IN_ONE ? 'normal' : 'nowrap' }}>
            {index < others.length - 1 ? `${text} ·` : text}
          </span>
        </Fragment>
      ))}
    </Cell>
  </tr>
)

const tableLook = {
  width: '100%',
  borderCollapse: 'collapse',
  typography: 'body2',
  '& td, & th': { p: 0, py: 0.5, verticalAlign: 'top', overflowWrap: 'break-word' },
  '& span': { display: 'inline-block', verticalAlign: 'top' },
  '& th': { typography: 'caption', color: 'text.secondary', textAlign: 'left' },
  '& :is(td, th):last-of-type': { textAlign: 'right', pl: 2 },
  '& td:last-of-type': { fontWeight: 600, fontVariantNumeric: 'tabular-nums' },
  // Very large letters leave no room for two columns.
  '@container (max-width: 12rem)': { '& :is(td, th)': { display: 'block' } },
} as const
