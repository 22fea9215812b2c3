import { useState } from 'react'
import { askConfirmation } from '../../../ui/confirm'
import { useAction } from '../../../ui/core'

/** Looks at the copy, asks, puts it in the place of the store's data and starts the app anew. */
export function useRestore() {
  const [state, setState] = useState<'checking' | 'restoring'>()
  const check = useAction((core) => core.backups.restoreQuestion)
  const restore = useAction((core) => core.backups.restore)
  const from = async (source: string | File) => {
    setState('checking')
    const question = await check.run(source)
    const isSure =
      question &&
      (await askConfirmation({
        title: 'Pulihkan backup ini?',
        text: question.value,
        yes: 'Pulihkan',
        testId: 'backup-restore-ok',
      }))
    if (isSure) {
      setState('restoring')
      if (await restore.run(source)) return location.replace('/')
    }
    setState(undefined)
  }
  return { state, from }
}
