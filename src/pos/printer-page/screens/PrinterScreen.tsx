/*
 * Shows the printer settings and saves each change at once. The stored setting comes in through
 * `view` and is passed down as props, and each control sends just its own fields to `change`, so
 * there is no draft and no save button. The search results are the one thing held in `useState`.
 * Where the platform offers no search, the page shows WithoutBluetooth instead. The current
 * printer, the drawer test and the test print appear once `setting.mac` is set.
 */
import BluetoothSearching from '@mui/icons-material/BluetoothSearching'
import PointOfSaleOutlined from '@mui/icons-material/PointOfSaleOutlined'
import PrintOutlined from '@mui/icons-material/PrintOutlined'
import ReceiptLongOutlined from '@mui/icons-material/ReceiptLongOutlined'
import { Box, Button, Card, Stack, Typography } from '@mui/material'
import { useState } from 'react'
import type { PrinterList } from '../../../platform/bluetooth'
import { useAction, useCore } from '../../../ui/core'
import { ListRow } from '../../../ui/ListRow'
import { Loaded } from '../../../ui/Loaded'
import { OptionChips } from '../../../ui/OptionChips'
import { BottomBar, Page } from '../../../ui/Page'
import { SelectField } from '../../../ui/SelectField'
import type { DrawerKick, PrinterSetting } from '../../printer/printer-setting'
import type { FoundPrinter } from '../printer-setup'
import { FoundPrinters } from './FoundPrinters'
import { WithoutBluetooth } from './WithoutBluetooth'

/**
 * The number is what goes to `change` as `widthMm`; the label is for display.
 */
const widths = [58, 80].map((value) => ({ value, label: `${value} mm` }))

/**
 * These are the lower-case values used in memory. The stored form is upper case and is converted
 * on reading and saving, so the options must keep to the values of PrinterSetting.
 */
const qrModes: { value: PrinterSetting['qrMode']; label: string }[] = [
  { value: 'image', label: 'Gambar (cocok untuk semua printer)' },
  { value: 'native', label: 'Perintah QR printer (lebih tajam)' },
]

/**
 * CASH is also what a phone with no stored choice reads, so the middle option is the one shown at
 * first.
 */
const drawerKicks: { value: DrawerKick; label: string }[] = [
  { value: 'OFF', label: 'Mati' },
  { value: 'CASH', label: 'Hanya saat bayar tunai' },
  { value: 'EVERY', label: 'Setiap cetak struk asli' },
]

/**
 * The name `Component` is needed: the lazy route of React Router takes its properties from the
 * module's exports by name, and would find no element under another one.
 */
export function Component() {
  const view = useCore((core) => core.printer.view)
  // `lists` names the searches that can be run here. When it is empty no printer could be picked,
  // so the settings are left out even if an address is stored.
  return (
    <Page title="Printer">
      <Loaded from={view}>
        {({ setting, lists }) =>
          lists.length > 0 ? (
            <PrinterSettings setting={setting} lists={lists} />
          ) : (
            <WithoutBluetooth />
          )
        }
      </Loaded>
    </Page>
  )
}

/**
 * The 58 chip stands for all widths below 80 and the 80 chip for the rest, so one of them is lit
 * even for a stored 72, which shows as 58. Showing it changes nothing; the stored number is
 * replaced when a chip reports a choice.
 */
