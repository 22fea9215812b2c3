/*
 * Translates the result of looking up a scanned code into what the guard sees and can do next.
 * 'OK' brings the details for recording a passage, among them the people who may be chosen as
 * driver. 'DOBEL' brings a message only, without counting as refused, and the other results are
 * refused with a message that says why.
 */
import { businessZone, clockTextInZone, localDateInZone } from '../../store/business-zone'
import type { StoreService } from '../../store/store-service'
import { shortDateText } from '../../values/days'
import { gateVehicleLabel } from '../gate/presence-summary'
import { kosGateText, kosGateTextFilled } from '../settings/gate-config'
import { kosDisplayName } from '../settings/kos-display-name'
import { lookupStickerScan, type StickerScan } from './sticker-scan'

/** What the guard is told about a scanned code. */
export type ScannedSticker = ReturnType<typeof scanSticker>

export function scanSticker(store: StoreService, code: string) {
  const scan = lookupStickerScan(store, code)
  return {
    /** Why the sticker can't be used, or what is odd about it. */
    message: messageOf(store, scan),
    isRefused: scan.result !== 'OK' && scan.result !== 'DOBEL',
    passage:
      scan.result === 'OK'
        ? {
            vehicleId: scan.vehicle.vehicleId,
            cardId: scan.cardId,
            direction: scan.direction,
            vehicleLabel: gateVehicleLabel(scan.vehicle),
            unitCode: scan.unitCode,
            drivers: scan.tenants.map(({ occupantId, displayName }) => ({
              value: occupantId,
              label: displayName,
            })),
          }
        : undefined,
  }
}

/**
 * Gives undefined in one case: a usable sticker that isn't old.
 */
function messageOf({ db }: StoreService, scan: StickerScan): string | undefined {
  // Times are told in the zone of the business, whatever the phone is set to.
  const zone = businessZone(db)
  switch (scan.result) {
    case 'BUKAN_KARTU':
      return kosGateTextFilled('stickerOther', { nama_kos: kosDisplayName(db) })
    case 'TIDAK_DIKENAL':
      return kosGateText('stickerUnknown')
    case 'KARTU_DIGANTI': {
      // The zone can move the day: revoked at 20:00 UTC on 1 March reads as 2 March where the
      // business is at UTC+7.
      const tanggal = shortDateText(localDateInZone(new Date(scan.revokedAt), zone))
      return kosGateTextFilled('stickerReplaced', { tanggal })
    }
    case 'SUDAH_KELUAR_KOS':
      return kosGateText('stickerGone')
    case 'DOBEL':
      return kosGateTextFilled('dobel', { jam: clockTextInZone(new Date(scan.lastAt), zone) })
    case 'OK':
      // An old sticker still opens the way to a passage; the text comes along as a remark.
      return scan.isOld ? kosGateText('stickerOld') : undefined
  }
}
