import { useNavigate } from 'react-router'
import { useCore } from '../../../ui/core'
import { useGoBack, useIsHere } from '../../../ui/Page'
import { showSnack } from '../../../ui/snackbar'
import type { AccountState } from '../owner-account'
import { accountPaths } from './account-paths'

/** Back to where the owner came from, or on to the e-mail that has to be confirmed. */
export function useAfterSignIn() {
  const navigate = useNavigate()
  const goBack = useGoBack()
  const isHere = useIsHere()
  const connectedText = useConnectedText()
  return (state: AccountState) => {
    if (!state.emailConfirmed) {
      if (isHere()) navigate(accountPaths.confirm, { replace: true })
      return
    }
    showSnack(connectedText('Akun pemilik tersambung.', state))
    goBack()
  }
}

/** A phone that is still to join its store has no tenants yet. */
export function useConnectedText() {
  const { data: hasStore } = useCore((core) => core.app.hasOwnStore)
  return (text: string, { isConnected }: AccountState) =>
    isConnected && hasStore ? `${text} Tautan penghuni sudah menyala.` : text
}
