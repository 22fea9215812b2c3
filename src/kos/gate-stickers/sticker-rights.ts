/*
 * Decides who may print stickers: a manager, or staff with both services.operate and the gate
 * print right. One function answers yes or no, the other throws FORBIDDEN for actions.
 */
import type { StoreService } from '../../store/store-service'
import { AppError } from '../../values/app-error'
import { isKosManager } from '../gate/gate-rights'
import { staffHasGatePrintRight } from '../staff-jobs/staff-jobs'

export const canPrintStickers = (store: StoreService) =>
  isKosManager(store) ||
  (store.hasPermission('services.operate') && staffHasGatePrintRight(store.db, store.session))

export function requireStickerPrintRight(store: StoreService) {
  if (canPrintStickers(store)) return
  throw new AppError('FORBIDDEN', 'Izin cetak stiker belum dinyalakan untuk Anda')
}
