/*
 * Takes a spreadsheet of rooms and tenants from picking to saving, for one chosen building. A
 * picked file is read into a sheet once; checking that sheet gives a preview with errors and notes
 * per row, and saving applies the same sheet to the building it was checked for. A checked file
 * and a save result are never held together: a new check clears the result, and a finished save
 * clears the checked file. The save button is there only while the preview says it is ready.
 */
import Check from '@mui/icons-material/Check'
import CheckCircleOutlined from '@mui/icons-material/CheckCircleOutlined'
import ErrorOutlined from '@mui/icons-material/ErrorOutlined'
import FileDownloadOutlined from '@mui/icons-material/FileDownloadOutlined'
import InfoOutlined from '@mui/icons-material/InfoOutlined'
import Save from '@mui/icons-material/Save'
import UploadFile from '@mui/icons-material/UploadFile'
import { Alert, AlertTitle, Box, Button, LinearProgress, Stack, Typography } from '@mui/material'
import { useEffect, useRef, useState } from 'react'
import type { ImportSheet } from '../../../data_io/import-sheet'
import { readImportFile } from '../../../data_io/read-in-worker'
import { pickFile } from '../../../platform/pickers'
import { ActionRow } from '../../../ui/ActionRow'
import { useAction, useCore } from '../../../ui/core'
import { useDelivery } from '../../../ui/delivery'
import { ListRow } from '../../../ui/ListRow'
import { BottomBar, Page } from '../../../ui/Page'
import { VirtualList } from '../../../ui/VirtualList'
import { BuildingChoice } from '../../settings/screens/BuildingChoice'
import type { KosImportResult } from '../apply-import'
import type { KosImportPreview } from '../check-import'
import { importInstructions } from '../import-instructions'

/**
 * The counts of what was added, with the two answers that the closing message needs.
 */
interface SavedFile extends KosImportResult {
  /** All of it was here already. */
  isKnown: boolean
  /** By a copy from before. */
  canTakeBack: boolean
}

/**
 * Sheet, preview and building belong together, because a preview holds for one building only.
 * Saving takes all three from here and not from the building chosen at that moment.
 */
interface CheckedFile {
  name: string
  sheet: ImportSheet
  preview: KosImportPreview
  /** For which building it was checked. */
  building: string | undefined
}

/**
 * The router looks for an export of this name in a lazily loaded module, so renaming it would
 * leave the route without its screen.
 */
