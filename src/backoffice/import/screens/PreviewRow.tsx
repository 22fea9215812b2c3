/*
 * Renders one checked row of an import file as a list entry: its number in front, its display text
 * as title, and below that a verdict followed by errors and warnings. It works out nothing about
 * the import itself; what it shows comes in with the row result.
 */
import { Box } from '@mui/material'
import { atMostLines } from '../../../ui/at-most-lines'
import { ListRow } from '../../../ui/ListRow'
import type { ImportAction, ImportRowResult } from '../import-row'

/**
 * The Record type makes a missing label for an action a compile error.
 */
const actionLabels: Record<ImportAction, string> = {
  create: 'Baru',
  update: 'Diperbarui',
  unchanged: 'Tidak berubah',
}

/** A row of the file with what stops it, or what would come of it. */
export function PreviewRow({
  row: { number, display, action, errors, warnings },
}: {
  row: ImportRowResult
}) {
  // Errors outrank the action: with one error the verdict is 'Salah' whatever action says, while
  // warnings alone leave the label of the action.
  const isWrong = errors.length > 0
  const color = isWrong ? 'error.main' : undefined
  return (
    <ListRow
      leading={
        <Box
          sx={{ width: 48, mr: 2, flexShrink: 0, textAlign: 'center', fontSize: '0.75rem', color }}
        >
          Baris
          <br />
          <strong>{number}</strong>
        </Box>
      }
      title={
        <Box component="span" sx={{ overflowWrap: 'anywhere', ...atMostLines(2) }}>
          {display || '(tanpa nama)'}
        </Box>
      }
      details={
        <>
          <Box component="span" sx={{ fontWeight: 600, color }}>
            {isWrong ? 'Salah' : actionLabels[action]}
          </Box>
          {errors.map((error) => (
            <Box key={error} component="span" sx={{ display: 'block', color: 'error.main' }}>
              Baris {number}: {error}
            </Box>
          ))}
          {warnings.map((warning) => (
            <Box key={warning} component="span" sx={{ display: 'block' }}>
              {warning}
            </Box>
          ))}
        </>
      }
      testId={`import-row-${number}`}
    />
  )
}
