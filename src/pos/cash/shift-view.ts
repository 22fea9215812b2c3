/*
 * Turns the open shift of the signed-in person into labelled, formatted rows for display.
 * `shiftView` finds the shift, has `shiftSummary` compute it once, and derives the drawer rows and
 * the sales rows from that same result, so the two lists agree with the expected cash. Without an
 * open shift the result has no `shift`, but a `refusal` that is set on a device where the owner
 * only monitors.
 */
import type { StoreService } from '../../store/store-service'
import { rupiahText } from '../../values/money'
import { isDayOfOwner } from './kos-cash'
import { methodLabel } from './method-labels'
import { currentOpenShift } from './open-shifts'
import { isOwnerMonitoringDevice, ownerDeviceText } from './owner-device'
import { type ShiftSummary, shiftSummary } from './shift-summary'

export interface ShiftRow {
  label: string
  amount: string
  /** Part of the row above. */
  indented?: boolean
}

/** What the signed-in person's shift holds; without an open one, whether they may open one here. */
export function shiftView(store: StoreService) {
  store.requirePermission('shift.manage')
  const { db } = store
  const shift = currentOpenShift(store)
  if (!shift) return { refusal: isOwnerMonitoringDevice(db) ? ownerDeviceText : undefined }
  const summary = shiftSummary(db, shift)
  return {
    shift: {
      id: shift.id,
      number: shift.number,
      openedAt: shift.opened_at,
      expectedCash: summary.expectedCash,
      /** What is counted beyond that lay in the drawer before. */
      beginsWithNothing: isDayOfOwner(store, shift),
      drawer: drawerRows(summary),
      sales: salesRows(summary),
      canMoveCash: store.roleAllows('shift.manage'),
    },
  }
}

/**
 * Derived from the return value, so a field added to `shift` above reaches the users of this type
 * by itself.
 */
export type OpenShift = NonNullable<ReturnType<typeof shiftView>['shift']>

const row = (label: string, amount: number): ShiftRow => ({ label, amount: rupiahText(amount) })

/**
 * Money that leaves the drawer is negated here, so the rows add up to `expectedCash`. The two
 * optional rows are left out only when they are zero, which keeps that sum.
 */
const drawerRows = (held: ShiftSummary) => [
  row('Modal awal', held.openingCash),
  row('Penjualan tunai', held.cashSales),
  row('Kas masuk (termasuk DP tunai)', held.cashIn),
  row('Kas keluar', -held.cashOut),
  ...(held.receivableCash ? [row('Pelunasan piutang', held.receivableCash)] : []),
  ...(held.cashRefunds ? [row('Retur dibayar tunai', -held.cashRefunds)] : []),
]

/**
 * Voided sales stay positive because the total of completed sales doesn't contain them; refunds
 * are negated, as their sales may still be in it. Indented rows split up the nearest plain row
 * above them.
 */
const salesRows = (held: ShiftSummary) => [
  row(`Transaksi (${held.completedCount})`, held.completedTotal),
  ...held.paymentsByMethod.map(({ method, amount }) => ({
    ...row(methodLabel(method), amount),
    indented: true,
  })),
  ...(held.completedDue > 0 ? [row('Belum dibayar (piutang)', held.completedDue)] : []),
  ...(held.voidedCount ? [row(`Dibatalkan (${held.voidedCount})`, held.voidedTotal)] : []),
  ...(held.refundCount ? [row(`Retur (${held.refundCount})`, -held.refundTotal)] : []),
  ...held.refundsByMethod.map(({ method, total }) => ({
    ...row(methodLabel(method), -total),
    indented: true,
  })),
]
