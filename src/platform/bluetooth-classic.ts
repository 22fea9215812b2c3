import type { BluetoothPrinter, Printer, PrinterKind } from './bluetooth'

const SERIAL_PORT_PROFILE = '00001101-0000-1000-8000-00805f9b34fb'

// The browser tells neither name nor address, so there can be only one of them.
const PRINTER: BluetoothPrinter = { mac: 'rfcomm', name: 'Printer Bluetooth' }

/** Most receipt printers: paired in the phone's settings and reached as a serial port. */
export function classicPrinters(serial: Serial): PrinterKind {
  const ports = async () =>
    (await serial.getPorts()).filter((port) => port.getInfo().bluetoothServiceClassId !== undefined)

  return {
    known: async () => ((await ports()).length > 0 ? [PRINTER] : []),
    async choose() {
      const chosen = await serial.requestPort({
        filters: [{ bluetoothServiceClassId: SERIAL_PORT_PROFILE }],
      })
      for (const port of await ports()) if (port !== chosen) await port.forget()
      return PRINTER
    },
    async find(mac) {
      const [port] = mac === PRINTER.mac ? await ports() : []
      return port && printerOn(port)
    },
  }
}

function printerOn(port: SerialPort): Printer {
  let opening: Promise<void> | undefined
  return {
    // A radio line has no speed, but the browser wants one.
    open: () => (opening = port.open({ baudRate: 9600 })),
    isOpen: () => port.connected && port.writable !== null,
    stream() {
      if (!port.writable) throw new Error('connection lost')
      return port.writable
    },
    async close() {
      await opening?.catch(() => {})
      await port.close()
    },
  }
}
