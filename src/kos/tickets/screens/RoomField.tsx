/*
 * Lets a form deal in room ids while the Autocomplete works with whole rooms: the id is looked up
 * on the way in and taken from the picked room on the way out.
 */
import { Autocomplete, TextField, type TextFieldProps } from '@mui/material'

interface Room {
  value: string
  /**
   * Typed text is matched against this, so whatever should be found has to stand in it.
   */
  label: string
}

interface RoomFieldProps extends Pick<TextFieldProps, 'name' | 'error' | 'helperText'> {
  rooms: readonly Room[]
  /**
   * null, or an id that is not among the rooms, leaves the field empty.
   */
  roomId: string | null
  /**
   * Gets null when the field is cleared.
   */
  onPick: (roomId: string | null) => void
}

/** One of many rooms, found by typing its number or who lives there. */
export const RoomField = ({ rooms, roomId, onPick, ...field }: RoomFieldProps) => (
  <Autocomplete
    options={rooms}
    value={rooms.find(({ value }) => value === roomId) ?? null}
    onChange={(_, room) => onPick(room?.value ?? null)}
    getOptionKey={({ value }) => value}
    autoHighlight
    openOnFocus
    noOptionsText="Kamar tidak ditemukan"
    clearText="Kosongkan"
    openText="Buka daftar kamar"
    closeText="Tutup daftar kamar"
    renderInput={(params) => (
      <TextField
        {...params}
        {...field}
        label="Kamar"
        placeholder="Ketik nomor atau nama penghuni"
        slotProps={{
          ...params.slotProps,
          htmlInput: { ...params.slotProps.htmlInput, 'data-testid': 'ticket-unit' },
        }}
      />
    )}
  />
)
