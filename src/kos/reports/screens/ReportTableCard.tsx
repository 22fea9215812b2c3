import { Box, Card, Typography } from '@mui/material'
import type { ReportPage } from '../report-page'

/** Plain table rows: a large house has hundreds of deposits. */
export const ReportTableCard = ({ table }: { table: ReportPage['tables'][number] }) => (
  <Card sx={{ px: 2, py: 1.5 }} data-testid={`report-${table.title}`}>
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
            <tr>
              <th>{table.headings.head}</th>
              <th>{table.headings.rest}</th>
            </tr>
          </thead>
        )}
        <tbody>
          {table.rows.map(({ head, rest }, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: rows have no name of their own
            <tr key={index}>
              <td>{head}</td>
              <td>{rest}</td>
            </tr>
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

const tableLook = {
  width: '100%',
  borderCollapse: 'collapse',
  typography: 'body2',
  '& td, & th': { p: 0, py: 0.5, verticalAlign: 'baseline', overflowWrap: 'anywhere' },
  '& th': { typography: 'caption', color: 'text.secondary', textAlign: 'left' },
  '& :is(td, th):last-of-type': { textAlign: 'right', pl: 2 },
  '& td:last-of-type': { fontWeight: 600, fontVariantNumeric: 'tabular-nums' },
} as const
