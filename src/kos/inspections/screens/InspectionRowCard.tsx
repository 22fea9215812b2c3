/*
 * Renders one row of a check as a card: what is known about it on top, the buttons to change it
 * below. The row arrives ready-made, and its flags and optional parts (meter, thing, keys) decide
 * what is shown, so the card holds no rules about who may do what. Its only state of its own is
 * which dialog is open. Conditions and photos are stored straight from a tap, while values, notes,
 * key counts and deductions go through a dialog that gets the same row.
 */
import DialpadOutlined from '@mui/icons-material/DialpadOutlined'
import KeyOutlined from '@mui/icons-material/KeyOutlined'
import NotesOutlined from '@mui/icons-material/NotesOutlined'
import PhotoCameraOutlined from '@mui/icons-material/PhotoCameraOutlined'
import SavingsOutlined from '@mui/icons-material/SavingsOutlined'
import { Box, Button, Card, Stack, Typography } from '@mui/material'
import { useState } from 'react'
import { pickPhoto } from '../../../platform/pickers'
import { ChoiceChip } from '../../../ui/ChoiceChip'
import { useAction } from '../../../ui/core'
import { rupiahText } from '../../../values/money'
import { PhotoTile } from '../../photos/screens/photo-tiles'
import type { InspectionRow } from '../inspection-page'
import { BeforeNowPhotoPair } from './BeforeNowPhotoPair'
import { MeterDialog } from './MeterDialog'
import { DeductionDialog, KeyCountDialog, NoteDialog } from './row-dialogs'

/**
 * One value for all dialogs, so that no two can be open at once; undefined means that none is.
 */
type Question = 'meter' | 'note' | 'keys' | 'deduction'

/** One thing or meter of the room, with all that can be said about it. */
export function InspectionRowCard({ row }: { row: InspectionRow }) {
  // A dialog is mounted only while it is asked for, so closing it discards its component state.
  // The meter and deduction dialogs also need their part of the row: if a refresh takes that part
  // away, the dialog disappears although the question is still set.
  const [asked, setAsked] = useState<Question>()
  const { code, title, note, meter, thing, keys } = row
  const close = () => setAsked(undefined)
  // Picking and storing are one action, so the button stays disabled through both and a second tap
  // can't start another picture meanwhile.
  const photo = useAction((core) => async () => {
    const picture = await pickPhoto('camera', { maxWidth: 1280, maxHeight: 1280, quality: 80 })
    // Without a picture there is nothing to store, and the row stays as it was.
    if (picture) await core.inspections.addPhoto(row.id, picture)
  })
  // The id of the card is the id of its row: the screen looks it up in the document to scroll to a
  // meter that has no value yet. Own photos are listed here only when there is no earlier state to
  // compare with, since the comparison shows a picture itself. The key button depends on null and
  // not on falsiness, so a count of 0 can still be changed.
  return (
    <Card
      component="article"
      id={row.id}
      sx={{ px: 1.5, pt: 1.5, pb: 0.5 }}
      data-testid={`insp-row-${code}`}
    >
      <Stack spacing={1}>
        <Typography variant="subtitle1" component="h2" sx={{ fontWeight: 600 }}>
          {title}
        </Typography>
        {meter && <MeterValue meter={meter} />}
        {thing && <Condition row={row} thing={thing} />}
        {!thing?.before && <Photos row={row} />}
        {note && (
          <Typography variant="body2" sx={{ overflowWrap: 'anywhere' }}>
            Catatan: {note}
          </Typography>
        )}
      </Stack>
      <Box sx={{ display: 'flex', flexWrap: 'wrap', columnGap: 0.5, mx: -1, minHeight: 8 }}>
        {meter?.canRead && (
          <Button
            startIcon={<DialpadOutlined />}
            onClick={() => setAsked('meter')}
            data-testid={`insp-meter-${code}`}
          >
            Isi angka
          </Button>
        )}
        {row.canAddPhoto && (
          <Button
            startIcon={<PhotoCameraOutlined />}
            disabled={photo.busy}
            onClick={() => photo.run()}
            data-testid={`insp-photo-${code}`}
          >
            {row.photoLabel}
          </Button>
        )}
        {row.canChange && (
          <Button
            startIcon={<NotesOutlined />}
            onClick={() => setAsked('note')}
            data-testid={`insp-note-${code}`}
          >
            Catatan
          </Button>
        )}
        {row.canChange && keys !== null && (
          <Button
            startIcon={<KeyOutlined />}
            onClick={() => setAsked('keys')}
            data-testid="insp-keys"
          >
            Jumlah kunci
          </Button>
        )}
        {thing?.deduction && (
          <Deduction
            code={code}
            deduction={thing.deduction}
            onPropose={() => setAsked('deduction')}
          />
        )}
      </Box>
      {asked === 'meter' && meter && <MeterDialog row={row} meter={meter} onClose={close} />}
      {asked === 'note' && <NoteDialog row={row} onClose={close} />}
      {asked === 'keys' && <KeyCountDialog row={row} count={keys ?? 1} onClose={close} />}
      {asked === 'deduction' && thing?.deduction && (
        <DeductionDialog row={row} amountIdr={thing.deduction.amountIdr} onClose={close} />
      )}
    </Card>
  )
}

