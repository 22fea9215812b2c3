import { useEffect, useRef, useState } from 'react'
import type { BillPaymentResult } from '../../../billing/payments/pay-invoice'
import { useAction } from '../../../ui/core'
import { showSnack } from '../../../ui/snackbar'
import { rupiahText } from '../../../values/money'

export const UNDO_SECONDS = 10

/**
 * A payment that the core has noted and that can be undone for a moment. Nothing else keeps it from
 * being stored: neither leaving the page nor another app.
 */
export function useUndoablePayment() {
  const [key] = useState(() => crypto.randomUUID())
  /** What was taken, while it can be undone. */
  const [pendingIdr, setPendingIdr] = useState<number>()
  const [results, setResults] = useState<BillPaymentResult[]>()
  const noted = useRef<number>(undefined)
  const isGone = useRef(false)
  const storing = useAction((core) => core.payments.storeNotedPayment)
  const undoing = useAction((core) => core.payments.undoPayment)

  const store = async () => {
    const amountIdr = noted.current
    if (amountIdr === undefined) return
    noted.current = undefined
    const stored = await storing.run(key)
    setPendingIdr(undefined)
    setResults(stored?.value)
    if (stored && isGone.current) showSnack(`Pembayaran ${rupiahText(amountIdr)} tersimpan`)
  }

  const undo = async () => {
    const amountIdr = noted.current
    noted.current = undefined
    const undone = await undoing.run(key)
    if (undone?.value) {
      setPendingIdr(undefined)
      return showSnack('Dibatalkan, belum ada yang disimpan')
    }
    // It was stored already, and has to be cancelled like any other.
    noted.current = amountIdr
    await store()
  }

  const latestStore = useRef(store)
  latestStore.current = store
  useEffect(() => {
    if (pendingIdr === undefined) return
    const storeNow = () => latestStore.current()
    const timer = setTimeout(storeNow, UNDO_SECONDS * 1000)
    const storeWhenHidden = () => document.hidden && storeNow()
    document.addEventListener('visibilitychange', storeWhenHidden)
    storeWhenHidden()
    return () => {
      clearTimeout(timer)
      document.removeEventListener('visibilitychange', storeWhenHidden)
    }
  }, [pendingIdr])
  useEffect(() => {
    isGone.current = false
    return () => {
      isGone.current = true
      latestStore.current()
    }
  }, [])

  return {
    key,
    pendingIdr,
    results,
    /** Once the core has noted it. */
    begin(amountIdr: number) {
      noted.current = amountIdr
      setPendingIdr(amountIdr)
      // Whoever left while it was being noted can't undo it any more.
      if (isGone.current) latestStore.current()
    },
    store,
    undo,
    busy: storing.busy || undoing.busy,
  }
}

export type UndoablePayment = ReturnType<typeof useUndoablePayment>
