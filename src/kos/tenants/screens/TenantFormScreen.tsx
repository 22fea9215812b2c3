/*
 * Serves both adding and editing a tenant: without an id in the address the form starts for
 * somebody new. The start data is loaded first, and the form is mounted only once it is there.
 * After saving, the user goes back to where they came from.
 */
import Check from '@mui/icons-material/Check'
import { useParams } from 'react-router'
import { useFreshCore } from '../../../ui/core'
import { Loaded } from '../../../ui/Loaded'
import { Page, useGoBack } from '../../../ui/Page'
import { PageForm } from '../../../ui/PageForm'
import type { TenantForm } from '../save-tenant'
import { TenantFields, useTenantForm } from './TenantFields'

export function Component() {
  const { id } = useParams()
  const tenant = useFreshCore((core) => core.tenants.form, id)
  // Compared with false on purpose: while loading, canSave is undefined and the title follows the
  // id alone.
  const title = tenant.data?.canSave === false ? 'Penghuni' : id ? 'Ubah penghuni' : 'Penghuni baru'
  return (
    <Page title={title} width={720}>
      <Loaded from={tenant}>{(start) => <Form id={id} start={start} />}</Loaded>
    </Page>
  )
}

/**
 * A component of its own, so that the form hook first runs when the start values exist.
 */
function Form({ id, start }: { id: string | undefined; start: TenantForm }) {
  const goBack = useGoBack()
  const form = useTenantForm({ id, start, onSaved: goBack })
  return (
    <PageForm
      form={form}
      submit="Simpan penghuni"
      icon={Check}
      locked={!start.canSave && 'Peran Anda hanya bisa melihat data penghuni.'}
      testId="tenant-save"
    >
      <TenantFields form={form} start={start} />
    </PageForm>
  )
}
