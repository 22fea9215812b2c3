import { useNavigate } from 'react-router'
import { useGoBack, useIsHere } from '../../../ui/Page'
import { showSnack } from '../../../ui/snackbar'
import type { AccountState } from '../owner-account'
import { accountPaths } from './account-paths'

/** Back to where the owner came from, or on to the e-mail that has to be confirmed. */
export function useAfterSignIn() {
  const navigate = useNavigate()
  const goBack = useGoBack()
  const isHere = useIsHere()
  return (state: AccountState) => {
    if (!state.emailConfirmed) {
      if (isHere()) navigate(accountPaths.confirm, { replace: true })
      return
    }
    showSnack(connectedText('Akun pemilik tersambung.', state))
    goBack()
  }
}

export const connectedText = (text: string, { linksWork }: AccountState) =>
  linksWork ? `${text} Tautan penghuni sudah menyala.` : text
