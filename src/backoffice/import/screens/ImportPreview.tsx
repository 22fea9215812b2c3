/*
 * Has the sheet checked, shows what would come of it and saves it after a confirmation. The check
 * starts on mounting, and its progress, its failure or the checked rows take turns on the page.
 * From the checked rows come the counts, which decide the first filter, the tiles and whether
 * saving is open. A save leaves a result that opens a dialog, and only the closing of that dialog
 * tells the caller.
 */
import CheckCircleOutlined from '@mui/icons-material/CheckCircleOutlined'
import ErrorOutlined from '@mui/icons-material/ErrorOutlined'
import FileDownloadOutlined from '@mui/icons-material/FileDownloadOutlined'
import InfoOutlined from '@mui/icons-material/InfoOutlined'
import Save from '@mui/icons-material/Save'
import SwapHoriz from '@mui/icons-material/SwapHoriz'
import {
  Box,
  Button,
  CircularProgress,
  LinearProgress,
  List,
  Stack,
  type SvgIcon,
  Typography,
} from '@mui/material'
import { type ReactNode, useEffect, useState } from 'react'
import type { ImportSheet } from '../../../data_io/import-sheet'
import { shareFile } from '../../../platform/share'
import { ActionRow } from '../../../ui/ActionRow'
import { askConfirmation } from '../../../ui/confirm'
import { useAction, useCoreClient } from '../../../ui/core'
import { OptionChips } from '../../../ui/OptionChips'
import { BottomBar } from '../../../ui/Page'
import { errorText } from '../../../values/app-error'
import { groupDigits } from '../../../values/money'
import { checkImportRows, type ImportPreview as Preview } from '../check-import-rows'
import type { ImportPairing } from '../column-pairing'
import { errorRowsFile } from '../error-rows'
import type { ImportResult } from '../import-planner'
import { countRows, type ImportRowResult } from '../import-row'
import { ImportResultDialog } from './ImportResultDialog'
import { PreviewRow } from './PreviewRow'

interface ImportPreviewProps {
  pairing: ImportPairing
  /** Under the app's own headers. */
  sheet: ImportSheet
  fileName: string
  /**
   * Each text is its own React key, so no two may be the same.
   */
  notes: readonly string[]
  onChangeMapping: () => void
  /**
   * Called when the result dialog is closed, not at the moment of saving.
   */
  onSaved: (result: ImportResult) => void
}

/** What would come of the file; nothing is saved before somebody says so. */
export function ImportPreview(props: ImportPreviewProps) {
  // The check takes the sheet as it is on mounting. A changed pairing is checked because the flow
  // goes through the mapping page and mounts this one anew.
  const { pairing, sheet } = props
  const { kind } = pairing.task
  const core = useCoreClient()
  const [checked, setChecked] = useState(0)
  // Undefined while the check runs. The error is wrapped in an object so that the two ends can be
  // told apart by `in`, whatever value was thrown.
  const [outcome, setOutcome] = useState<{ preview: Preview } | { error: unknown }>()
  // biome-ignore lint/correctness/useExhaustiveDependencies: once, when the page opens
  useEffect(() => {
    // The check is not stopped when the page goes away; this flag makes its late progress and
    // outcome fall flat instead of reaching a page that is gone.
    let isOpen = true
    // Wraps a callback for any kind of value. The comma in `<Value,>` is needed in a TSX file,
    // where `<Value>` would be read as a JSX tag.
    const ifOpen =
      <Value,>(show: (value: Value) => void) =>
      (value: Value) => {
        if (isOpen) show(value)
      }
    // Progress goes through the same guard as the outcome. The second function of `then` also
    // handles the rejection, so a failed check ends in a message rather than in an endless
    // progress bar.
    checkImportRows(core.dataImport, kind, sheet, ifOpen(setChecked)).then(
      ifOpen((preview) => setOutcome({ preview })),
      ifOpen((error: unknown) => setOutcome({ error })),
    )
    return () => {
      isOpen = false
    }
  }, [])

  if (!outcome) return <CheckProgress checked={checked} total={sheet.rows.length} />
  if ('error' in outcome) return <CheckFailure error={outcome.error} />
  return <CheckedFile {...props} preview={outcome.preview} />
}

/**
 * 50 of 200 rows give 25 percent. With no rows the value is left out and the bar runs without a
 * measure, as 0 / 0 would give NaN.
 */
const CheckProgress = ({ checked, total }: { checked: number; total: number }) => (
  <Box role="status" sx={{ py: 4 }}>
    <LinearProgress
      aria-hidden
      {...(total > 0 && { variant: 'determinate', value: (100 * checked) / total })}
      sx={{ mb: 1.5 }}
    />
    <Typography data-testid="import-progress">
      Memeriksa {checked} dari {total} baris…
    </Typography>
  </Box>
)

/**
 * For a check that failed as a whole. Faults in single rows are no such failure: they come with
 * the rows of the preview.
 */
