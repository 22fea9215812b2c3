/*
 * Lists the devices of a search in two groups, marked printers first, and hands a tapped one to
 * the parent. It keeps no state of its own: the tick follows `chosen`, so it moves when the parent
 * passes a new address.
 */
import Bluetooth from '@mui/icons-material/Bluetooth'
import Check from '@mui/icons-material/Check'
import PrintOutlined from '@mui/icons-material/PrintOutlined'
import { Card, List, Typography } from '@mui/material'
import { ListRow } from '../../../ui/ListRow'
import { PaddedSectionTitle } from '../../../ui/rows'
import type { FoundPrinter } from '../printer-setup'

interface FoundPrintersProps {
  found: FoundPrinter[]
  /**
   * Compared with the `mac` of each device; undefined ticks no row.
   */
  chosen: string | undefined
  onChoose: (printer: FoundPrinter) => void
}

export function FoundPrinters({ found, chosen, onChoose }: FoundPrintersProps) {
  if (found.length === 0) {
    return <Typography>Belum ada perangkat Bluetooth yang dipasangkan.</Typography>
  }
  // Devices not marked as printers stay choosable, under a title that voices the doubt. An empty
  // group is dropped, so no title stands above an empty card: three devices without a marked
  // printer give one group of three.
  const groups = [
    { title: 'Printer', icon: PrintOutlined, devices: found.filter((one) => one.isPrinter) },
    {
      title: 'Perangkat lain (bukan printer?)',
      icon: Bluetooth,
      devices: found.filter((one) => !one.isPrinter),
    },
  ].filter(({ devices }) => devices.length > 0)
  return groups.map(({ title, icon, devices }) => (
    <section key={title}>
      <PaddedSectionTitle>{title}</PaddedSectionTitle>
      <Card>
        <List disablePadding>
          {devices.map((device) => (
            <ListRow
              key={device.mac}
              icon={icon}
              title={device.name}
              trailing={
                device.mac === chosen ? <Check color="primary" titleAccess="Dipilih" /> : null
              }
              onClick={() => onChoose(device)}
              testId={`printer-${device.name}`}
            />
          ))}
        </List>
      </Card>
    </section>
  ))
}
