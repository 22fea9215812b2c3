/*
 * Shows the settings page: the kos mode settings on top, then one card of links for each section
 * of the settings list. The list goes through Loaded, so the cards are drawn from what it hands
 * over, while the mode settings stand outside it and do not depend on it.
 */
import { Box, Card, List } from '@mui/material'
import { useCore } from '../../../ui/core'
import { ListRow } from '../../../ui/ListRow'
import { Loaded } from '../../../ui/Loaded'
import { Page } from '../../../ui/Page'
import { PaddedSectionTitle } from '../../../ui/rows'
import { KosModeSettings } from './KosModeSettings'

/**
 * The route imports this module lazily, and the router looks for the export by the name Component.
 */
export function Component() {
  const sections = useCore((core) => core.settings.list)
  return (
    <Page title="Pengaturan" width={720}>
      <KosModeSettings />
      <Loaded from={sections}>
        {(shown) =>
          shown.map(({ title, entries }) => (
            <Box key={title} sx={{ pb: 2 }}>
              <PaddedSectionTitle>{title}</PaddedSectionTitle>
              <Card>
                <List disablePadding>
                  {entries.map(({ key, label, details, path }) => (
                    <ListRow key={key} title={label} details={details} to={path} testId={key} />
                  ))}
                </List>
              </Card>
            </Box>
          ))
        }
      </Loaded>
    </Page>
  )
}
