/*
 * Shows the home's further menu once its entries are loaded.
 */
import { useCore } from '../../../ui/core'
import { Loaded } from '../../../ui/Loaded'
import { MenuList } from './MenuList'

export function Component() {
  // Loaded calls its child with the entries, so MenuList needs no case for missing data.
  const menu = useCore((core) => core.kosHome.moreMenu)
  return <Loaded from={menu}>{(entries) => <MenuList entries={entries} />}</Loaded>
}
