import { useEffect } from 'react'
import { useNavigate } from 'react-router'
import { useCore } from '../../../ui/core'
import { sharedValue } from '../../../ui/shared-value'

/** From the post on, over all pages that are opened from there, until somebody is at the home. */
export const isGateKept = sharedValue(false)

// Of this visit: whoever signs in next keeps the gate again.
let hasLeft = false

/** Belongs to what stands as long as somebody is signed in. */
export function useVisit() {
  useEffect(
    () => () => {
      hasLeft = false
      isGateKept.set(false)
    },
    [],
  )
}

/** On a phone that stands at a guard post, the post takes the place of the home. */
export function usePostHome() {
  const navigate = useNavigate()
  const { data: guardId, isPending } = useCore((core) => core.kosHome.guardOfPost)
  return {
    isPending,
    isHome: Boolean(guardId) && !hasLeft,
    leave() {
      hasLeft = true
      navigate('/', { replace: true })
    },
  }
}
