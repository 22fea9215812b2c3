/*
 * Shows the buttons for other deductions and for forfeiting the deposit, and opens the dialog that
 * belongs to each. What a dialog returns is merged into the choices and handed up through
 * `onDecide`; the only state kept here is which dialog is open.
 */
import Add from '@mui/icons-material/Add'
import DeleteOutlined from '@mui/icons-material/DeleteOutlined'
import SavingsOutlined from '@mui/icons-material/SavingsOutlined'
import { Box, Button } from '@mui/material'
import { useState } from 'react'
import type { MoveOutChoices } from '../move-out-choices'
import { DepositForfeitDialog } from './DepositForfeitDialog'
import { ManualChargeDialog } from './ManualChargeDialog'
import type { Decisions } from './use-decisions'

interface ChoiceButtonsProps {
  choices: MoveOutChoices
  onDecide: (changes: Partial<Decisions>) => void
}

/** They change only what stands on the page, until it is saved. */
export function ChoiceButtons({ choices, onDecide }: ChoiceButtonsProps) {
  // One value for both dialogs, so they can't be open together; undefined means neither is.
  const [asked, setAsked] = useState<'charge' | 'forfeit'>()
  const { manual, forfeit } = choices
  const close = () => setAsked(undefined)
  // `onDecide` gets the complete choices, not just the change, so the forfeit stays when a
  // deduction is added. Closing afterwards does nothing when no dialog was open, as when the
  // deductions are cleared.
  const choose = (changes: Partial<MoveOutChoices>) => {
    onDecide({ choices: { ...choices, ...changes } })
    close()
  }
  return (
    <Box sx={{ display: 'flex', flexWrap: 'wrap' }}>
      <Button startIcon={<Add />} onClick={() => setAsked('charge')} data-testid="mo-add">
        Potongan lain (alasan)
      </Button>
      <Button
        startIcon={<SavingsOutlined />}
        onClick={() => setAsked('forfeit')}
        data-testid="mo-forfeit"
      >
        {forfeit.mode === 'NONE' ? 'Hanguskan deposit' : 'Ubah hangus'}
      </Button>
      {manual.length > 0 && (
        <Button startIcon={<DeleteOutlined />} onClick={() => choose({ manual: [] })}>
          Hapus potongan lain
        </Button>
      )}
      {asked === 'charge' && (
        <ManualChargeDialog
          onClose={close}
          onAdd={(line) => choose({ manual: [...manual, line] })}
        />
      )}
      {asked === 'forfeit' && (
        <DepositForfeitDialog
          choice={forfeit}
          onClose={close}
          onChoose={(choice) => choose({ forfeit: choice })}
        />
      )}
    </Box>
  )
}