/**
 * Only null means that nothing has been read. Tabular digits have equal widths, so the figures
 * don't shift sideways when a value changes.
 */
const MeterValue = ({ meter }: { meter: NonNullable<InspectionRow['meter']> }) => (
  <div>
    <Typography
      variant={meter.value === null ? 'body1' : 'h6'}
      component="p"
      color={meter.value === null ? 'textSecondary' : undefined}
      sx={{ fontVariantNumeric: 'tabular-nums' }}
    >
      {meter.value ?? 'Angka belum diisi'}
    </Typography>
    {meter.atMoveIn && (
      <Typography variant="body2" color="textSecondary">
        {meter.atMoveIn}
      </Typography>
    )}
    {meter.isPhotoMissing && (
      <Typography variant="body2" color="error">
        Foto meteran wajib
      </Typography>
    )}
  </div>
)

interface ConditionProps {
  row: InspectionRow
  thing: NonNullable<InspectionRow['thing']>
}

/**
 * The comparison appears only when the row has an earlier state; the choice of condition is there
 * either way. The chips stay visible in a check that can't be changed, where a tap does nothing
 * because canChange is tested in the handler.
 */
function Condition({ row, thing: { condition, conditions, before } }: ConditionProps) {
  const change = useAction((core) => core.inspections.changeItem)
  // The pair has one frame for today, so only the first photo is shown in it; with none, photoId
  // is undefined and the frame gets null.
  const [photoId] = row.photoIds
  return (
    <>
      {before && (
        <BeforeNowPhotoPair
          before={before.photoId && <FramedPhoto id={before.photoId} label="Foto saat masuk" />}
          now={photoId ? <FramedPhoto id={photoId} label="Foto sekarang" /> : null}
          conditionBefore={before.condition}
          conditionNow={before.conditionNow}
        />
      )}
      {/* In every card a choice stands at the same place, for a thumb that knows its way. */}
      <Box
        role="group"
        aria-label={`Kondisi ${row.label}`}
        sx={{
          display: 'flex',
          flexWrap: 'wrap', // with large letters
          gap: 0.5,
          '& > *': { flex: '1 1 0', minWidth: 'min-content' },
          '.MuiChip-icon': { display: 'none' },
          '.MuiChip-label': { px: 0.5, py: 0.5, textAlign: 'center', lineHeight: 1.25 },
        }}
      >
        {conditions.map(({ value, label }) => (
          <ChoiceChip
            key={value}
            label={label}
            chosen={value === condition}
            onClick={() => row.canChange && change.run(row.id, { condition: value })}
            testId={`cond-${row.code}-${value}`}
          />
        ))}
      </Box>
    </>
  )
}

/**
 * Fills the frame of the comparison, which does the rounding and clipping; a radius of its own
 * would cut the corners twice.
 */
const FramedPhoto = ({ id, label }: { id: string; label: string }) => (
  <PhotoTile
    from={(core) => core.inspections.photo}
    id={id}
    label={label}
    size={{ width: '100%', height: '100%', borderRadius: 0 }}
  />
)

/**
 * Numbers count from 1 for the label, so the second photo of a row is read out as "foto 2". With
 * no photos this gives false, which React renders as nothing, so no empty box is left.
 */
const Photos = ({ row: { photoIds, label } }: { row: InspectionRow }) =>
  photoIds.length > 0 && (
    <Box sx={{ display: 'flex', flexWrap: 'wrap', gap: 1 }}>
      {photoIds.map((id, index) => (
        <PhotoTile
          key={id}
          from={(core) => core.inspections.photo}
          id={id}
          label={`${label}, foto ${index + 1}`}
          size={{ width: 56, height: 56, borderRadius: '6px' }}
        />
      ))}
    </Box>
  )

/**
 * Taken from the thing of a row, where it may be absent; the card then leaves out this part
 * altogether.
 */
interface DeductionProps {
  code: string
  deduction: NonNullable<NonNullable<InspectionRow['thing']>['deduction']>
  onPropose: () => void
}

/**
 * Damage that was there at move-in rules out a proposal, so a text takes the place of the button.
 * Otherwise the label tells the state: an amount of 0 reads "Usul potongan", while 50000 is shown
 * as the amount itself. A problem can stand below a disabled button as well as an enabled one,
 * since the two are independent; flexBasis of 100% gives it a line of its own among the buttons.
 */
const Deduction = ({ code, deduction, onPropose }: DeductionProps) =>
  deduction.wasDamaged ? (
    <Typography
      variant="body2"
      color="textSecondary"
      data-testid={`insp-nodeduct-${code}`}
      sx={{ flexBasis: '100%', px: 1, pb: 1 }}
    >
      Sudah rusak saat masuk
    </Typography>
  ) : (
    <>
      <Button
        startIcon={<SavingsOutlined />}
        disabled={!deduction.canPropose}
        onClick={onPropose}
        data-testid={`insp-deduct-${code}`}
      >
        {deduction.amountIdr < 1 ? 'Usul potongan' : `Potongan ${rupiahText(deduction.amountIdr)}`}
      </Button>
      {deduction.problem && (
        <Typography variant="body2" color="error" sx={{ flexBasis: '100%', px: 1, pb: 1 }}>
          {deduction.problem}
        </Typography>
      )}
    </>
  )
