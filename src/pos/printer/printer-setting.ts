/*
 * Reads and saves the printer setting under one key. Reading checks field by field and puts a
 * default where a value is missing or of the wrong kind, so callers get a complete object. Saving
 * lays the changes over what was read and writes the whole.
 */
import type { LocalDb } from '../../db/local-db'
import type { QrMode } from '../../printing/escpos'
import { changeSetting, readSettingObject } from '../../store/settings'
import { isText } from '../../values/json'

/** When the cash drawer opens by itself. */
export type DrawerKick = 'OFF' | 'CASH' | 'EVERY'

/** The receipt printer of this phone. */
export interface PrinterSetting {
  /** Its Bluetooth address; undefined: no printer was chosen. */
  mac: string | undefined
  /**
   * Trimmed when read; undefined when blank.
   */
  name: string | undefined
  widthMm: number
  qrMode: QrMode
  drawerKick: DrawerKick
  autoPrintTicket: boolean
}

const KEY = 'printer.mobile'

export function readPrinterSetting(db: LocalDb): PrinterSetting {
  const { mac, name, widthMm, qrMode, drawerKick, autoPrintTicket } = readSettingObject(db, KEY)
  return {
    mac: isText(mac) && mac ? mac : undefined,
    name: isText(name) && name.trim() ? name.trim() : undefined,
    widthMm: typeof widthMm === 'number' ? widthMm : 58,
    qrMode: qrMode === 'NATIVE' ? 'native' : 'image',
    drawerKick: drawerKick === 'OFF' || drawerKick === 'EVERY' ? drawerKick : 'CASH',
    autoPrintTicket: autoPrintTicket !== false,
  }
}

export function savePrinterSetting(db: LocalDb, changes: Partial<PrinterSetting>) {
  // A key present with the value undefined still overrides, so `{ mac: undefined }` forgets the
  // printer, while a key left out keeps its value.
  const setting = { ...readPrinterSetting(db), ...changes }
  // Reading knows 'NATIVE' in upper case alone; saving 'native' as it stands would come back as
  // 'image'.
  changeSetting(db, KEY, { ...setting, qrMode: setting.qrMode === 'native' ? 'NATIVE' : 'IMAGE' })
}
