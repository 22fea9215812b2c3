/*
 * Gathers the inspection functions under the names their callers use and passes them through
 * signedIn together. A new function has to be listed here before it can be called through this
 * object.
 */
import { signedIn } from '../../store/calls'
import {
  addInspectionPhoto,
  changeInspectionItem,
  fillUnchangedRows,
  readInspectionPhoto,
} from './change-item'
import { finishInspection } from './finish-inspection'
import { agreeCheckInInStore, sendInspectionToLink } from './inspection-agreement'
import { inspectionPage } from './inspection-page'
import { startInspection } from './start-inspection'

export const inspectionsApi = signedIn({
  start: startInspection,
  page: inspectionPage,
  changeItem: changeInspectionItem,
  addPhoto: addInspectionPhoto,
  photo: readInspectionPhoto,
  fillRest: fillUnchangedRows,
  finish: finishInspection,
  sendToLink: sendInspectionToLink,
  agree: agreeCheckInInStore,
})
