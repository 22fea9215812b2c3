import type { StoreService } from '../../store/store-service'
import { AppError } from '../../values/app-error'
import { shortDateText } from '../../values/days'
import { groupBy } from '../../values/group-by'
import { rupiahText } from '../../values/money'
import { resyncLeaseInvoices } from '../billing/refresh-invoices'
import { loadStays, tenancyOf } from '../charges/lease-stays'
import { dayOfYearText } from '../charges/period-range-text'
import { deductionProblemTexts } from '../inspections/deductions'
import { isDone, loadInspectionOfLease } from '../inspections/inspection-records'
import { holderName, loadLeaseBundle } from '../leases/lease-bundle'
import { computeMoveOut, type MoveOutCalc, settlementHash } from './compute-move-out'
import { leftBehind } from './left-behind'
import { type MoveOutChoices, readMoveOutChoices } from './move-out-choices'
import { readMoveOutLines, savedMark } from './move-out-lines'
import { loadMoveOutOfLease, type MoveOut } from './move-out-notice'
import { moveOutAgreementText, moveOutAmountText } from './move-out-texts'
import type { MoveOutLine, SettlementProblem } from './settlement'

/** What the page starts from, once the bills end with the last day of the tenant. */
export function startMoveOut(store: StoreService, leaseId: string) {
  const { db } = store
  if (store.hasPermission('services.operate')) {
    for (const stay of tenancyOf(loadStays(db, [leaseId]), leaseId)) {
      resyncBills(store, stay.leaseId)
    }
  }
  const saved = loadMoveOutOfLease(db, leaseId)
  const { choices } = readMoveOutLines(saved)
  return {
    choices: readMoveOutChoices(choices),
    refundMethod: saved?.refund_method ?? 'CASH',
    /** Of what was saved last: what somebody typed changes that, and nothing that came after it. */
    savedHash: savedMark(saved),
  }
}

/** Bills that can't be planned must not keep a tenant from leaving. */
function resyncBills(store: StoreService, leaseId: string) {
  try {
    resyncLeaseInvoices(store, leaseId)
  } catch (error) {
    if (!(error instanceof AppError)) throw error
  }
}

export type MoveOutPage = ReturnType<typeof moveOutPage>

/** The settlement with the choices that stand on the page. */
export function moveOutPage(store: StoreService, leaseId: string, choices: MoveOutChoices) {
  store.requirePermission('services.operate')
  const { db } = store
  const bundle = loadLeaseBundle(store, leaseId)
  const { lease, unit } = bundle
  const name = holderName(bundle)
  const saved = loadMoveOutOfLease(db, leaseId)
  const check = loadInspectionOfLease(db, leaseId, 'KELUAR')
  return {
    leaseId,
    title: `Hitung keluar · ${unit.code} ${name}`.trim(),
    holderName: name,
    leaving: lease.move_out_on && `Keluar ${shortDateText(lease.move_out_on)}`,
    check: {
      id: check?.inspection.id ?? null,
      isDone: check !== undefined && isDone(check),
      text: !check
        ? saved?.status === 'SELESAI'
          ? 'Tanpa cek keluar'
          : 'Mulai cek keluar'
        : isDone(check)
          ? 'Cek keluar selesai'
          : 'Lanjutkan cek keluar',
    },
    answer: moveOutAgreementText(db, leaseId),
    ...(saved?.status === 'SELESAI'
      ? finishedSettlement(saved)
      : openSettlement(store, saved, computeMoveOut(store, leaseId, choices))),
    /** What the end of the lease comes to, beside the summary. */
    endText: `Kontrak ${lease.number} selesai, kamar ${unit.code}`,
  }
}

/** As it was settled: what is stored by now says nothing about it any more. */
function finishedSettlement(saved: MoveOut) {
  const { lines, sentence, leftIdr } = readMoveOutLines(saved)
  return {
    ...figures(lines, saved.deposit_held_idr, saved.refund_idr, leftIdr),
    creditText: null,
    notOwedText: null,
    openingText: null,
    sentence,
    warnings: [],
    leftBehind: [],
    rejected: [],
    /** null: it isn't finished. */
    done: `Selesai, ${rupiahText(saved.refund_idr)} dikembalikan`,
    /** null: there is nothing that this person could do. */
    actions: null,
  }
}

function openSettlement(store: StoreService, saved: MoveOut | undefined, calc: MoveOutCalc) {
  const { totals, warnings, held } = calc
  const isChanged = readMoveOutLines(saved).hash !== settlementHash(calc)
  // What bills give back stands in lines of its own.
  const givenBackIdr = totals.lines
    .filter(({ kind }) => kind === 'CREDIT')
    .reduce((sum, { amount }) => sum + amount, 0)
  return {
    ...figures(totals.lines, totals.heldIdr, totals.refundIdr, totals.leftIdr),
    creditText:
      held.creditIdr > givenBackIdr ? 'Termasuk saldo penghuni, di luar uang jaminan.' : null,
    notOwedText: notOwedText(calc),
    openingText: openingText(calc),
    sentence: totals.sentence,
    warnings,
    leftBehind: leftBehind(store, calc),
    rejected: totals.rejected.map((entry) => rejectedText(store, calc, entry)),
    done: null,
    actions: store.hasPermission('services.manage')
      ? {
          /** The saved one can be sent, agreed and finished. */
          isSaved: !isChanged,
          hasChanged: isChanged && saved !== undefined,
          canFinish: !isChanged && warnings.length === 0 && store.hasPermission('sales.checkout'),
        }
      : null,
  }
}

/** null: all that is held was paid here. */
const openingText = ({ openingDepositIdr }: MoveOutCalc) =>
  openingDepositIdr > 0
    ? `Deposit ${rupiahText(openingDepositIdr)} dari sebelum memakai aplikasi tidak keluar dari laci. Catat lagi di kontrak yang baru.`
    : null

/** null: no bill asked anything for the time after the last day. */
function notOwedText({ notOwed, lastDay }: MoveOutCalc) {
  const sentences = [...groupBy(notOwed, ({ what }) => what)].map(([what, parts]) => {
    const things = what === 'sewa' ? 'Sewa dan biaya bulanan' : `Pemakaian ${what}`
    const amountIdr = parts.reduce((sum, part) => sum + part.amountIdr, 0)
    return `${things} sesudah ${dayOfYearText(lastDay)} tidak ditagih: ${rupiahText(amountIdr)}.`
  })
  return sentences.length > 0 ? sentences.join(' ') : null
}

const figures = (
  lines: readonly MoveOutLine[],
  heldIdr: number,
  refundIdr: number,
  leftIdr: number,
) => ({
  held: rupiahText(heldIdr),
  lines: lines.map((line) => ({
    code: line.code,
    label: line.label,
    amount: moveOutAmountText(line).replace(/^-/, '- '),
  })),
  refundIdr,
  refund: rupiahText(refundIdr),
  left: leftIdr > 0 ? rupiahText(leftIdr) : null,
})

function rejectedText({ db }: StoreService, { lease }: MoveOutCalc, entry: SettlementProblem) {
  const { code, problem } = entry
  const row = loadInspectionOfLease(db, lease.id, 'KELUAR')?.items.find(
    (item) => item.code === code,
  )
  const title = code === 'forfeit' ? 'Hangus belum dihitung' : (row?.label ?? 'Potongan lain')
  return { code, title, text: deductionProblemTexts[problem] }
}
