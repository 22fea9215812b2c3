/*
 * Lets the user plan many rooms at once, either by floors and counts or as a free list of codes,
 * and saves them together. What is typed lives in one form as raw text. newRooms turns it into the
 * shape that the core takes, and both the preview and the save go through it, so the number on the
 * button comes from the same data that is sent. The preview shows each planned code as a button,
 * and tapping one changes the form's list of skipped codes, which leads to a new count.
 */
import Block from '@mui/icons-material/Block'
import { Box, Button, RadioGroup, Stack, TextField, Typography } from '@mui/material'
import { Fragment } from 'react'
import { Link } from 'react-router'
import { RadioRow, SwitchRow } from '../../../ui/choice-rows'
import { useFreshCore } from '../../../ui/core'
import { useForm } from '../../../ui/form'
import { DigitsField } from '../../../ui/inputs'
import { Loaded } from '../../../ui/Loaded'
import { OptionChips } from '../../../ui/OptionChips'
import { Page, useGoBack } from '../../../ui/Page'
import { PageForm } from '../../../ui/PageForm'
import { PaddedSectionTitle } from '../../../ui/rows'
import type { AddRoomsChoices } from '../../rooms/add-rooms'
import {
  type CodePattern,
  floorPlanProblem,
  generateRoomCodes,
  type PlannedRoom,
} from '../../rooms/room-codes'
import { BuildingChoice } from '../../settings/screens/BuildingChoice'

export function Component() {
  // Fields is drawn once the choices are there, because its form takes its first type and building
  // from them.
  const choices = useFreshCore((core) => core.rooms.addChoices)
  return (
    <Page title="Tambah kamar">
      <Loaded from={choices}>{(loaded) => <Fields choices={loaded} />}</Loaded>
    </Page>
  )
}

/**
 * The form's empty state and, through typeof, the type of what newRooms reads. Counts are kept as
 * text so that a field can be empty while someone types.
 */
const start = {
  pattern: 'PER_LANTAI' as CodePattern | 'BEBAS',
  beginsWithFloor: false,
  roomsOnFloors: ['5'],
  lines: '',
  skipped: [] as string[],
  typeId: '',
  locationId: '',
}

/**
 * Counts of '5' and '3' become floor 1 with 5 rooms and floor 2 with 3; an empty field becomes 0.
 * The switch for floor numbers has an effect under PER_LANTAI alone, where it turns the pattern
 * into PER_LANTAI_NOMOR, so its setting can stay in the form while another pattern is chosen. Each
 * floor gets the same skipped codes. Blank lines of the free list are dropped, the others are
 * passed on as typed.
 */
const newRooms = ({ pattern, skipped, typeId, locationId, ...typed }: typeof start) => ({
  pattern: pattern === 'PER_LANTAI' && typed.beginsWithFloor ? 'PER_LANTAI_NOMOR' : pattern,
  floors: typed.roomsOnFloors.map((rooms, index) => ({
    floor: index + 1,
    rooms: Number(rooms),
    skip: skipped,
  })),
  lines: typed.lines.split('\n').filter((line) => line.trim()),
  typeId,
  locationId,
})

function preview({ pattern, floors, lines }: ReturnType<typeof newRooms>) {
  // A free list has no buttons to preview; its count is the number of lines that are not blank.
  if (pattern === 'BEBAS') return { planned: [], count: lines.length }
  // Must come before the codes are generated: a plan with a problem gives no codes, just the text
  // to show.
  const problem = floorPlanProblem(pattern, floors)
  if (problem) return { problem, planned: [], count: 0 }
  // Generated twice on purpose. The planned list leaves the skips out, so a skipped code keeps its
  // button and can be tapped back in; the count respects them. 5 rooms with one skipped show 5
  // buttons and a count of 4.
  return {
    planned: generateRoomCodes(
      pattern,
      floors.map(({ floor, rooms }) => ({ floor, rooms })),
    ),
    count: generateRoomCodes(pattern, floors).length,
  }
}

