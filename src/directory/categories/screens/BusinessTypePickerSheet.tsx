/*
 * Lets a person search the business types and tick some of them in a bottom sheet. The ticks live
 * in local state that starts from `chosen`; the parent learns of them only when the button at the
 * bottom hands over the codes and then closes the sheet. storeTypeChoices supplies the rows from
 * the typed text and the caller's filter, and a tapped row reports back through toggle.
 */
import { Box, Button, Checkbox, List, ListItemButton, ListItemText } from '@mui/material'
import { useState } from 'react'
import { BottomSheet } from '../../../ui/BottomSheet'
import { EmptyMessage } from '../../../ui/Loaded'
import { SearchField } from '../../../ui/search'
import { storeTypeChoices } from '../search-store-types'
import { storeCategoryLabel, storeCategoryTypeByCode } from '../store-categories'

interface BusinessTypePickerSheetProps {
  title: string
  businessTypeFilter: (code: string) => boolean
  chosen: readonly string[]
  /** Without it there may be any number. */
  most?: number
  /** The codes in the order in which they were chosen. */
  onPick: (codes: string[]) => void
  onClose: () => void
}

export function BusinessTypePickerSheet({
  title,
  businessTypeFilter,
  chosen: chosenBefore,
  most = Number.POSITIVE_INFINITY,
  onPick,
  onClose,
}: BusinessTypePickerSheetProps) {
  const [typed, setTyped] = useState('')
  // A copy taken on mounting: a later change of the prop isn't seen, and closing without the
  // button drops the ticks.
  const [chosen, setChosen] = useState([...chosenBefore])
  // The search narrows the rows, not the ticks: a chosen code that is hidden now stays chosen and
  // counts toward `most`.
  const choices = storeTypeChoices(typed, businessTypeFilter)
  // A new code goes to the end, which keeps the order that onPick promises. The limit isn't
  // checked here: unticked rows are disabled once `most` is reached, while ticked ones can still
  // be removed.
  const toggle = (code: string) =>
    setChosen(chosen.includes(code) ? chosen.filter((other) => other !== code) : [...chosen, code])
  const finish = () => {
    onPick(chosen)
    onClose()
  }
  return (
    <BottomSheet title={title} onClose={onClose} tall>
      <Box sx={{ p: 2, pb: 1 }}>
        <SearchField
          label="Cari, mis. londri, cuci motor, boba"
          value={typed}
          onChange={setTyped}
          testId="pp-type-search"
        />
      </Box>
      <Box sx={{ flex: 1, overflowY: 'auto' }}>
        {choices.length === 0 && <EmptyMessage>Tidak ada jenis usaha yang cocok</EmptyMessage>}
        <List disablePadding>
          {choices.map((code) => (
            <TypeRow
              key={code}
              code={code}
              checked={chosen.includes(code)}
              disabled={!chosen.includes(code) && chosen.length >= most}
              onToggle={() => toggle(code)}
            />
          ))}
        </List>
      </Box>
      <Box sx={{ p: 2 }}>
        <Button variant="contained" fullWidth onClick={finish} data-testid="pp-pick-done">
          Pilih ({chosen.length})
        </Button>
      </Box>
    </BottomSheet>
  )
}

interface TypeRowProps {
  code: string
  checked: boolean
  disabled: boolean
  onToggle: () => void
}

/**
 * The row itself is the checkbox for keyboard and screen reader; the inner Checkbox only draws the
 * state, hence no tab stop and aria-hidden.
 */
const TypeRow = ({ code, checked, disabled, onToggle }: TypeRowProps) => (
  <li>
    <ListItemButton
      role="checkbox"
      aria-checked={checked}
      disabled={disabled}
      onClick={onToggle}
      data-testid={`pp-pick-${code}`}
    >
      <ListItemText
        primary={storeCategoryLabel(code)}
        secondary={storeCategoryLabel(storeCategoryTypeByCode(code)?.group ?? '')}
      />
      <Checkbox edge="end" checked={checked} tabIndex={-1} disableRipple aria-hidden />
    </ListItemButton>
  </li>
)
