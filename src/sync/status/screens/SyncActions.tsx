/*
 * Lists what can be done while sync is on: run it now and, for those with canManage, look up the
 * store's devices or switch sync off. Each row has an action of its own, so a busy one blocks its
 * own row and leaves the others usable. The device list lives in the state of its row and is
 * fetched on a press, not with the page.
 */
import CloudOffOutlined from '@mui/icons-material/CloudOffOutlined'
import DevicesOutlined from '@mui/icons-material/DevicesOutlined'
import PhoneAndroidOutlined from '@mui/icons-material/PhoneAndroidOutlined'
import Sync from '@mui/icons-material/Sync'
import { Card, CircularProgress, List } from '@mui/material'
import { useState } from 'react'
import { askConfirmation } from '../../../ui/confirm'
import { useAction } from '../../../ui/core'
import { ListRow } from '../../../ui/ListRow'
import type { StoreDevice } from '../../claims/store-devices'
import type { SyncPage } from '../sync-page'

export function SyncActions({ isRunning, canManage }: SyncPage) {
  const sync = useAction((core) => core.sync.run)
  // isRunning comes with the page and covers runs started elsewhere, such as the one after
  // switching on; sync.busy covers a press that the page does not show yet.
  const isBusy = isRunning || sync.busy
  return (
    <Card>
      <List disablePadding>
        <ListRow
          icon={Sync}
          title="Sinkronkan sekarang"
          disabled={isBusy}
          trailing={isBusy && <CircularProgress size={24} aria-label="Sedang sinkron" />}
          onClick={() => sync.run()}
          testId="sync-now"
        />
        {canManage && <StoreDevices />}
        {canManage && <SwitchOff />}
      </List>
    </Card>
  )
}

/** Only the cloud knows them, so it is asked when somebody wants to see. */
function StoreDevices() {
  // Undefined until the first successful load, and then no device rows are drawn.
  const [devices, setDevices] = useState<StoreDevice[]>()
  const load = useAction((core) => core.sync.devices)
  const show = async () => {
    const loaded = await load.run()
    // Without a result the list shown before stays; a later press that succeeds replaces it as a
    // whole.
    if (loaded) setDevices(loaded.value)
  }
  return (
    <>
      <ListRow
        icon={DevicesOutlined}
        title="Perangkat di toko ini"
        disabled={load.busy}
        trailing={load.busy && <CircularProgress size={24} aria-label="Memuat" />}
        onClick={show}
        testId="sync-devices"
      />
      {devices?.map(({ code, name, lastPull }) => (
        <ListRow
          key={code}
          icon={PhoneAndroidOutlined}
          title={`${code} · ${name}`}
          details={`terakhir ${lastPull}`}
          testId={`sync-device-${code}`}
        />
      ))}
    </>
  )
}

/**
 * Nothing is switched off without a yes, as switching on again sends all data anew.
 */
function SwitchOff() {
  const switchOff = useAction((core) => core.sync.switchOff)
  const ask = async () => {
    const isSure = await askConfirmation({
      title: 'Matikan sinkron?',
      text: 'Perubahan berikutnya tidak lagi dicadangkan ke server. Saat dinyalakan lagi, seluruh data dikirim ulang.',
      yes: 'Matikan',
      testId: 'sync-disable-ok',
    })
    // Not awaited: ask is done here, and switchOff.busy keeps the row disabled while the action
    // runs.
    if (isSure) switchOff.run()
  }
  return (
    <ListRow
      icon={CloudOffOutlined}
      title="Matikan sinkron"
      disabled={switchOff.busy}
      trailing={false}
      onClick={ask}
      testId="sync-disable"
    />
  )
}
