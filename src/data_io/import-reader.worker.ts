import { expose } from 'comlink'
import { keepErrorsWhole } from '../values/error-transfer'
import { readImportSheet } from './import-reader'

keepErrorsWhole()
expose(readImportSheet)
