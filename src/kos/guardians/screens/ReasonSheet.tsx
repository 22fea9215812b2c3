import { List } from '@mui/material'
import { BottomSheet } from '../../../ui/BottomSheet'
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
  return (
    <BottomSheet title={title} onClose={onClose}>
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
    </BottomSheet>
  )
}
