import { useNavigate } from 'react-router'
import { useCore } from '../../../ui/core'

// Of this visit: whoever signs in next keeps the gate again.
let leftBy: string | undefined

/** On a phone that stands at a guard post, the post takes the place of the home. */
export function usePostHome() {
  const navigate = useNavigate()
  const { data: guardId, isPending } = useCore((core) => core.kosHome.guardOfPost)
  return {
    isPending,
    isHome: Boolean(guardId) && guardId !== leftBy,
    leave() {
      leftBy = guardId ?? undefined
      navigate('/', { replace: true })
    },
  }
}
