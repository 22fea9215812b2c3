/*
 * Offers the urgencies a ticket can be given in a sheet from the bottom. A tap runs changeUrgency,
 * and the rows are disabled while it is busy.
 */
import { Drawer, List } from '@mui/material'
import { useBackToClose } from '../../../ui/back-to-close'
import { useAction } from '../../../ui/core'
import { ListRow } from '../../../ui/ListRow'
import type { TicketPage } from '../ticket-page'

interface UrgencySheetProps {
  id: string
  /**
   * The actions may be missing from a page, but the sheet needs the list from them.
   */
  urgencies: NonNullable<TicketPage['actions']>['urgencies']
  onClose: () => void
}

export function UrgencySheet({ id, urgencies, onClose }: UrgencySheetProps) {
  const change = useAction((core) => core.tickets.changeUrgency)
  // The sheet is open for as long as it is mounted, hence the fixed true; the parent closes it by
  // no longer rendering it.
  useBackToClose(true, onClose)
  const choose = async (urgency: string) => {
    // Closes only when the change went through; otherwise the sheet stays for another try.
    if (await change.run(id, urgency)) onClose()
  }
  return (
    <Drawer
      anchor="bottom"
      open
      onClose={onClose}
      slotProps={{ paper: { 'aria-label': 'Ubah tingkat' } }}
    >
      <List sx={{ pb: 2 }}>
        {urgencies.map(({ value, label }) => (
          <ListRow
            key={value}
            title={label}
            onClick={() => choose(value)}
            disabled={change.busy}
            trailing={null}
            testId={`urgency-${value}`}
          />
        ))}
      </List>
    </Drawer>
  )
}
