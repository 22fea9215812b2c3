import { useEffect } from 'react'
import { useNavigate } from 'react-router'
import { forgetLaunchEvent } from '../../platform/push'
import { useCore, useCoreClient } from '../../ui/core'

/** Opens the page of a notification that was tapped, as soon as somebody is signed in. */
export function TappedMessage() {
  const core = useCoreClient()
  const navigate = useNavigate()
  const { data: message } = useCore((core) => core.app.tappedMessage)
  // biome-ignore lint/correctness/useExhaustiveDependencies: each message is opened once
  useEffect(() => {
    if (!message) return
    forgetLaunchEvent()
    core.app.takeTappedPage().then((path) => path && navigate(path))
  }, [message])
  return null
}
