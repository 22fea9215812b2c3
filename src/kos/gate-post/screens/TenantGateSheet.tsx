/*
 * Shows one tenant's presence and lets the guard correct the last recorded movement. The log is
 * loaded by the occupant's id, and the rows are drawn once it is there. Corrections refer to the
 * event's id, so they concern the movement already recorded. Choosing a vehicle leaves the sheet
 * open for more, while turning the direction or setting an absence closes it when the action has
 * ended.
 */
import CloseIcon from '@mui/icons-material/Close'
import EventOutlined from '@mui/icons-material/EventOutlined'
import FamilyRestroomOutlined from '@mui/icons-material/FamilyRestroomOutlined'
import HistoryOutlined from '@mui/icons-material/HistoryOutlined'
import LuggageOutlined from '@mui/icons-material/LuggageOutlined'
import SwapHoriz from '@mui/icons-material/SwapHoriz'
import { Box, Drawer, List, ListItem, ListItemIcon, ListItemText, Typography } from '@mui/material'
import { gateTexts } from '../../../catalog/gate-texts'
import { useBackToClose } from '../../../ui/back-to-close'
import { ChoiceChip } from '../../../ui/ChoiceChip'
import { useAction, useCore } from '../../../ui/core'
import { DateFieldTile } from '../../../ui/inputs'
import { ListRow } from '../../../ui/ListRow'
import { Loaded } from '../../../ui/Loaded'
import type { TenantGateLog } from '../tenant-gate-log'

/**
 * Rendering the sheet opens it, as there is no prop for open. The parent closes it by no longer
 * rendering it in answer to onClose.
 */
interface TenantGateSheetProps {
  occupantId: string
  onClose: () => void
}

/** Puts right what was recorded last about a tenant. */
export function TenantGateSheet({ occupantId, onClose }: TenantGateSheetProps) {
  // data is undefined until the log has loaded, so the drawer has no label at first, and Loaded
  // holds back the content.
  const log = useCore((core) => core.gatePost.tenant, occupantId)
  useBackToClose(true, onClose)
  return (
    <Drawer
      anchor="bottom"
      open
      onClose={onClose}
      slotProps={{ paper: { 'aria-label': log.data?.title, sx: { maxHeight: '85dvh' } } }}
    >
      <Loaded from={log}>
        {({ title, presenceText, last }) => (
          <Box
            sx={{ pt: 2, pb: 'calc(16px + env(safe-area-inset-bottom))' }}
            data-testid="gate-sheet"
          >
            <Typography variant="h6" component="h2" sx={{ px: 2 }}>
              {title}
            </Typography>
            <Typography color="textSecondary" sx={{ px: 2 }}>
              {presenceText}
            </Typography>
            <List>
              <ListRow
                icon={FamilyRestroomOutlined}
                title={gateTexts.waliTitle}
                to={`/wali/${occupantId}`}
                testId="gate-sheet-wali"
              />
              {last && <LastMovement last={last} onClose={onClose} />}
              <ListRow
                icon={HistoryOutlined}
                title={gateTexts.late}
                to={`/pos-jaga/terlewat?penghuni=${occupantId}`}
                testId="gate-sheet-late"
              />
            </List>
          </Box>
        )}
      </Loaded>
    </Drawer>
  )
}

/**
 * Limits the date picker only. The ready-made choices come with the log and aren't checked against
 * it.
 */
const LONGEST_AWAY_DAYS = 120

/**
 * Not null, because the parent draws this part only if the tenant has a last movement. A tenant
 * without one still gets the links.
 */
interface LastMovementProps {
  last: NonNullable<TenantGateLog['last']>
  onClose: () => void
}

function LastMovement({ last, onClose }: LastMovementProps) {
  // flip holds properties for its row and is spread before trailing, onClick and testId, so those
  // set here win. Without away, everything about the absence is left out.
  const { eventId, vehicles, flip, away } = last
  const setVehicle = useAction((core) => core.gatePost.setVehicle)
  const turn = useAction((core) => core.gatePost.flip)
  const markAway = useAction((core) => core.gatePost.markAway)
  // Takes the last day of the absence, or null to remove the mark. The quick choices, the date
  // picker and the clearing row all come through here, so they record and close alike.
  const mark = async (until: string | null) => {
    await markAway.run(eventId, until)
    onClose()
  }
  // A plain function, called for "no vehicle" and for each vehicle. The id null stands for going
  // without one: if last.vehicleId is null, the first chip is the chosen one. The test id doubles
  // as the React key and so has to differ between the chips.
  const vehicleChip = (vehicleId: string | null, label: string, testId: string) => (
    <ChoiceChip
      key={testId}
      label={label}
      chosen={vehicleId === last.vehicleId}
      onClick={() => setVehicle.run(eventId, vehicleId)}
      testId={testId}
    />
  )
  return (
    <>
      {vehicles.length > 0 && (
        <ListItem sx={chips}>
          <Typography>Bawa:</Typography>
          {vehicleChip(null, gateTexts.noVehicle, 'gate-sheet-novehicle')}
          {vehicles.map(({ vehicleId, label }) =>
            vehicleChip(vehicleId, label, `gate-sheet-vehicle-${vehicleId}`),
          )}
        </ListItem>
      )}
      <ListRow
        icon={SwapHoriz}
        {...flip}
        trailing={null}
        onClick={async () => {
          // Awaited, so the sheet doesn't vanish before the turn has been run.
          await turn.run(eventId)
          onClose()
        }}
        testId="gate-sheet-flip"
      />
      {away && (
        <>
          <ListItem>
            <ListItemIcon>
              <LuggageOutlined />
            </ListItemIcon>
            <ListItemText primary={gateTexts.away} />
          </ListItem>
          <ListItem sx={{ ...chips, pl: 6.5 }}>
            {away.choices.map(({ days, label, until }) => (
              <ChoiceChip
                key={days}
                label={label}
                chosen={until === away.until}
                onClick={() => mark(until)}
                testId={`gate-away-${days}`}
              />
            ))}
          </ListItem>
          <DateFieldTile
            icon={EventOutlined}
            label="Pilih tanggal"
            day={away.until}
            placeholder="Sampai kapan?"
            daysBack={0}
            daysAhead={LONGEST_AWAY_DAYS}
            onChange={mark}
            testId="gate-away-pick"
          />
          {away.until && (
            <ListRow
              icon={CloseIcon}
              title="Hapus tanda pulang kampung"
              trailing={null}
              onClick={() => mark(null)}
              testId="gate-away-clear"
            />
          )}
        </>
      )}
    </>
  )
}

/**
 * Lets chips go on in a further line instead of running off a narrow screen. Used for the vehicles
 * and, indented, for the days of absence.
 */
const chips = { display: 'flex', flexWrap: 'wrap', gap: 1 }
