import { Card, Checkbox, FormControlLabel, List, Stack, Typography } from '@mui/material'
import { useState } from 'react'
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

export function Component() {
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
  const { locationId, buildings, canManage } = page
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
        <SwitchRow
          key={key}
          label={label}
          hint={hint}
          checked={page.switches[key]}
          onChange={canManage ? (on) => save.run(locationId, { [key]: on }) : undefined}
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
      <PageAddress canManage={canManage} kosName={page.kosName} />
    </Stack>
  )
}

function HiddenRooms({ page: { locationId, rooms, canManage } }: { page: VacancyPage }) {
  const hide = useAction((core) => core.vacancy.hideRoom)
  return (
    <>
      <PaddedSectionTitle>Kamar yang disembunyikan</PaddedSectionTitle>
      <Stack
        data-testid="vacancy-rooms"
        sx={{ display: 'grid', gridTemplateColumns: 'repeat(auto-fill, minmax(96px, 1fr))' }}
      >
        {rooms.map(({ id, code, isHidden }) => (
          <FormControlLabel
            key={id}
            label={code}
            disabled={!canManage}
            control={
              <Checkbox
                checked={isHidden}
                onChange={(_, hidden) => hide.run(locationId, id, hidden)}
              />
            }
            sx={{ m: 0, minHeight: 48, overflowWrap: 'anywhere' }}
          />
        ))}
      </Stack>
    </>
  )
}