const CheckFailure = ({ error }: { error: unknown }) => (
  <Stack role="alert" spacing={2} sx={{ alignItems: 'center', textAlign: 'center', py: 6 }}>
    <ErrorOutlined color="error" sx={{ fontSize: 48 }} />
    <Typography color="error" data-testid="import-file-error">
      {errorText(error)}
    </Typography>
    <Typography variant="body2">
      Periksa baris judul kolom atau unduh templat lagi, lalu pilih file kembali.
    </Typography>
  </Stack>
)

type Filter = 'problems' | 'changes' | 'all'

/**
 * A faulty row is a problem and never a change, whatever its action says, and a good but unchanged
 * row shows under `all` alone. Of 10 rows with 2 faulty, 5 new and 3 unchanged, the filters list
 * 2, 5 and 10. The Record type demands a test for each filter.
 */
const belongs: Record<Filter, (row: ImportRowResult) => boolean> = {
  problems: ({ errors }) => errors.length > 0,
  changes: ({ errors, action }) => errors.length === 0 && action !== 'unchanged',
  all: () => true,
}

/**
 * Limits what is drawn, not what is counted or saved. Of 1234 listed rows the first 500 are shown,
 * and a line names the other 734.
 */
const MOST_ROWS = 500

function CheckedFile({
  preview: { rows, messages },
  ...props
}: ImportPreviewProps & { preview: Preview }) {
  const counts = countRows(rows)
  // Chosen once, on mounting: the faulty rows come first if there are any, as they block the
  // saving.
  const [filter, setFilter] = useState<Filter>(counts.errors > 0 ? 'problems' : 'changes')
  const [result, setResult] = useState<ImportResult>()
  const listed = rows.filter(belongs[filter])
  // The numbers are those of the whole file and do not change with the filter.
  const filters: { value: Filter; label: string }[] = [
    { value: 'problems', label: `Baris salah (${counts.errors})` },
    { value: 'changes', label: `Akan disimpan (${counts.create + counts.update})` },
    { value: 'all', label: `Semua (${rows.length})` },
  ]
  // The row number is the React key, so it must be unique within the file. Once there is a result,
  // the dialog stays until it is closed, and that passes the result on.
  return (
    <>
      <Box data-testid="import-preview-list">
        <Summary {...props} rows={rows} counts={counts} messages={messages} />
        <OptionChips options={filters} value={filter} onChange={setFilter} testId="import-filter" />
        {listed.length === 0 && (
          <Typography color="textSecondary" sx={{ my: 3 }}>
            {filter === 'problems' ? 'Tidak ada baris yang salah.' : 'Tidak ada baris di sini.'}
          </Typography>
        )}
        <List dense sx={{ mx: -2 }}>
          {listed.slice(0, MOST_ROWS).map((row) => (
            <PreviewRow key={row.number} row={row} />
          ))}
        </List>
        {listed.length > MOST_ROWS && (
          <Typography color="textSecondary" sx={{ pb: 3 }}>
            … dan {groupDigits(listed.length - MOST_ROWS)} baris lainnya
          </Typography>
        )}
      </Box>
      <SaveBar {...props} counts={counts} onResult={setResult} />
      {result && <ImportResultDialog result={result} onClose={() => props.onSaved(result)} />}
    </>
  )
}

type Counts = ReturnType<typeof countRows>

interface SummaryProps extends ImportPreviewProps {
  rows: readonly ImportRowResult[]
  counts: Counts
  /**
   * These come from the check, while `notes` come from the caller. They too are their own React
   * keys.
   */
  messages: readonly string[]
}

function Summary({ pairing, fileName, notes, rows, counts, messages, ...props }: SummaryProps) {
  // The file is built on the press of the button, from `pairing.sheet` and not from the rekeyed
  // `sheet`, so it starts from the columns as they were in the picked file.
  const share = useAction(
    () => async () =>
      shareFile(errorRowsFile(pairing.task, pairing.sheet, rows), 'Baris yang salah'),
  )
  // The tile for faulty rows is given its colour only above zero; with none it falls back to the
  // grey of the unchanged ones.
  return (
    <>
      <Typography variant="body2" color="textSecondary" sx={{ overflowWrap: 'anywhere' }}>
        {fileName} · {rows.length} baris data
      </Typography>
      <Typography sx={{ fontWeight: 600 }} data-testid="import-dry-run">
        Uji coba: belum ada yang disimpan.
      </Typography>
      {notes.map((note) => (
        <IconLine key={note} icon={CheckCircleOutlined} color="primary">
          {note}
        </IconLine>
      ))}
      <ActionRow>
        <Button
          variant="outlined"
          startIcon={<SwapHoriz />}
          onClick={props.onChangeMapping}
          data-testid="import-change-mapping"
        >
          Ubah pasangan
        </Button>
        {counts.errors > 0 && (
          <Button
            variant="outlined"
            startIcon={<FileDownloadOutlined />}
            disabled={share.busy}
            onClick={() => share.run()}
            data-testid="import-error-rows"
          >
            Unduh baris yang salah
          </Button>
        )}
      </ActionRow>
      <Box
        sx={{
          display: 'grid',
          gap: 1,
          mb: 2,
          gridTemplateColumns: { xs: '1fr 1fr', sm: 'repeat(4, 1fr)' },
        }}
      >
        <StatTile label="Baru" count={counts.create} color="success" testId="stat-new" />
        <StatTile label="Diperbarui" count={counts.update} color="primary" testId="stat-update" />
        <StatTile label="Tidak berubah" count={counts.unchanged} testId="stat-same" />
        <StatTile
          label="Baris salah"
          count={counts.errors}
          {...(counts.errors > 0 && { color: 'error' })}
          testId="stat-error"
        />
      </Box>
      {messages.map((message) => (
        <IconLine key={message} icon={InfoOutlined} color="info">
          {message}
        </IconLine>
      ))}
    </>
  )
}

