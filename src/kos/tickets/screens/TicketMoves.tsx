/*
 * Draws a button for each step the ticket can take and asks for notes before taking it. A press
 * puts the step in state, which opens the dialog; saving there calls changeStatus with the
 * ticket's id, the new status, the notes and the photos. Closing clears the state and so removes
 * the dialog.
 */
import Block from '@mui/icons-material/Block'
import BuildOutlined from '@mui/icons-material/BuildOutlined'
import Check from '@mui/icons-material/Check'
import { Button } from '@mui/material'
import { useState } from 'react'
import { ActionRow } from '../../../ui/ActionRow'
import type { TicketPage } from '../ticket-page'
import { TicketNoteDialog } from './TicketNoteDialog'

type Move = TicketPage['moves'][number]

/** Where the ticket can go from here. */
export function TicketMoves({ ticket: { id, moves } }: { ticket: TicketPage }) {
  // Undefined means that no dialog is open. The whole move is kept, as the dialog needs its title
  // as well as its target.
  const [asked, setAsked] = useState<Move>()
  return (
    <>
      <ActionRow>
        {moves.map((move) => (
          <Button
            key={move.to}
            variant={move.to === 'DITOLAK' ? 'outlined' : 'contained'}
            startIcon={icons[move.to]}
            onClick={() => setAsked(move)}
            data-testid={`ticket-move-${move.to}`}
          >
            {move.title}
          </Button>
        ))}
      </ActionRow>
      {asked && (
        <TicketNoteDialog
          title={asked.title}
          needsReason={asked.to === 'DITOLAK'}
          withPhotos={asked.to === 'SELESAI'}
          draft={`ticket/${id}/${asked.to}`}
          save={(core, notes, photos) => core.tickets.changeStatus(id, asked.to, notes, photos)}
          onClose={() => setAsked(undefined)}
        />
      )}
    </>
  )
}

/**
 * It can stand below the component because it is read while rendering, after the module has run.
 */
const icons: Record<Move['to'], React.ReactNode> = {
  DIKERJAKAN: <BuildOutlined />,
  SELESAI: <Check />,
  BERES: <Check />,
  DITOLAK: <Block />,
}
