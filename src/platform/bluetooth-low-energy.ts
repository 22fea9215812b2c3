import type { Printer, PrinterKind } from './bluetooth'

/** The part of Web Bluetooth that printing needs. */
export interface BluetoothRadio {
  getAvailability(): Promise<boolean>
  /** Only some browsers remember what was picked before. */
  getDevices?(): Promise<RadioDevice[]>
  requestDevice(options: {
    filters?: { name: string }[]
    acceptAllDevices?: boolean
    optionalServices: BluetoothServiceUUID[]
  }): Promise<RadioDevice>
}

interface RadioDevice {
  name?: string
  gatt: {
    connected: boolean
    connect(): Promise<RadioServer>
    disconnect(): void
  }
}

interface RadioServer {
  getPrimaryServices(): Promise<RadioService[]>
}

interface RadioService {
  uuid: string
  getCharacteristic(uuid: BluetoothServiceUUID): Promise<Characteristic>
}

interface Characteristic {
  properties: { write: boolean; writeWithoutResponse: boolean }
  writeValueWithResponse(bytes: Uint8Array): Promise<void>
  writeValueWithoutResponse(bytes: Uint8Array): Promise<void>
}

// There is no standard for receipt printers: each maker took one of these services, and the place in
// it where the bytes go. The browser opens only services that were named beforehand.
const PRINT_SERVICES: Record<string, string> = {
  '000018f0-0000-1000-8000-00805f9b34fb': '00002af1-0000-1000-8000-00805f9b34fb',
  '0000ff00-0000-1000-8000-00805f9b34fb': '0000ff02-0000-1000-8000-00805f9b34fb',
  '0000ffe0-0000-1000-8000-00805f9b34fb': '0000ffe1-0000-1000-8000-00805f9b34fb',
  '0000fff0-0000-1000-8000-00805f9b34fb': '0000fff2-0000-1000-8000-00805f9b34fb',
  '49535343-fe7d-4ae5-8fa9-9fafd205e455': '49535343-8841-43f4-a8d4-ecbe34729bb3',
  'e7810a71-73ae-499d-8c15-faa9aef0c3f2': 'bef8d6c9-9c21-4c9e-b632-bd58c1009f9f',
  '6e400001-b5a3-f393-e0a9-e50e24dcca9e': '6e400002-b5a3-f393-e0a9-e50e24dcca9e',
}
const optionalServices = Object.keys(PRINT_SERVICES)

// Every low-energy device takes this much at once; many take more.
const SHORT_PACKET = 20

const ADDRESS = 'ble:'

export function lowEnergyPrinters(radio: BluetoothRadio): PrinterKind {
  const devices = new Map<string, RadioDevice>()

  // The browser makes up new ids for every visit; only the name stays.
  function remember(device: RadioDevice) {
    const name = device.name ?? 'Printer'
    devices.set(ADDRESS + name, device)
    return { mac: ADDRESS + name, name }
  }
  async function recall() {
    return ((await radio.getDevices?.()) ?? []).map(remember)
  }

  return {
    async known() {
      await recall()
      return [...devices.values()].map(remember)
    },
    choose: async () =>
      remember(await radio.requestDevice({ acceptAllDevices: true, optionalServices })),
    async find(mac) {
      if (!mac.startsWith(ADDRESS)) return undefined
      await recall()
      if (!devices.has(mac) && navigator.userActivation.isActive) {
        const name = mac.slice(ADDRESS.length)
        remember(await radio.requestDevice({ filters: [{ name }], optionalServices }))
      }
      const device = devices.get(mac)
      return device && printerOn(device)
    },
  }
}

function printerOn({ gatt }: RadioDevice): Printer {
  let send: ((bytes: Uint8Array) => Promise<void>) | undefined
  return {
    async open() {
      send = packetSender(await printPlace(await gatt.connect()))
    },
    isOpen: () => gatt.connected,
    stream: () => new WritableStream({ write: send }),
    close: async () => gatt.disconnect(),
  }
}

async function printPlace(server: RadioServer) {
  for (const service of await server.getPrimaryServices()) {
    const place = PRINT_SERVICES[service.uuid]
    if (place) return service.getCharacteristic(place)
  }
  throw new Error('not a receipt printer')
}

/** The first bytes show whether the printer takes and confirms a long packet. */
function packetSender(place: Characteristic) {
  let takesLong = place.properties.write ? undefined : false
  return async (bytes: Uint8Array) => {
    if (takesLong !== false) {
      try {
        await place.writeValueWithResponse(bytes)
        takesLong = true
        return
      } catch (error) {
        if (takesLong) throw error
        takesLong = false
      }
    }
    for (let start = 0; start < bytes.length; start += SHORT_PACKET) {
      const packet = bytes.subarray(start, start + SHORT_PACKET)
      if (place.properties.writeWithoutResponse) await place.writeValueWithoutResponse(packet)
      else await place.writeValueWithResponse(packet)
    }
  }
}
