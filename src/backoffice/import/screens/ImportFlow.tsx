/*
 * Carries one import from the picking of a file to the closing of its pages. The file is read,
 * paired by the core and then kept in state; as long as it is there, its pages are rendered for
 * the calling screen. They switch between mapping and preview, both working from the same
 * confirmed choice. Closing drops the file, and `onSaved` hears of it only when there is a result.
 */
import { Stack } from '@mui/material'
import { type ReactNode, useLayoutEffect, useRef, useState } from 'react'
import { readImportFile } from '../../../data_io/read-in-worker'
import { pickFile } from '../../../platform/pickers'
import { useAction } from '../../../ui/core'
import { PageDialog } from '../../../ui/PageDialog'
import { type ChosenPairing, HEADER_ROWS, rekeyedSheet, skippedTitlesText } from '../column-pairing'
import { type ImportTask, importTitle } from '../import-kinds'
import type { ImportResult } from '../import-planner'
import type { StartedPairing } from '../start-pairing'
import { ColumnMapping } from './ColumnMapping'
import { ImportPreview } from './ImportPreview'

export const noImportRightText = 'Anda belum punya akses untuk mengimpor data ini.'

interface PickedFile extends StartedPairing {
  fileName: string
}

/** From the choice of a file to what was saved of it. `pages` lie over the screen meanwhile. */
export function useImportFlow(onSaved?: (result: ImportResult) => void) {
  // Undefined while no import is open, and `pages` is then undefined as well.
  const [file, setFile] = useState<PickedFile>()
  // The core pairs what was read, so the reading must come first. Both are one action, which lets
  // `busy` stand for the two together.
  const read = useAction((core) => async (task: ImportTask, picked: File) => {
    const sheet = await readImportFile(picked, HEADER_ROWS)
    return { fileName: picked.name, ...(await core.dataImport.pair(task, sheet)) }
  })
  const pick = async (task: ImportTask) => {
    const picked = await pickFile()
    // Without a picked file nothing is run, and without an outcome of the run the state stays as
    // it was, so no pages open.
    const found = picked && (await read.run(task, picked))
    if (found) setFile(found.value)
  }
  // Serves both ways out: closing passes no result, a finished import passes one. The file is
  // dropped in either case.
  const end = (result?: ImportResult) => {
    setFile(undefined)
    if (result) onSaved?.(result)
  }
  return { pick, busy: read.busy, pages: file && <ImportPages file={file} onEnd={end} /> }
}

interface ImportPagesProps {
  file: PickedFile
  onEnd: (result?: ImportResult) => void
}

function ImportPages({ file, onEnd }: ImportPagesProps) {
  const { pairing, fileName } = file
  // The three states start from the file and then go their own way; `file` itself is not changed
  // by a new mapping.
  const [choice, setChoice] = useState(file.choice)
  const [isMapping, setIsMapping] = useState(file.mustMap)
  const [isRemembered, setIsRemembered] = useState(file.isRemembered)
  const remember = useAction((core) => core.dataImport.rememberPairing)
  const title = importTitle(pairing.task)

  const confirm = async (chosen: ChosenPairing) => {
    // Comes before the state changes: if remembering does not succeed, the mapping page stays open
    // with its picks.
    if (!(await remember.run(pairing, chosen))) return
    setChoice(chosen)
    // The preview's note about an earlier import's pairing no longer fits once somebody has
    // confirmed one here.
    setIsRemembered(false)
    setIsMapping(false)
  }
  // The two keys make React mount a new DialogPage at each switch; with one shared page its scroll
  // effect would not run again.
  return (
    <PageDialog
      title={isMapping ? 'Pasangkan kolom' : `Pratinjau ${title.toLowerCase()}`}
      open
      onClose={() => onEnd()}
      testId="import-pages"
    >
      {isMapping ? (
        <DialogPage key="mapping">
          <ColumnMapping pairing={pairing} start={choice} title={title} onConfirm={confirm} />
        </DialogPage>
      ) : (
        <DialogPage key="preview">
          <ImportPreview
            pairing={pairing}
            sheet={rekeyedSheet(pairing, choice)}
            fileName={fileName}
            notes={[
              skippedTitlesText(pairing),
              isRemembered && 'Memakai pasangan kolom yang sama dengan impor sebelumnya.',
            ].filter((note) => typeof note === 'string')}
            onChangeMapping={() => setIsMapping(true)}
            onSaved={onEnd}
          />
        </DialogPage>
      )}
    </PageDialog>
  )
}

/** Each page begins at its top, however far the one before was scrolled. */
function DialogPage({ children }: { children: ReactNode }) {
  const page = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => {
    // The direct parent must be the element that scrolls. As a layout effect this happens before
    // the browser paints, so the old position is not seen.
    page.current!.parentElement!.scrollTop = 0
  }, [])
  return (
    <Stack
      ref={page}
      component="main"
      sx={{ flex: '1 0 auto', width: '100%', maxWidth: 720, mx: 'auto', p: 2, pb: 3 }}
    >
      {children}
    </Stack>
  )
}
