/*
 * Puts the kos mode settings on a page of their own.
 */
import { Page } from '../../../ui/Page'
import { KosModeSettings } from './KosModeSettings'

export const Component = () => (
  <Page title="Mode kos & jenis sewa" width={720}>
    <KosModeSettings />
  </Page>
)
