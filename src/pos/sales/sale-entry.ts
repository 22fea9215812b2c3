import { dayTimeText } from '../../values/days'
import { rupiahText } from '../../values/money'
import { methodLabel } from '../cash/method-labels'

/** A sale as the list of them is read: thousands at once, of which a phone shows ten. */
export interface ListedSale {
  id: string
  number: string
  at: string
  status: string
  total: number
  returned: number
  /** The customer, or who sold it. */
  who: string | null
  /** "CASH,TRANSFER?": nobody has seen the money of the second one yet. */
  methods: string | null
}

/** What a row of the list says; worked out when it comes into sight. */
export function saleEntry({ at, status, total, returned, who, methods }: ListedSale) {
  const isVoided = status === 'VOIDED'
  const details = [
    dayTimeText(at),
    who || '-',
    methodsText(methods ?? ''),
    methods?.includes('?') && 'perlu cek',
    isVoided && 'dibatalkan',
    !isVoided && returned > 0 && `diretur ${rupiahText(returned)}`,
  ]
  return {
    isVoided,
    isReturned: !isVoided && returned > 0,
    details: details.filter(Boolean).join(' · '),
    totalText: rupiahText(total),
  }
}

const methodsText = (methods: string) =>
  [...new Set(methods.replaceAll('?', '').split(','))].filter(Boolean).map(methodLabel).join(' + ')
