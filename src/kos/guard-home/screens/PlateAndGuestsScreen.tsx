/*
 * Puts the plate search and tonight's guests on one page, for opening by its own route.
 */
import { useCore } from '../../../ui/core'
import { Loaded } from '../../../ui/Loaded'
import { Page } from '../../../ui/Page'
import { GuestsTonight } from './GuestsTonight'
import { PlateSearch } from './PlateSearch'

/**
 * React Router's `lazy` looks for an export of exactly this name.
 */
export function Component() {
  const guests = useCore((core) => core.guardHome.guestsTonight)
  return (
    <Page title="Cari plat & tamu malam ini">
      <Loaded from={guests}>
        {(tonight) => (
          <>
            <PlateSearch place="post" />
            <GuestsTonight guests={tonight} />
          </>
        )}
      </Loaded>
    </Page>
  )
}
