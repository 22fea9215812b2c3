import { Drawer, List, Typography } from '@mui/material'
import { useBackToClose } from '../../../ui/back-to-close'
import { ListRow } from '../../../ui/ListRow'

interface ReasonSheetProps {
  title: string
  reasons: readonly { code: string; label: string }[]
  onPick: (code: string) => void
  onClose: () => void
  /** Begins the test id of each reason. */
  testId: string
}

/** Asks why; the answer does what it was asked for. */
export function ReasonSheet({ title, reasons, onPick, onClose, testId }: ReasonSheetProps) {
  useBackToClose(true, onClose)
  return (
    <Drawer anchor="bottom" open onClose={onClose} slotProps={{ paper: { 'aria-label': title } }}>
      <Typography variant="h6" component="h2" sx={{ px: 2, pt: 2 }}>
        {title}
      </Typography>
      <List sx={{ pb: 2 }}>
        {reasons.map(({ code, label }) => (
          <ListRow
            key={code}
            title={label}
            onClick={() => onPick(code)}
            trailing={null}
            testId={`${testId}-${code}`}
          />
        ))}
      </List>
    </Drawer>
  )
}
