/*
 * Shows the settings menu as a page of its own, with the same list of linked rows as the home's
 * further menu.
 */
import { useCore } from '../../../ui/core'
import { Loaded } from '../../../ui/Loaded'
import { Page } from '../../../ui/Page'
import { MenuList } from './MenuList'

export function Component() {
  // The title doesn't wait for this answer; only the list does.
  const menu = useCore((core) => core.kosHome.settingsMenu)
  return (
    <Page title="Pengaturan" width={720}>
      <Loaded from={menu}>{(entries) => <MenuList entries={entries} />}</Loaded>
    </Page>
  )
}
