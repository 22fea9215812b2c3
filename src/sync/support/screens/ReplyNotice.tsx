import { useEffect } from 'react'
import { useLocation, useNavigate } from 'react-router'
import { useCore, useCoreClient } from '../../../ui/core'
import { showSnack } from '../../../ui/snackbar'
import { supportPaths } from './support-paths'

/** Says wherever the user is that the team has answered. */
export function ReplyNotice() {
  const core = useCoreClient()
  const navigate = useNavigate()
  const { pathname } = useLocation()
  const { data: number } = useCore((core) => core.app.replyNotice)
  // biome-ignore lint/correctness/useExhaustiveDependencies: told once each time
  useEffect(() => {
    if (!number) return
    core.app.replyNoticeShown()
    if (pathname === supportPaths.report(number)) return // it can be read there already
    showSnack(`Tim Dravio membalas laporan ${number}.`, {
      label: 'Lihat',
      run: () => navigate(supportPaths.report(number)),
    })
  }, [number])
  return null
}
