/*
 * Takes a position in two ways, by a typed link or coordinates and by the phone's own location,
 * and keeps both in one `PointForm` that the caller owns. The text is read anew on each render,
 * and the result decides the help below the field, the error and whether the map button works. A
 * fix from the phone also fills the text, so the field and the fix describe the same place.
 */
import MapOutlined from '@mui/icons-material/MapOutlined'
import { Box, Button, TextField } from '@mui/material'
import { ActionRow } from '../../../ui/ActionRow'
import { isGoodGpsAccuracy } from '../../map-point/gps-fix'
import { GpsFixCard } from '../../map-point/screens/GpsFixCard'
import { openMapPoint } from '../../map-point/screens/open-map-point'
import { UseCurrentLocationButton } from '../../map-point/screens/UseCurrentLocationButton'
import { currentFix, type PointForm, pointText, typedPoint } from '../listing-form'

interface MapPointFieldsProps {
  value: PointForm
  /**
   * Gets text and fix together. Typing passes the old fix along unchanged, while a new fix
   * replaces both.
   */
  onChange: (point: PointForm) => void
  country: string | null
  /** While nothing is typed. */
  emptyHelp: string
  /** The coordinates that were read stand below the field. */
  showsPoint?: boolean
  /** As the form has it. */
  checked: { name: string; error: boolean; helperText: string | false | undefined }
  /**
   * Passed in because the profile screen and the setup question both use these fields and have
   * their own ids.
   */
  testIds: { point: string; check: string; gps: string }
}

/** Where a building stands: the phone's own position, a link from a maps app, or coordinates. */
export function MapPointFields({
  value,
  onChange,
  country,
  emptyHelp,
  showsPoint = false,
  checked,
  testIds,
}: MapPointFieldsProps) {
  // Ask `currentFix`, not `value.fix`: the latter is still there after somebody has typed another
  // place.
  const fix = currentFix(value)
  // Three outcomes: nothing to read, which shows `emptyHelp`; a point with `ok`; or a refusal with
  // its message.
  const point = typedPoint(value.location, country)
  // With a fix and without `showsPoint` this line is left out further down, as the fix card
  // already stands below the field.
  const readHelp = point?.ok && (
    <Box component="span" sx={{ color: 'success.main', fontWeight: 600 }}>
      ✓ Titik terbaca{showsPoint && `: ${shortPointText(point)}`}
    </Box>
  )
  // Text that cannot be read comes before the form's own complaint, since it describes what is in
  // the field right now. A form error without a help text does not turn the field red.
  const problem = point && !point.ok ? point.message : checked.error && checked.helperText
  return (
    <div>
      <TextField
        fullWidth
        label="Tempel tautan Google Maps atau koordinat"
        placeholder="-6.914744, 107.609810"
        autoComplete="off"
        value={value.location}
        onChange={({ target }) => onChange({ ...value, location: target.value })}
        name={checked.name}
        error={Boolean(problem)}
        helperText={problem || (point ? (showsPoint || !fix) && readHelp : emptyHelp)}
        slotProps={{
          // In the field it would be cut.
          inputLabel: { shrink: true },
          htmlInput: { 'data-testid': testIds.point },
        }}
      />
      {fix && <GpsFixCard fix={fix} />}
      <ActionRow>
        <UseCurrentLocationButton
          retry={fix !== undefined && !isGoodGpsAccuracy(fix.accuracy)}
          onFix={(found) => onChange({ location: pointText(found), fix: found })}
          testId={testIds.gps}
        />
        <Button
          startIcon={<MapOutlined />}
          disabled={!point?.ok}
          onClick={() => point?.ok && openMapPoint(point)}
          data-testid={testIds.check}
        >
          Cek di peta
        </Button>
      </ActionRow>
    </div>
  )
}

/**
 * For reading only: -6914744 and 107609810 become "-6.9147, 107.6098". Four decimals are about 11
 * m of latitude, so the map is opened with the full point and not with this text.
 */
const shortPointText = ({ latitudeE6, longitudeE6 }: { latitudeE6: number; longitudeE6: number }) =>
  [latitudeE6, longitudeE6].map((value) => (value / 1_000_000).toFixed(4)).join(', ')
