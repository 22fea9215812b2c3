/*
 * Gathers the calls of the gate book for signed-in users: viewing a day, correcting its entries,
 * and the report with its spreadsheet.
 */
import { signedIn } from '../../store/calls'
import { cancelGateEvent, flipGateEvent } from '../gate/gate-corrections'
import { gateDayLogView } from './day-log'
import { gateReportView } from './gate-report-view'
import { buildGateReportXlsx } from './gate-report-xlsx'

export const gateLogApi = signedIn({
  day: gateDayLogView,
  flip: flipGateEvent,
  cancel: cancelGateEvent,
  report: gateReportView,
  xlsx: buildGateReportXlsx,
})
