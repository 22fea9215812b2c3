/*
 * Gathers what the guard post can call under short names and wraps it all in signedIn. The
 * functions come from the gate, sticker and guard post modules; callers depend on the keys here,
 * so a function can move without touching them.
 */
import { signedIn } from '../../store/calls'
import {
  cancelGateEvent,
  flipGateEvent,
  markGateEventAway,
  setGateEventVehicle,
} from '../gate/gate-corrections'
import { recordTenantMovement } from '../gate/gate-movements'
import { scanSticker } from '../gate-stickers/scanned-sticker'
import { acceptGateDuty, gateHandover } from './gate-duty'
import { guardPostView } from './guard-post'
import { recordStickerScan } from './sticker-passage'
import { tenantGateLog } from './tenant-gate-log'

export const gatePostApi = signedIn({
  view: guardPostView,
  handover: gateHandover,
  acceptDuty: acceptGateDuty,
  recordMovement: recordTenantMovement,
  cancel: cancelGateEvent,
  setVehicle: setGateEventVehicle,
  tenant: tenantGateLog,
  flip: flipGateEvent,
  markAway: markGateEventAway,
  scan: scanSticker,
  recordScan: recordStickerScan,
})