interface IconLineProps {
  /**
   * The icon component itself, not an element, so that IconLine can set its colour and size.
   */
  icon: typeof SvgIcon
  color: 'primary' | 'info'
  children: ReactNode
}

/**
 * Renamed to `Icon` because JSX takes a tag in lower case for an HTML element.
 */
const IconLine = ({ icon: Icon, color, children }: IconLineProps) => (
  <Stack direction="row" spacing={1.5} sx={{ py: 0.5 }}>
    <Icon color={color} fontSize="small" />
    <Typography variant="body2">{children}</Typography>
  </Stack>
)

interface StatTileProps {
  label: string
  count: number
  color?: 'success' | 'primary' | 'error'
  testId: string
}

function StatTile({ label, count, color, testId }: StatTileProps) {
  // 'error' becomes `var(--mui-palette-error-main)`, so the name must be one of the theme's
  // palette. The tile is tinted with 10 percent of that colour, and the number mixes 75 percent of
  // it with the text colour, which keeps both in step with the theme.
  const main = color ? `var(--mui-palette-${color}-main)` : 'var(--mui-palette-text-secondary)'
  return (
    <Box
      data-testid={testId}
      sx={{
        p: 1.5,
        borderRadius: 1,
        bgcolor: `color-mix(in srgb, ${main} 10%, transparent)`,
      }}
    >
      <Typography
        variant="h5"
        component="p"
        sx={{
          fontWeight: 700,
          color: `color-mix(in srgb, ${main} 75%, var(--mui-palette-text-primary))`,
        }}
      >
        {groupDigits(count)}
      </Typography>
      <Typography variant="body2">{label}</Typography>
    </Box>
  )
}

interface SaveBarProps extends ImportPreviewProps {
  counts: Counts
  onResult: (result: ImportResult) => void
}

function SaveBar({ pairing, sheet, counts, onResult }: SaveBarProps) {
  const save = useAction((core) => core.dataImport.apply)
  // Unchanged rows do not count: 3 new, 2 updated and 40 unchanged make a button for 5.
  const count = counts.create + counts.update
  // A single faulty row blocks the whole file, and so does a file that would change nothing. The
  // text above the button names the faulty rows first, since that case needs a new file.
  const canSave = counts.errors === 0 && count > 0
  const askAndSave = async () => {
    const isSure = await askConfirmation({
      title: 'Simpan impor?',
      text: `${groupDigits(counts.create)} data baru dan ${groupDigits(counts.update)} data diperbarui akan disimpan sekaligus. Bila ada yang gagal, tidak ada yang tersimpan.`,
      yes: 'Simpan',
      testId: 'import-confirm',
    })
    // The whole sheet is handed over, not the rows of the preview or the filter. After a refusal,
    // or a save without an outcome, no result is set, and the page stays as it was for another
    // try.
    const saved = isSure && (await save.run(pairing.task.kind, sheet))
    if (saved) onResult(saved.value)
  }
  return (
    <BottomBar>
      {!canSave && (
        <Typography
          variant="body2"
          color={counts.errors > 0 ? 'error' : 'textSecondary'}
          sx={{ mb: 1 }}
          data-testid="import-blocked"
        >
          {counts.errors > 0
            ? `Perbaiki ${groupDigits(counts.errors)} baris yang salah di file, simpan, lalu pilih file lagi. Tidak ada yang disimpan sebelum semua baris benar.`
            : 'Semua data sudah sama dengan yang tersimpan. Tidak ada yang perlu disimpan.'}
        </Typography>
      )}
      <Button
        variant="contained"
        fullWidth
        startIcon={save.busy ? <CircularProgress size={20} color="inherit" /> : <Save />}
        disabled={!canSave || save.busy}
        onClick={askAndSave}
        data-testid="import-save"
      >
        {save.busy ? 'Menyimpan…' : `Simpan ${groupDigits(count)} data`}
      </Button>
    </BottomBar>
  )
}