function Fields({ choices }: { choices: AddRoomsChoices }) {
  const goBack = useGoBack()
  const form = useForm(
    { ...start, typeId: choices.types[0]?.value ?? '', locationId: choices.locationId },
    {
      draft: 'rooms',
      // Converted at the moment of saving, so the draft holds the raw text and not the core's
      // shape.
      save: (core, typed) => core.rooms.add(newRooms(typed)),
      doneText: (ids) => `${ids.length} kamar ditambahkan`,
      onSaved: goBack,
    },
  )
  const { values, set } = form
  const { roomsOnFloors, skipped, typeId } = values
  // Worked out anew on each render, so there is no second state to keep in step with the form.
  const { problem, planned, count } = preview(newRooms(values))
  // Here floor counts from 0, unlike the label beside the field. with() returns a new array and
  // leaves the form's old one as it was.
  const setFloor = (floor: number, rooms: string) =>
    set({ roomsOnFloors: roomsOnFloors.with(floor, rooms) })

  // A missing type is named first, then a count of zero. When the plan has a problem, the hint
  // about the count is held back, since the count is then 0 for another reason: the button is
  // disabled and the problem's own text appears. The button that removes a floor is hidden at the
  // last one, so a new floor has a count to copy.
  return (
    <PageForm
      form={form}
      submit={`Simpan ${count} kamar`}
      missing={
        !typeId ? 'Buat jenis kamar dulu' : !problem && count === 0 && 'Isi jumlah kamar dulu'
      }
      disabled={problem !== undefined}
      testId="rooms-save"
    >
      <BuildingChoice
        buildings={choices.buildings}
        value={values.locationId}
        onChange={(locationId) => set({ locationId })}
        testId="rooms-b"
      />
      <PaddedSectionTitle>Pola kode kamar</PaddedSectionTitle>
      <RadioGroup
        aria-label="Pola kode kamar"
        value={values.pattern}
        onChange={(_, chosen) => set({ pattern: chosen as CodePattern })}
      >
        {choices.patterns.map(({ code, label, example }) => (
          <Fragment key={code}>
            <RadioRow value={code} label={label} hint={example} testId={`rooms-pattern-${code}`} />
            {code === 'PER_LANTAI' && code === values.pattern && (
              <Box sx={{ display: 'grid', pl: 4 }}>
                <SwitchRow
                  label="Angka depan = nomor lantai"
                  hint="Lantai 1: 101, 102 · Lantai 2: 201, 202"
                  checked={values.beginsWithFloor}
                  onChange={(beginsWithFloor) => set({ beginsWithFloor })}
                  testId="rooms-floor-number"
                />
              </Box>
            )}
          </Fragment>
        ))}
      </RadioGroup>
      {values.pattern === 'BEBAS' ? (
        <TextField
          label="Kode kamar, satu per baris"
          multiline
          minRows={5}
          sx={{ mt: 2 }}
          slotProps={{ htmlInput: { 'data-testid': 'rooms-free' } }}
          {...form.text('lines', { help: 'Tambahkan "|2" untuk lantai 2, contoh: T2-1508|2' })}
        />
      ) : (
        <>
          <PaddedSectionTitle>Jumlah kamar per lantai</PaddedSectionTitle>
          <Stack spacing={1.5} sx={{ alignItems: 'flex-start' }}>
            {roomsOnFloors.map((rooms, floor) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: a floor is its place in the list
              <Box key={floor} sx={{ display: 'flex', gap: 1, width: '100%' }}>
                <DigitsField
                  label={`Lantai ${floor + 1}`}
                  value={rooms}
                  onChange={({ target }) => setFloor(floor, target.value)}
                  testId={`rooms-floor-${floor}`}
                />
                {roomsOnFloors.length > 1 && (
                  <Button
                    onClick={() => set({ roomsOnFloors: roomsOnFloors.toSpliced(floor, 1) })}
                    sx={{ flexShrink: 0 }}
                  >
                    Hapus lantai
                  </Button>
                )}
              </Box>
            ))}
            <Button
              onClick={() =>
                set({ roomsOnFloors: [...roomsOnFloors, roomsOnFloors.at(-1) as string] })
              }
              data-testid="rooms-add-floor"
            >
              Tambah lantai
            </Button>
          </Stack>
        </>
      )}

      <PaddedSectionTitle>Jenis kamar</PaddedSectionTitle>
      {choices.types.length > 0 ? (
        <OptionChips
          options={choices.types}
          value={typeId}
          onChange={(chosen) => set({ typeId: chosen })}
          testId="rooms-type"
        />
      ) : (
        <Typography component={Link} to="/jenis-kamar" color="primary" sx={{ py: 1.5 }}>
          Buat jenis kamar dulu di Pengaturan → Jenis kamar.
        </Typography>
      )}

      {problem && (
        <Typography color="error" role="alert" sx={{ pt: 3 }}>
          {problem}
        </Typography>
      )}
      {planned.length > 0 && (
        <>
          <PaddedSectionTitle>Pratinjau ({count} kamar)</PaddedSectionTitle>
          <Preview
            planned={planned}
            used={choices.usedCodes.get(values.locationId) ?? new Set()}
            skipped={skipped}
            onSkip={(codesToSkip) => set({ skipped: codesToSkip })}
          />
        </>
      )}
    </PageForm>
  )
}

