/*
 * Draws a button that opens a sheet of business types limited to one group. The chosen types
 * belong to the parent: they come in as props and go back through onPick.
 */
import { Button } from '@mui/material'
import { type ReactNode, useState } from 'react'
import { BusinessTypePickerSheet } from '../../categories/screens/BusinessTypePickerSheet'
import { storeCategoryLabel, storeCategoryTypeByCode } from '../../categories/store-categories'
import { inKeptOrder } from '../listing-form'

interface TypePickerButtonProps {
  group: string
  types: readonly string[]
  /**
   * Receives the complete new list, not just the change, after inKeptOrder has combined it with
   * the former types.
   */
  onPick: (types: string[]) => void
  testId: string
  startIcon?: ReactNode
  children: ReactNode
}

/** What the building is, out of the types of its group. */
export function TypePickerButton({
  group,
  types,
  onPick,
  testId,
  startIcon,
  children,
}: TypePickerButtonProps) {
  const [isOpen, setOpen] = useState(false)
  // The sheet is mounted only while open. A code that the catalogue does not know has no group and
  // is therefore filtered out.
  return (
    <>
      <Button
        variant="outlined"
        startIcon={startIcon}
        onClick={() => setOpen(true)}
        data-testid={testId}
      >
        {children}
      </Button>
      {isOpen && (
        <BusinessTypePickerSheet
          title={`Jenis usaha · ${storeCategoryLabel(group)}`}
          businessTypeFilter={(code) => storeCategoryTypeByCode(code)?.group === group}
          chosen={types}
          onPick={(picked) => onPick(inKeptOrder(types, picked))}
          onClose={() => setOpen(false)}
        />
      )}
    </>
  )
}
