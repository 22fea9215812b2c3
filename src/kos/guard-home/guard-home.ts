/*
 * Gathers what the guard's start screen shows into one object, read from the store in a single
 * call. The permission is checked once, here: without it `work` is undefined and none of its reads
 * run, while the gate button and the cash are read either way.
 */
import { myCashInHand } from '../../pos/handover/cash-in-hand'
import type { StoreService } from '../../store/store-service'
import type { ReadPart } from '../../support/page-parts'
import { activeEmergencies } from '../announcements/emergencies'
import { countLinkGuestsWaiting } from '../guests/link-guests'
import { gateButtonText } from './gate-button'
import { guestsTonight } from './house-guests'
import { waitingParcels } from './waiting-parcels'

export type GuardHome = ReturnType<typeof guardHome>

/** What a guard needs at the gate, in one answer. */
export function guardHome(store: StoreService, part: ReadPart) {
  return {
    userName: store.session.name,
    gateButton: part('gate', () => gateButtonText(store)),
    cashInHand: part('cash in hand', () => myCashInHand(store)),
    /** undefined: the role of this person lets them do none of it. */
    work: store.hasPermission('services.operate') ? guardWork(store, part) : undefined,
  }
}

/**
 * Must stay behind the check in `guardHome`. Absent emergencies become an empty list; parcels or
 * guests may be undefined, and the screen then leaves their block out.
 */
const guardWork = (store: StoreService, part: ReadPart) => ({
  emergencies: part('emergencies', () => activeEmergencies(store)) ?? [],
  linkGuests: countLinkGuestsWaiting(store.db),
  parcels: part('parcels', () => waitingParcels(store)),
  guests: part('guests', () => guestsTonight(store)),
})
