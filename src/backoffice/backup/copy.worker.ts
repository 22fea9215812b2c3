/*
 * Answers the finish and check calls of copy-thread.ts on a thread of its own.
 */
import { expose } from 'comlink'
import { copyDatabases } from '../../platform/databases'
import { browserFiles } from '../../platform/files'
import { keepErrorsWhole } from '../../values/error-transfer'
import { type CopyPlace, checkFile, finishCopy } from './copy-work'

keepErrorsWhole()

/**
 * Made anew for each call, inside the thread; the caller sends only a path or a Blob.
 */
const place = async (): Promise<CopyPlace> => ({
  databases: await copyDatabases(),
  files: await browserFiles('copy-drafts'),
})

const worker = {
  finish: async (path: string) => finishCopy(await place(), path),
  check: async (file: Blob) => checkFile(await place(), file),
}

export type CopyWorker = typeof worker

expose(worker)
