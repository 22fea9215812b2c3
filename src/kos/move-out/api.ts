/*
 * Puts the steps of a move-out, from starting it and its page to agreeing and finishing, into one
 * object of calls that goes through signedIn.
 */
import { signedIn } from '../../store/calls'
import { finishMoveOut } from './finish-move-out'
import { moveOutPage, startMoveOut } from './move-out-page'
import { depositReturnedWaText, moveOutSummaryText } from './move-out-texts'
import { agreeMoveOutInStore, markMoveOutSent, saveMoveOut } from './save-move-out'

export const moveOutsApi = signedIn({
  start: startMoveOut,
  page: moveOutPage,
  save: saveMoveOut,
  summary: moveOutSummaryText,
  markSent: markMoveOutSent,
  agree: agreeMoveOutInStore,
  finish: finishMoveOut,
  returnedText: depositReturnedWaText,
})
