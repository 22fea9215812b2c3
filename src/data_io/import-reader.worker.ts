/*
 * Offers readSheetFile through comlink to the thread that started this worker.
 */
import { expose } from 'comlink'
import { keepErrorsWhole } from '../values/error-transfer'
import { readSheetFile } from './import-reader'

keepErrorsWhole()
expose(readSheetFile)
