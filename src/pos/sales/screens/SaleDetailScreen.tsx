/*
 * Shows the sale named in the route on a page of its own, titled with its number once that is
 * known.
 */
import { useParams } from 'react-router'
import { useCore } from '../../../ui/core'
import { Page } from '../../../ui/Page'
import { SaleDetailPanel } from './SaleDetailPanel'

export function Component() {
  const { id = '' } = useParams()
  const detail = useCore((core) => core.sales.detail, id)
  return (
    <Page title={detail.data?.sale?.number ?? 'Transaksi'}>
      <SaleDetailPanel id={id} />
    </Page>
  )
}