export function Component() {
  const [checked, setChecked] = useState<CheckedFile>()
  const [result, setResult] = useState<SavedFile>()
  const template = useDelivery((core) => core.kosImport.template)
  // Stays undefined until someone chooses. The choice then shows target.locationId, while check
  // and apply are given undefined as it is.
  const [building, setBuilding] = useState<string>()
  const { data: target } = useCore((core) => core.kosImport.target)
  const check = useAction(
    (core) =>
      async (name: string, sheet: ImportSheet, place?: string): Promise<CheckedFile> => ({
        name,
        sheet,
        building: place,
        preview: await core.kosImport.check(sheet, place),
      }),
  )
  const read = useAction(() => readImportFile)
  const save = useAction((core) => async ({ sheet, building: place, preview }: CheckedFile) => {
    // Where nothing is new, the copy from before an earlier import stays the newest one.
    const hasCopy = Boolean(target?.canCopy && preview.hasNew)
    // The copy has to be made before apply, or it would already hold the imported rows. If making
    // it fails, apply is not reached.
    if (hasCopy) await core.backups.make()
    const counts = await core.kosImport.apply(sheet, place)
    // This relies on apply giving nothing but counts: a text or an id among them would never equal
    // 0, and no import would pass as known.
    const isKnown = Object.values(counts).every((count) => count === 0)
    // When the same file is imported again, all counts are 0 and no copy belongs to this run, so
    // the preview says whether an earlier one can be restored. Otherwise it depends on the copy
    // made just now.
    return { ...counts, isKnown, canTakeBack: isKnown ? preview.canTakeBack : hasCopy }
  })
  const isReady = checked?.preview.isReady ?? false

  // One pick runs two actions after each other. During either of them the progress is shown and
  // the pick button is locked.
  const isChecking = read.busy || check.busy

  // Checks a sheet and puts its preview on the screen. The result of the last save goes only after
  // the check has come through, so a check that gives nothing leaves it standing.
  const look = async (...file: Parameters<typeof check.run>) => {
    const found = await check.run(...file)
    if (!found) return
    setChecked(found.value)
    setResult(undefined)
  }
  const pick = async () => {
    const file = await pickFile()
    // Picking may give no file and reading may give no sheet. In both cases nothing is set, and
    // what was on the screen stays.
    const sheet = file && (await read.run(file))
    if (sheet) await look(file.name, sheet.value, building)
  }
  const choose = async (place: string) => {
    setBuilding(place)
    // The same rooms may be new in one building and taken in the other.
    setChecked(undefined)
    // Here checked is still the value of this render, although the state was cleared above, so the
    // sheet can be checked again without picking the file anew. The place is passed on directly
    // because building, too, keeps its old value until the next render.
    if (checked) await look(checked.name, checked.sheet, place)
  }
  // If saving gives nothing, the checked file stays on the screen and with it the button for
  // another try.
  const saveAll = async (file: CheckedFile) => {
    const saved = await save.run(file)
    if (!saved) return
    setResult(saved.value)
    setChecked(undefined)
  }

  return (
    <Page title="Impor kamar & penghuni" width={720}>
      <Stack component="section">
        {target && (
          <BuildingChoice
            buildings={target.buildings}
            value={building ?? target.locationId}
            onChange={choose}
            testId="kimp-b"
          />
        )}
        <Instructions dueText={target?.dueTexts[building ?? target.locationId]} />
        <ActionRow>
          <Button
            variant="outlined"
            startIcon={<FileDownloadOutlined />}
            disabled={template.busy}
            onClick={() => template.run()}
            data-testid="kimp-template"
          >
            Unduh templat
          </Button>
          <Button
            variant={isReady ? 'outlined' : 'contained'}
            startIcon={<UploadFile />}
            disabled={isChecking || save.busy}
            onClick={pick}
            data-testid="kimp-pick"
          >
            Pilih file
          </Button>
        </ActionRow>
        {isChecking && <Working>Memeriksa file…</Working>}
        {result && <Done result={result} />}
        {checked && <Preview {...checked} />}
        {checked && isReady && (
          <BottomBar>
            {save.busy && <Working>Menyimpan. Jangan tutup aplikasi…</Working>}
            <Button
              variant="contained"
              fullWidth
              startIcon={<Save />}
              disabled={save.busy}
              onClick={() => saveAll(checked)}
              data-testid="kimp-save"
            >
              Simpan {checked.preview.rows.length} baris
            </Button>
          </BottomBar>
        )}
      </Stack>
    </Page>
  )
}

/**
 * The texts serve as keys, so no two of them may be the same. The text about due dates comes last,
 * and only once it is known.
 */
const Instructions = ({ dueText }: { dueText: string | undefined }) => (
  <Stack component="ul" spacing={1} sx={{ m: 0, p: 0, listStyle: 'none' }}>
    {[...importInstructions, ...(dueText ? [dueText] : [])].map((text) => (
      <Stack key={text} component="li" direction="row" spacing={1.5}>
        <Check color="primary" fontSize="small" />
        <Typography variant="body2">{text}</Typography>
      </Stack>
    ))}
  </Stack>
)

/**
 * The status role lets a screen reader announce the text. The bar is hidden from it because it
 * would add nothing.
 */
const Working = ({ children }: { children: string }) => (
  <Box role="status" sx={{ pb: 1.5 }}>
    <LinearProgress aria-hidden sx={{ mb: 1 }} />
    <Typography variant="body2" color="textSecondary">
      {children}
    </Typography>
  </Box>
)

/** What comes after a tap may lie below the edge of the screen. */
function useIntoView(shown: unknown) {
  const ref = useRef<HTMLDivElement>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: anew for each that is shown
  useEffect(() => {
    // Runs once the element is on the page, and again when another object is shown. Drawing the
    // same object again does not scroll, so the user keeps their place in the list.
    ref.current?.scrollIntoView()
  }, [shown])
  return ref
}

