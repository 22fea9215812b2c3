/*
 * Offers the next steps for one prospect and carries out the one that is picked. ProspectSheet
 * starts with the note and a list of actions; its step then swaps the whole sheet for a room
 * picker or a dialog for a note. Booking and making a lease continue on other pages, with the
 * prospect's id in the address. A survey or a cancellation is saved here through StepDialog, which
 * closes everything when done.
 */
import BookmarkAdded from '@mui/icons-material/BookmarkAdded'
import CancelOutlined from '@mui/icons-material/CancelOutlined'
import EditOutlined from '@mui/icons-material/EditOutlined'
import HowToReg from '@mui/icons-material/HowToReg'
import VpnKeyOutlined from '@mui/icons-material/VpnKeyOutlined'
import { List, TextField, Typography } from '@mui/material'
import { useState } from 'react'
import { useNavigate } from 'react-router'
import { atMostLines } from '../../../ui/at-most-lines'
import { BottomSheet } from '../../../ui/BottomSheet'
import { FormDialog } from '../../../ui/FormDialog'
import { useForm } from '../../../ui/form'
import { ListRow } from '../../../ui/ListRow'
import type { ProspectRow } from '../prospect-list'
import { VacantRoomSheet } from './VacantRoomSheet'

/**
 * The two rights work together: without canChange no action is shown at all, and canMakeLease adds
 * the direct lease only to somebody who has canChange too.
 */
interface ProspectSheetProps {
  prospect: ProspectRow
  canChange: boolean
  canMakeLease: boolean
  onClose: () => void
}

/**
 * These are also the status codes that StepDialog sends to setStatus, so that they have to stay
 * the same as the ones stored.
 */
type NotedStep = 'SURVEI' | 'BATAL'

/** What is known of somebody who asked for a room, and what comes next. */
export function ProspectSheet({ prospect, canChange, canMakeLease, onClose }: ProspectSheetProps) {
  const { id, name, note, wantedUnitId } = prospect
  const navigate = useNavigate()
  // Undefined shows the list of actions. Nothing sets it back to that: closing the picker or the
  // dialog calls onClose and so closes the sheet as a whole.
  const [step, setStep] = useState<NotedStep | 'BOOK'>()
  // Room u7 for prospect p3 leads to /kontrak/pesan?kamar=u7&prospek=p3. A prospect with a wanted
  // room goes there at once; the others pass through the BOOK step to pick one first.
  const book = (unitId: string) => navigate(`/kontrak/pesan?kamar=${unitId}&prospek=${id}`)
  if (step === 'BOOK')
    return <VacantRoomSheet title="Pilih kamar" onPick={book} onClose={onClose} />
  // By now BOOK has been dealt with, so that the type of step is narrowed to NotedStep.
  if (step) return <StepDialog id={id} step={step} onClose={onClose} />
  return (
    <BottomSheet title={name} onClose={onClose}>
      <Typography
        variant="body2"
        color="textSecondary"
        sx={{ mx: 2, whiteSpace: 'pre-line', overflowWrap: 'anywhere', ...atMostLines(4) }}
      >
        {note}
      </Typography>
      <List sx={{ pb: 2 }}>
        {canChange && (
          <>
            <ListRow
              icon={HowToReg}
              title="Catat survei"
              onClick={() => setStep('SURVEI')}
              trailing={null}
              testId="prospect-survey"
            />
            <ListRow
              icon={BookmarkAdded}
              title="Tanda jadi"
              onClick={() => (wantedUnitId ? book(wantedUnitId) : setStep('BOOK'))}
              testId="prospect-book"
            />
            {canMakeLease && (
              <ListRow
                icon={VpnKeyOutlined}
                title="Langsung jadi penghuni"
                to={`/kontrak/baru?prospek=${id}`}
                testId="prospect-lease"
              />
            )}
            <ListRow
              icon={EditOutlined}
              title="Ubah data"
              to={`/calon/${id}/ubah`}
              trailing={null}
              testId="prospect-edit"
            />
            <ListRow
              icon={CancelOutlined}
              title="Batal"
              onClick={() => setStep('BATAL')}
              trailing={null}
              testId="prospect-cancel"
            />
          </>
        )}
      </List>
    </BottomSheet>
  )
}

/**
 * A component of its own, because ProspectSheet returns early and hooks may not be called after
 * that. Each opening also starts with an empty note.
 */
function StepDialog({ id, step, onClose }: { id: string; step: NotedStep; onClose: () => void }) {
  const form = useForm(
    { note: '' },
    {
      // The note may be empty; the status changes all the same.
      save: (core, { note }) => core.prospects.setStatus(id, step, note),
      onSaved: onClose,
    },
  )
  return (
    <FormDialog
      form={form}
      title={step === 'SURVEI' ? 'Catat survei' : 'Batal'}
      submit="Simpan"
      cancel="Tutup"
      testId="prospect-note-ok"
      onClose={onClose}
    >
      <TextField
        label="Catatan (boleh kosong)"
        multiline
        autoFocus
        slotProps={{ htmlInput: { 'data-testid': 'prospect-note', maxLength: 300 } }}
        {...form.text('note')}
      />
    </FormDialog>
  )
}
