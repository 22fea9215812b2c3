/*
 * Gives StaffEditor a page of its own, for adding somebody when the route has no id, and goes back
 * after saving.
 */
import { useParams } from 'react-router'
import { Page, useGoBack } from '../../../ui/Page'
import { StaffEditor } from './StaffEditor'

export function Component() {
  const { id } = useParams()
  const goBack = useGoBack()
  return (
    <Page title={id ? 'Ubah staf' : 'Tambah staf'}>
      <StaffEditor id={id} onSaved={goBack} />
    </Page>
  )
}
