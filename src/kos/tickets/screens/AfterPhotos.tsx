/*
 * Lists the photos taken after a repair, each as a thumbnail with a switch that shows it to the
 * tenant or hides it. The position of a switch comes from the ticket page and is not kept here; a
 * tap runs the action with the photo's id and the new value.
 */
import { Box } from '@mui/material'
import { SwitchRow } from '../../../ui/choice-rows'
import { useAction } from '../../../ui/core'
import { PaddedSectionTitle } from '../../../ui/rows'
import { PhotoTile } from '../../photos/screens/photo-tiles'
import type { TicketPage } from '../ticket-page'

/** Which photos of the repair the tenant may see. */
export function AfterPhotos({ ticket: { afterPhotos, canChange } }: { ticket: TicketPage }) {
  // One action serves all the switches. When the ticket cannot be changed they get no handler and
  // only display their state.
  const show = useAction((core) => core.tickets.showAfterPhoto)
  // The title goes too, rather than standing over an empty list.
  if (afterPhotos.length === 0) return null
  return (
    <>
      <PaddedSectionTitle>Foto sesudah untuk penghuni</PaddedSectionTitle>
      {afterPhotos.map(({ id, isOnLink }, index) => {
        const label = `Foto sesudah ${index + 1}`
        return (
          <Box
            key={id}
            sx={{ display: 'flex', alignItems: 'center', gap: 2, '& > label': { flex: 1 } }}
          >
            <PhotoTile
              from={(core) => core.tickets.photo}
              id={id}
              label={label}
              size={{ width: 48, height: 48, borderRadius: '8px' }}
            />
            <SwitchRow
              label={label}
              hint="Tampilkan ke penghuni"
              checked={isOnLink}
              onChange={canChange ? (on) => show.run(id, on) : undefined}
              testId={`ticket-after-link-${id}`}
            />
          </Box>
        )
      })}
    </>
  )
}
