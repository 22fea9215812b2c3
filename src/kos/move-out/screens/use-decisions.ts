import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { coreQuery, useCoreClient } from '../../../ui/core'
import { useDraft } from '../../../ui/draft'
import { isObject, isText, type JsonObject } from '../../../values/json'
import { type MoveOutChoices, readMoveOutChoices } from '../move-out-choices'

/** What stands on the page of a settlement and follows from nothing else. */
export interface Decisions {
  choices: MoveOutChoices
  refundMethod: string
  roomAfter: 'KOSONG' | 'PERBAIKAN'
}

/** What was saved last; read once, so that nothing typed since is overwritten. */
export function useStoredDecisions(leaseId: string) {
  const core = useCoreClient()
  return useQuery({ ...coreQuery(core.moveOuts.start, leaseId), staleTime: 'static', gcTime: 0 })
}

export type StoredDecisions = Omit<Decisions, 'roomAfter'> & { savedHash: string }

/**
 * Kept on this phone until they are saved: the way to the room check leads away from the page. What somebody
 * else has saved meanwhile stands against them.
 */
export function useDecisions(leaseId: string, { savedHash, ...stored }: StoredDecisions) {
  const [changed, setChanged] = useState<Partial<Decisions>>({})
  const draft = useDraft(`move-out/${leaseId}`, (found) => {
    const { roomAfter, ...typed } = readDecisions(found)
    setChanged((newer) => ({
      ...(found.savedHash === savedHash && typed),
      ...(roomAfter && { roomAfter }),
      ...newer,
    }))
  })
  const decisions: Decisions = { roomAfter: 'KOSONG', ...stored, ...changed }
  return {
    decisions,
    decide(changes: Partial<Decisions>) {
      const next = { ...changed, ...changes }
      setChanged(next)
      draft.keep({ ...next, savedHash })
    },
    /** They are stored now, but for what becomes of the room: that goes with the end. */
    dropDraft: () => draft.keep(changed.roomAfter ? { roomAfter: changed.roomAfter } : {}),
  }
}

const readDecisions = ({ choices, refundMethod, roomAfter }: JsonObject): Partial<Decisions> => ({
  ...(isObject(choices) && { choices: readMoveOutChoices(choices) }),
  ...(isText(refundMethod) && { refundMethod }),
  ...(roomAfter === 'PERBAIKAN' && { roomAfter }),
})
