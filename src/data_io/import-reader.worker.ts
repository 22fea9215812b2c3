import { expose } from 'comlink'
import { keepErrorsWhole } from '../app/error-transfer'
import { readImportSheet } from './import-reader'

keepErrorsWhole()
expose(readImportSheet)