function Done({ result }: { result: SavedFile }) {
  const { rooms, types, tenants, leases, guardians, isKnown, canTakeBack } = result
  // With 2 guardians this adds ", 2 wali menunggu persetujuan" to the end of the counts; with 0 it
  // adds nothing.
  const waiting = guardians > 0 ? `, ${guardians} wali menunggu persetujuan` : ''
  return (
    <Alert ref={useIntoView(result)} severity="success" data-testid="kimp-done">
      <AlertTitle>Impor selesai</AlertTitle>
      {isKnown
        ? 'Semua sudah tercatat, tidak ada yang diubah.'
        : `${rooms} kamar baru, ${types} jenis kamar baru, ${tenants} penghuni baru, ${leases} kontrak${waiting}.`}
      {canTakeBack &&
        ` ${isKnown ? 'Impor sebelumnya salah?' : 'Ada yang salah di semua baris?'} Pulihkan backup dari sebelum impor itu, lalu impor lagi.`}
    </Alert>
  )
}

/**
 * A file without rows is dealt with before the last text, which would otherwise speak of rows to
 * mend where there are none.
 */
function summaryText({ rows, rowsWithErrors, isReady }: KosImportPreview) {
  if (isReady) return `${rows.length} baris siap disimpan`
  if (rows.length === 0) return 'File ini belum berisi kamar. Isi dulu lalu pilih lagi.'
  return `${rowsWithErrors} baris perlu diperbaiki. Perbaiki filenya lalu pilih lagi.`
}

/** What has to be mended stands first. */
function Preview({ name, preview }: CheckedFile) {
  const { rows, messages, isReady } = preview
  // Filtering keeps the order inside both groups: if rows 4 and 6 of 3 to 6 have errors, the list
  // shows 4, 6, 3, 5.
  const failing = rows.filter(({ errors }) => errors.length > 0)
  const clean = rows.filter(({ errors }) => errors.length === 0)
  return (
    <>
      <Box
        ref={useIntoView(preview)}
        data-testid="kimp-summary"
        sx={{ py: 1, scrollMarginTop: '-8px' }}
      >
        <Typography variant="subtitle1" component="h2" noWrap sx={{ fontWeight: 700 }}>
          {name || 'File'}
        </Typography>
        <Typography color={isReady ? 'success' : 'error'}>{summaryText(preview)}</Typography>
      </Box>
      {messages.map((message) => (
        <Stack key={message} direction="row" spacing={1.5} sx={{ py: 0.5 }}>
          <InfoOutlined color="info" fontSize="small" />
          <Typography variant="body2">{message}</Typography>
        </Stack>
      ))}
      <Box sx={{ mx: -2 }}>
        <VirtualList
          id="kimp-rows"
          items={[...failing, ...clean]}
          keyOf={({ number }) => String(number)}
          height={() => 96}
        >
          {(row) => <PreviewRow row={row} />}
        </VirtualList>
      </Box>
    </>
  )
}

/**
 * Ends each text with exactly one full stop, whether or not it has one: "Kamar baru" and "Isi
 * dulu." become "Kamar baru. Isi dulu."
 */
const sentences = (texts: readonly string[]) =>
  texts.map((text) => text.replace(/\.?$/, '.')).join(' ')

/**
 * A row may have errors and notes at once. The errors come first and in red, and a single one is
 * enough for the error icon.
 */
const PreviewRow = ({
  row: { number, title, errors, notes },
}: {
  row: KosImportPreview['rows'][number]
}) => (
  <ListRow
    inItem
    leading={
      errors.length > 0 ? (
        <ErrorOutlined color="error" sx={{ mr: 2 }} />
      ) : (
        <CheckCircleOutlined color="success" sx={{ mr: 2 }} />
      )
    }
    title={title}
    details={
      <>
        {errors.length > 0 && (
          <Box component="span" sx={{ color: 'error.main' }}>
            {sentences(errors)}{' '}
          </Box>
        )}
        {notes.length > 0 && sentences(notes)}
      </>
    }
    testId={`kimp-row-${number}`}
  />
)
