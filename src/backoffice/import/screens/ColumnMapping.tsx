/*
 * Lets somebody pair the columns of a picked file with known columns and hands on the finished
 * choice. The choice is one array with a place per header, holding a column key or null.
 * ColumnMapping owns it; a card reads the whole array but reports just the new key for its own
 * place. Problems are worked out from the choice at each render, so the messages and the locked
 * button cannot disagree. Nothing is stored here: the array leaves through `onConfirm`.
 */
import ArrowForward from '@mui/icons-material/ArrowForward'
import { Button, Card, Stack, Typography } from '@mui/material'
import { useMemo, useState } from 'react'
import { atMostLines } from '../../../ui/at-most-lines'
import { BottomBar } from '../../../ui/Page'
import { SelectField } from '../../../ui/SelectField'
import {
  type ChosenPairing,
  type ImportPairing,
  pairingProblems,
  skippedTitlesText,
} from '../column-pairing'
import { columnLabel, costIgnoredText } from '../import-kinds'
import { Badge } from './Badge'

interface ColumnMappingProps {
  pairing: ImportPairing
  /**
   * Read once, as the first state. A new value reaches the page only when it is mounted again.
   */
  start: ChosenPairing
  title: string
  onConfirm: (choice: ChosenPairing) => void
}

/** Says for each column of the file what it holds, or that it is not needed. */
export function ColumnMapping({ pairing, start, title, onConfirm }: ColumnMappingProps) {
  const [choice, setChoice] = useState(start)
  // A pick in a card changes `choice` alone, so the rows are not gone through again while the same
  // pairing object comes in.
  const samples = useMemo(() => samplesOf(pairing), [pairing])
  const problems = pairingProblems(pairing, choice)
  const skipped = skippedTitlesText(pairing)
  // A column with neither header nor samples gets no card but keeps its place in `choice`, so the
  // index of the columns after it still agrees with the file. `with` makes a copy; writing into
  // the old array would give React the same object and no new render.
  return (
    <>
      <Stack spacing={1.5} data-testid="mapping-list" sx={{ pb: 3 }}>
        <Typography>
          Pilih kolom Dravio untuk tiap kolom di file Anda. Yang tidak perlu, pilih Tidak dipakai.
        </Typography>
        <Typography variant="body2" color="textSecondary">
          {title} · {pairing.sheet.rows.length} baris data
        </Typography>
        {skipped && (
          <Typography variant="body2" data-testid="mapping-header-line">
            {skipped}
          </Typography>
        )}
        {pairing.sheet.headers.map((header, index) =>
          header || samples[index]!.length > 0 ? (
            <ColumnCard
              // biome-ignore lint/suspicious/noArrayIndexKey: a column is known by its place
              key={index}
              pairing={pairing}
              index={index}
              samples={samples[index]!}
              choice={choice}
              onChange={(key) => setChoice(choice.with(index, key))}
            />
          ) : null,
        )}
      </Stack>
      <BottomBar>
        {problems.map((problem) => (
          <Typography
            key={problem}
            variant="body2"
            color="error"
            sx={{ mb: 1 }}
            data-testid={`mapping-error-${problem}`}
          >
            {problem}
          </Typography>
        ))}
        <Button
          variant="contained"
          fullWidth
          endIcon={<ArrowForward />}
          disabled={problems.length > 0}
          onClick={() => onConfirm(choice)}
          data-testid="mapping-continue"
        >
          Lanjut ke pratinjau
        </Button>
      </BottomBar>
    </>
  )
}

const MOST_SAMPLES = 3

/** The first values of each column. */
function samplesOf({ sheet: { headers, rows } }: ImportPairing) {
  // One list per header, in the order of the headers, which is what lets the cards look up their
  // samples by index. Cells beyond the last header are not read.
  return headers.map((_, index) => {
    const samples: string[] = []
    for (const { cells } of rows) {
      // A row may have fewer cells than there are headers; a missing cell is passed over like a
      // blank one. Cells '', ' A ', missing and 'B' give the samples 'A' and 'B'.
      const value = cells[index]?.trim()
      if (value) samples.push(value)
      // Leaves the rows for this column alone. A column with fewer than three filled cells is read
      // down to the last row.
      if (samples.length === MOST_SAMPLES) break
    }
    return samples
  })
}

interface ColumnCardProps {
  pairing: ImportPairing
  /**
   * The place of the column in the file, valid for `headers`, `matches` and `choice` alike.
   */
  index: number
  samples: readonly string[]
  choice: ChosenPairing
  /**
   * Null means that the column is not used.
   */
  onChange: (key: string | null) => void
}

function ColumnCard({ pairing, index, samples, choice, onChange }: ColumnCardProps) {
  const { task, columns, matches, sheet } = pairing
  // Needs an entry in `matches` for each header, also for those that matched nothing.
  const { level, column, duplicateOf } = matches[index]!
  const chosen = choice[index] ?? null
  // Follows the present choice, not the first match, so the badge moves along when a required key
  // is given to another column.
  const isRequired = columns.some(({ key, required }) => required && key === chosen)
  const options = columns.map(({ key, required }) => {
    // The column's own place is left out, or it would call its own key taken. With the choice
    // ['a', null, 'a'], the card at 0 marks 'a' as taken because of place 2. The mark is just
    // text: the option can still be picked.
    const isTaken = choice.some((other, place) => other === key && place !== index)
    const label = [
      columnLabel(task.kind, key),
      required && ' (wajib)',
      isTaken && ' · sudah dipakai',
    ]
    return { value: key, label: label.filter(Boolean).join('') }
  })
  // The select works with strings, so null is shown as '' and '' is handed back as null. The badge
  // for a guess goes as soon as another column is picked, and both hints show only while nothing
  // is chosen.
  return (
    <Card data-testid={`mapping-col-${index}`} sx={{ p: 2 }}>
      <Stack direction="row" useFlexGap spacing={1} sx={{ flexWrap: 'wrap', alignItems: 'center' }}>
        <Typography sx={{ fontWeight: 700, overflowWrap: 'anywhere' }}>
          {sheet.headers[index] || '(kolom tanpa judul)'}
        </Typography>
        {isRequired && <Badge label="Wajib" tone="needed" />}
        {level === 'guess' && chosen === column && (
          <Badge label="Tebakan, mohon dicek" tone="check" />
        )}
      </Stack>
      <Typography
        variant="body2"
        color="textSecondary"
        sx={{ mt: 0.5, mb: 2, overflowWrap: 'anywhere', ...atMostLines(4) }}
      >
        Contoh isi: {samples.join(' · ') || '(kosong)'}
      </Typography>
      <SelectField
        label="Kolom Dravio"
        size="small"
        value={chosen ?? ''}
        onChange={({ target }) => onChange(target.value || null)}
        options={[...options, { value: '', label: 'Tidak dipakai' }]}
        testId={`mapping-pick-${index}`}
      />
      {duplicateOf && !chosen && (
        <Hint>
          Kolom Dravio {columnLabel(task.kind, duplicateOf)} sudah dipasangkan ke kolom lain.
        </Hint>
      )}
      {level === 'ignored' && !chosen && <Hint>{costIgnoredText}.</Hint>}
    </Card>
  )
}

const Hint = ({ children }: { children: React.ReactNode }) => (
  <Typography variant="body2" color="textSecondary" sx={{ mt: 1 }}>
    {children}
  </Typography>
)
