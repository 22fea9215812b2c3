/*
 * Puts the settings page together from the mode choices, the menu sections supplied by the core
 * and the owner's account card. Only the menu waits for the settingsMenu result; the other two
 * parts stand outside its Loaded.
 */
import { Box } from '@mui/material'
import { OwnerAccountCard } from '../../../sync/owner-account/screens/OwnerAccountCard'
import { useCore } from '../../../ui/core'
import { Loaded } from '../../../ui/Loaded'
import { Page } from '../../../ui/Page'
import { PaddedSectionTitle } from '../../../ui/rows'
import { MenuList } from '../../home/screens/MenuList'
import { KosModeSettings } from './KosModeSettings'

export function Component() {
  const sections = useCore((core) => core.kosHome.settingsMenu)
  // Sections are keyed by title, so two sections with the same title would clash.
  return (
    <Page title="Pengaturan" width={720}>
      <KosModeSettings />
      <Loaded from={sections}>
        {(shown) =>
          shown.map(({ title, entries }) => (
            <Box key={title} sx={{ pb: 2 }}>
              <PaddedSectionTitle>{title}</PaddedSectionTitle>
              <MenuList entries={entries} />
            </Box>
          ))
        }
      </Loaded>
      <OwnerAccountCard />
    </Page>
  )
}