function PrinterSettings({ setting, lists }: { setting: PrinterSetting; lists: PrinterList[] }) {
  const change = useAction((core) => core.printer.change)
  const find = useAction((core) => core.printer.find)
  // undefined hides the list until a search has brought a result. An empty array is different: the
  // search found nothing, and FoundPrinters says so.
  const [found, setFound] = useState<FoundPrinter[]>()
  // `run` can resolve to undefined, hence the `?.`; the old list then goes away rather than stay
  // as if it were the new result. Both search buttons share this one action, so `find.busy`
  // disables both while either search runs.
  const search = async (list: PrinterList) => setFound((await find.run(list))?.value)
  return (
    <Stack component="section" sx={{ flex: 1 }}>
      <Stack spacing={2.5} sx={{ pb: 3 }}>
        <Typography>
          Printer thermal Bluetooth 58/80 mm. Pasangkan (pair) printer dulu lewat Pengaturan
          Bluetooth HP, lalu pilih di sini.
        </Typography>
        {setting.mac && (
          <Card>
            <ListRow
              icon={PrintOutlined}
              title={setting.name ?? setting.mac}
              details="Dipakai di HP ini"
              inItem
              testId="printer-current"
            />
          </Card>
        )}
        <Box role="group" aria-label="Lebar kertas">
          <Typography gutterBottom>Lebar kertas</Typography>
          <OptionChips
            options={widths}
            value={setting.widthMm < 80 ? 58 : 80}
            onChange={(widthMm) => change.run({ widthMm })}
            testId="printer-width"
          />
        </Box>
        <SelectField
          label="Cara cetak kode QR di nota"
          options={qrModes}
          value={setting.qrMode}
          onChange={({ target }) =>
            change.run({ qrMode: target.value as PrinterSetting['qrMode'] })
          }
          helperText={
            'Pilih "Perintah QR printer" hanya bila tes cetak menampilkan QR dengan benar.'
          }
          testId="printer-qr"
        />
        <SelectField
          label="Laci kasir"
          options={drawerKicks}
          value={setting.drawerKick}
          onChange={({ target }) => change.run({ drawerKick: target.value as DrawerKick })}
          helperText="Kapan laci uang terbuka otomatis. Cetak ulang / salinan tidak pernah membuka laci."
          testId="drawer-kick"
        />
        <Button
          variant={setting.mac ? 'outlined' : 'contained'}
          startIcon={<BluetoothSearching />}
          onClick={() => search('paired')}
          disabled={find.busy}
          data-testid="printer-find"
        >
          {find.busy ? 'Mencari…' : 'Pilih printer yang sudah dipasangkan'}
        </Button>
        {lists.includes('nearby') && (
          <Button
            onClick={() => search('nearby')}
            disabled={find.busy}
            data-testid="printer-find-nearby"
          >
            Cari printer di sekitar
          </Button>
        )}
        {found && (
          <FoundPrinters
            found={found}
            chosen={setting.mac}
            onChoose={({ mac, name }) => change.run({ mac, name })}
          />
        )}
        {setting.mac && <DrawerTest />}
      </Stack>
      {setting.mac && <TestPageButton />}
    </Stack>
  )
}

/**
 * Rendered when an address is set, because `testDrawer` throws NO_PRINTER without one. The test
 * ignores `drawerKick`, so the drawer can be tried even while it is set to OFF.
 */
function DrawerTest() {
  // `testDrawer` resolves to a finished sentence that names the printer, so the second function
  // passes it on unchanged.
  const test = useAction(
    (core) => core.printer.testDrawer,
    (notice) => notice,
  )
  return (
    <div>
      <Button
        fullWidth
        variant="outlined"
        startIcon={<PointOfSaleOutlined />}
        onClick={() => test.run()}
        disabled={test.busy}
        data-testid="printer-test-drawer"
      >
        Tes buka laci
      </Button>
      <Typography variant="body2" color="textSecondary" sx={{ pt: 1 }}>
        Laci harus dicolok ke port laci (RJ11) di printer kasir. Printer portabel biasanya tidak
        punya port laci.
      </Typography>
    </div>
  )
}

function TestPageButton() {
  // `busy` disables the button while the page is printing, so a second tap does not start another
  // one.
  const print = useAction(
    (core) => core.printer.printTestPage,
    (notice) => notice,
  )
  return (
    <BottomBar>
      <Button
        fullWidth
        variant="contained"
        startIcon={<ReceiptLongOutlined />}
        onClick={() => print.run()}
        disabled={print.busy}
        data-testid="printer-test"
      >
        {print.busy ? 'Mencetak…' : 'Tes cetak'}
      </Button>
    </BottomBar>
  )
}
