/*
 * Gathers the meter calls under the names their callers use, such as `changeWay` for
 * `changeUtilityMode`, and wraps them together in `signedIn`.
 */
import { signedIn } from '../../store/calls'
import { changeUtilityMode } from './change-utility-mode'
import { meterRound, roomMeterEntry } from './meter-entry'
import { billedUsagesOf } from './meter-round'
import { recordTokenReminder, tokenReminder } from './prepaid-token'
import { pickMeterReading, saveMeterReading } from './save-meter-reading'
import { utilityWays } from './utility-ways'

export const metersApi = signedIn({
  round: meterRound,
  entry: roomMeterEntry,
  usages: billedUsagesOf,
  save: saveMeterReading,
  pick: pickMeterReading,
  tokenReminder,
  recordTokenReminder,
  ways: utilityWays,
  changeWay: changeUtilityMode,
})
