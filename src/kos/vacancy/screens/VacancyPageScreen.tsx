/*
 * Shows the settings of the public page of vacant rooms for one building, with a preview of the
 * result. The chosen building goes into the page query, and the loaded page feeds the switches,
 * the hidden rooms, the preview and the address. Switches and room boxes share useAtOnce, which
 * shows a tap while its save is under way. Those without permission see the same values but can't
 * change them.
 */
import ExpandLess from '@mui/icons-material/ExpandLess'
import ExpandMore from '@mui/icons-material/ExpandMore'
import { Box, Card, Checkbox, FormControlLabel, List, Stack, Typography } from '@mui/material'
import { useEffect, useState } from 'react'
import { SwitchRow } from '../../../ui/choice-rows'
import { useAction, useCore } from '../../../ui/core'
import { ListRow } from '../../../ui/ListRow'
import { Loaded } from '../../../ui/Loaded'
import { Page } from '../../../ui/Page'
import { PaddedSectionTitle } from '../../../ui/rows'
import { SelectField } from '../../../ui/SelectField'
import type { VacancyPage } from '../vacancy-page'
import type { VacancySwitch } from '../vacancy-settings'
import { PageAddress } from './PageAddress'

/**
 * Each key serves twice: to read page.switches and as the name of the one setting that a tap
 * saves. A new switch needs no more than a line here.
 */
const switches: readonly { key: VacancySwitch; label: string; hint?: string }[] = [
  { key: 'enabled', label: 'Tampilkan halaman kamar kosong' },
  {
    key: 'show_codes',
    label: 'Tampilkan nomor kamar',
    hint: 'Mati = hanya jumlah kosong per jenis kamar',
  },
  { key: 'show_price', label: 'Tampilkan harga', hint: 'Mati = "Tanya harga"' },
  {
    key: 'show_soon',
    label: 'Tampilkan "kosong mulai"',
    hint: 'Kamar yang penghuninya sudah pamit',
  },
  { key: 'show_occupancy', label: 'Tampilkan jumlah kamar terisi' },
  { key: 'full_address', label: 'Alamat lengkap', hint: 'Mati = sampai kelurahan saja' },
]

/**
 * The route loads this module lazily, and React Router takes the screen from the export named
 * Component.
 */
export function Component() {
  // Undefined until somebody chooses. The page then settles on a building itself and names it in
  // locationId.
  const [buildingId, chooseBuilding] = useState<string>()
  const page = useCore((core) => core.vacancy.page, buildingId)
  return (
    <Page title="Halaman kamar kosong">
      <Loaded from={page}>
        {(loaded) => <VacancySettings page={loaded} onBuilding={chooseBuilding} />}
      </Loaded>
    </Page>
  )
}

interface VacancySettingsProps {
  page: VacancyPage
  onBuilding: (id: string) => void
}

/** Each choice is saved at once. */
function VacancySettings({ page, onBuilding }: VacancySettingsProps) {
  // Saves use the locationId of the loaded page and not the choice above, so they go to the
  // building whose values are on screen.
  const { locationId, buildings, canManage } = page
  // Only the tapped key is sent, so the other settings keep what is stored.
  const save = useAction((core) => core.vacancy.saveSettings)
  return (
    <Stack>
      {!page.isSynced && (
        <Card sx={{ mb: 2 }}>
          <List disablePadding>
            <ListRow
              title="Sinkron belum nyala"
              details="Halaman ini baru tampil di internet sesudah sinkron dinyalakan."
              to="/sinkronisasi"
              testId="vacancy-sync"
            />
          </List>
        </Card>
      )}
      {buildings.length > 1 && (
        <SelectField
          label="Gedung"
          options={buildings}
          value={locationId}
          onChange={({ target }) => onBuilding(target.value)}
          testId="vacancy-building"
          sx={{ mt: 1, mb: 1 }}
        />
      )}
      {switches.map(({ key, label, hint }) => (
        <SavedSwitch
          key={key}
          label={label}
          hint={hint}
          stored={page.switches[key]}
          save={canManage && ((on) => save.run(locationId, { [key]: on }))}
          testId={`vacancy-${key}`}
        />
      ))}
      <HiddenRooms page={page} />
      <PaddedSectionTitle>Pratinjau</PaddedSectionTitle>
      <Card sx={{ p: 2 }}>
        <Typography sx={{ whiteSpace: 'pre-line' }} data-testid="vacancy-preview">
          {page.preview || 'Tidak ada kamar yang tampil.'}
        </Typography>
      </Card>
      <PageAddress page={page} />
    </Stack>
  )
}

