/*
 * Shows the gate settings of one building and, below them, the guard post settings of the phone in
 * hand. Both parts are fed by a single view from core.gate.settings and write through two separate
 * actions: saveSettings with the building's id, setPost for the phone. There is no form and no
 * save button, so a tap sends just what it changes and the rest stays as stored. What a user may
 * not change is shown without a handler or left out, following the flags in the view.
 */
import InsightsOutlined from '@mui/icons-material/InsightsOutlined'
import QrCode2 from '@mui/icons-material/QrCode2'
import { Box, List, Stack, Typography } from '@mui/material'
import { useState } from 'react'
import { gateTexts } from '../../../catalog/gate-texts'
import { SwitchRow } from '../../../ui/choice-rows'
import { useAction, useCore } from '../../../ui/core'
import { ListRow } from '../../../ui/ListRow'
import { Loaded } from '../../../ui/Loaded'
import { OptionChips } from '../../../ui/OptionChips'
import { Page } from '../../../ui/Page'
import { PaddedSectionTitle } from '../../../ui/rows'
import { BuildingChoice } from '../../settings/screens/BuildingChoice'
import type { gateSettingsView } from '../gate-settings'

/**
 * Derived from the function that builds the view, so a field renamed or dropped there shows up
 * here as a type error.
 */
type View = ReturnType<typeof gateSettingsView>

/** Each choice is saved at once. */
export function Component() {
  // Undefined until a building is picked; the view then chooses one itself, and BuildingChoice
  // shows that choice through view.locationId.
  const [building, setBuilding] = useState<string>()
  const settings = useCore((core) => core.gate.settings, building)
  return (
    <Page title={gateTexts.settingTitle} width={720}>
      <Loaded from={settings}>
        {(view) => (
          <Box data-testid="gate-settings">
            <BuildingChoice
              buildings={view.buildings}
              value={view.locationId}
              onChange={setBuilding}
              testId="gate-settings-b"
            />
            <BuildingSettings {...view} />
            <ThisPhone {...view} />
          </Box>
        )}
      </Loaded>
    </Page>
  )
}

function BuildingSettings({ locationId, settings, canManage, ...view }: View) {
  const save = useAction((core) => core.gate.saveSettings)
  // Gives a SwitchRow its state and handler for one setting. The computed key makes the change
  // hold that field alone: switching guests off sends { guests: false }.
  const switchOf = (name: 'enabled' | 'vehicles' | 'guests') => ({
    checked: settings[name],
    onChange: canManage ? (on: boolean) => void save.run({ [name]: on }, locationId) : undefined,
  })
  // Everything below the first switch depends on settings.enabled. Turning that off hides the
  // other choices but sends no change for them.
  return (
    <Stack>
      <SwitchRow
        label={gateTexts.settingTitle}
        hint={gateTexts.settingHint}
        testId="gate-settings-on"
        {...switchOf('enabled')}
      />
      {settings.enabled && (
        <>
          <Box sx={{ pt: 2 }}>
            <PaddedSectionTitle>Catatan disimpan</PaddedSectionTitle>
          </Box>
          {canManage ? (
            <OptionChips
              options={view.retentionChoices.map((days) => ({
                value: days,
                label: `${days} hari`,
              }))}
              value={settings.retentionDays}
              onChange={(retentionDays) => save.run({ retentionDays }, locationId)}
              testId="gate-settings-keep"
            />
          ) : (
            <Typography>{settings.retentionDays} hari</Typography>
          )}
          <Box sx={{ pt: 2 }}>
            <SwitchRow
              label="Tawarkan kendaraan sesudah ketuk"
              hint={'Muncul "Bawa motor?" di kabar singkat. Tidak wajib diketuk.'}
              testId="gate-settings-vehicles"
              {...switchOf('vehicles')}
            />
          </Box>
          <SwitchRow
            label="Tamu kunjungan"
            hint="Catat tamu yang datang: kamar tujuan dan jumlah orang, nama boleh kosong."
            testId="gate-settings-guests"
            {...switchOf('guests')}
          />
          <PaddedSectionTitle>Kalimat di aturan kos</PaddedSectionTitle>
          <Typography color="textSecondary" data-testid="gate-settings-rule">
            {view.ruleSentence}
          </Typography>
          <List sx={{ mx: -2 }}>
            {view.canPrintStickers && (
              <ListRow
                icon={QrCode2}
                title={gateTexts.stickerPrint}
                details="Tidak wajib. Untuk motor dan mobil penghuni."
                to="/stiker-kendaraan"
                testId="gate-settings-stickers"
              />
            )}
            {view.canSeeReport && (
              <ListRow
                icon={InsightsOutlined}
                title={gateTexts.reportTitle}
                to="/laporan/buku-keluar-masuk"
                testId="gate-settings-report"
              />
            )}
          </List>
        </>
      )}
    </Stack>
  )
}

/**
 * The switch sends the building shown above together with post, so the phone is tied to that
 * building. A new name goes alone, and setGatePost then keeps the stored building and post flag.
 */
function ThisPhone({ locationId, device, postNames, canSetPost }: View) {
  const setPost = useAction((core) => core.gate.setPost)
  // Without the right to set the post the switch is still there, so that its state can be read;
  // the names are left out.
  return (
    <Stack sx={{ pt: 2 }}>
      <PaddedSectionTitle>HP ini</PaddedSectionTitle>
      <SwitchRow
        label="HP ini HP pos jaga"
        hint="Aplikasi langsung membuka Pos jaga. Layar tetap menyala selama Pos jaga terbuka."
        checked={device.post}
        onChange={canSetPost ? (post) => void setPost.run({ post, locationId }) : undefined}
        testId="gate-settings-device"
      />
      {canSetPost && (
        <>
          <PaddedSectionTitle>Nama pos</PaddedSectionTitle>
          <OptionChips
            options={postNames.map((name) => ({ value: name, label: name }))}
            value={device.postName}
            onChange={(postName) => setPost.run({ postName })}
            testId="gate-settings-post"
          />
        </>
      )}
    </Stack>
  )
}