interface PreviewProps {
  /**
   * Includes the skipped codes, which are drawn struck through.
   */
  planned: PlannedRoom[]
  /** In upper case. */
  used: ReadonlySet<string>
  /**
   * Holds codes, not places: a code that occurs on two floors is skipped on both.
   */
  skipped: string[]
  /**
   * Gets the whole new list, not just the code that was tapped.
   */
  onSkip: (skipped: string[]) => void
}

function Preview({ planned, used, skipped, onSkip }: PreviewProps) {
  // The set is in upper case, so a planned a1 has to be raised to A1 to be found.
  const isUsed = (code: string) => used.has(code.toUpperCase())
  return (
    <>
      <Typography variant="body2" color="textSecondary" sx={{ pb: 1.5 }}>
        Ketuk kode untuk melewatinya (contoh tanpa nomor 4 atau 13).
      </Typography>
      <Box sx={codeButtons}>
        {planned.map(({ code, floor }) => {
          // A pressed button stands for a room that will be added, so aria-pressed is the opposite
          // of this.
          const isSkipped = skipped.includes(code)
          return (
            <button
              // Two floors may give the same code, such as 1001.
              key={`${floor} ${code}`}
              type="button"
              aria-pressed={!isSkipped}
              onClick={() =>
                onSkip(isSkipped ? skipped.filter((other) => other !== code) : [...skipped, code])
              }
              data-testid={`rooms-code-${code}`}
            >
              {isUsed(code) && <Block fontSize="small" />}
              {code}
            </button>
          )
        })}
      </Box>
      {planned.some(({ code }) => isUsed(code)) && (
        <Typography color="error" sx={{ pt: 1.5 }}>
          Kode bertanda sudah ada di gedung ini. Lewati dulu sebelum menyimpan.
        </Typography>
      )}
    </>
  )
}

// Plain buttons: a thousand chips would make every typed digit wait.
const codeButtons = {
  display: 'flex',
  flexWrap: 'wrap',
  gap: 1,
  '& button': {
    display: 'flex',
    alignItems: 'center',
    gap: 0.5,
    minWidth: 64,
    height: 48,
    px: 1.5,
    justifyContent: 'center',
    border: '1px solid',
    borderColor: 'divider',
    borderRadius: 3,
    font: 'inherit',
    fontSize: '0.875rem',
    color: 'text.secondary',
    bgcolor: 'transparent',
    textDecoration: 'line-through',
  },
  '& button[aria-pressed=true]': {
    borderColor: 'transparent',
    color: 'secondaryContainer.contrastText',
    bgcolor: 'secondaryContainer.main',
    textDecoration: 'none',
  },
}