interface SavedSwitchProps {
  label: string
  hint: string | undefined
  stored: boolean
  /**
   * False means that the user may not change it. Otherwise the promise gives something truthy once
   * it is stored, and something falsy when it was refused.
   */
  save: false | ((on: boolean) => Promise<unknown>)
  testId: string
}

/**
 * A component of its own, because each switch needs its own tapped value and hooks can't be called
 * in a loop of changing length.
 */
function SavedSwitch({ stored, save, ...row }: SavedSwitchProps) {
  const [checked, change] = useAtOnce(stored, save)
  return <SwitchRow {...row} checked={checked} onChange={change} />
}

/** A list of all rooms would push the preview out of sight, so it opens when it is wanted. */
function HiddenRooms({ page: { locationId, rooms, canManage } }: { page: VacancyPage }) {
  const [isOpen, setOpen] = useState(false)
  const hide = useAction((core) => core.vacancy.hideRoom)
  // Counted from the stored rooms, so the summary follows a save and not the tap.
  const hidden = rooms.filter(({ isHidden }) => isHidden).map(({ code }) => code)
  return (
    <>
      <PaddedSectionTitle>Kamar yang disembunyikan</PaddedSectionTitle>
      <Card>
        <ListRow
          inItem
          title={hidden.length > 0 ? `${hidden.length} kamar` : 'Tidak ada'}
          details={hidden.join(', ')}
          onClick={() => setOpen(!isOpen)}
          trailing={isOpen ? <ExpandLess color="action" /> : <ExpandMore color="action" />}
          testId="vacancy-hidden"
        />
        {isOpen && (
          <Box
            sx={{
              display: 'grid',
              gridTemplateColumns: 'repeat(auto-fill, minmax(88px, 1fr))',
              px: 1,
              pb: 1,
            }}
          >
            {rooms.map(({ id, code, isHidden }) => (
              <RoomBox
                key={id}
                code={code}
                stored={isHidden}
                save={canManage && ((next) => hide.run(locationId, id, next))}
              />
            ))}
          </Box>
        )}
      </Card>
    </>
  )
}

/**
 * A checked box means that the room is hidden. Without permission there is no change function,
 * which disables the box.
 */
function RoomBox({
  code,
  stored,
  save,
}: Pick<SavedSwitchProps, 'stored' | 'save'> & { code: string }) {
  const [checked, change] = useAtOnce(stored, save)
  return (
    <FormControlLabel
      label={code}
      disabled={!change}
      control={<Checkbox checked={checked} onChange={(_, next) => change?.(next)} />}
      sx={{ m: 0, minHeight: 48, overflowWrap: 'anywhere' }}
      data-testid={`vacancy-room-${code}`}
    />
  )
}

/** What was tapped shows before it is stored, and goes back when it is refused. */
function useAtOnce(stored: boolean, save: SavedSwitchProps['save']) {
  // Undefined means that no tap is pending. False can't stand for that, as it is a choice of its
  // own.
  const [tapped, setTapped] = useState<boolean>()
  // biome-ignore lint/correctness/useExhaustiveDependencies: from here on what is stored counts
  useEffect(() => setTapped(undefined), [stored])
  // A refusal drops the tap at once. After a success it stays until the new stored value arrives,
  // as dropping it earlier would show the old value for a moment.
  const change = async (next: boolean) => {
    setTapped(next)
    if (save && !(await save(next))) setTapped(undefined)
  }
  // With true stored and false tapped, ?? gives false, where || would give true.
  return [tapped ?? stored, save ? change : undefined] as const
}
