/*
 * Sends bytes to a Bluetooth printer over a connection that is kept and reused. send queues the
 * jobs; each one checks permission and Bluetooth, connects if needed and writes, with a second
 * attempt on a fresh connection when the write fails. The strategy that last worked is remembered
 * for each printer and tried first next time. Errors pass through asked and failure, which
 * separate a refused permission from trouble with the printer, and a log of the attempts travels
 * in the details of the final error.
 */
import type { Bluetooth, BluetoothPrinter, WriteResult } from '../platform/bluetooth'
import { AppError } from '../values/app-error'
import { appIdentity } from '../values/identity'

type Strategy = 'insecure' | 'secure' | 'channel1'

const strategies: Strategy[] = ['insecure', 'secure', 'channel1']

const CONNECT_MS = 8000
const SETTLE_MS = 450
const FALLBACK_SETTLE_MS = 900
const CHUNK = 256
const CHUNK_PAUSE_MS = 10
const RETRY_PAUSE_MS = 700

const permissionPath = `Pengaturan HP → Aplikasi → ${appIdentity.productName} → Izin → Perangkat sekitar`
const notYetAllowed = `Izin Bluetooth belum diberikan. Coba lagi lalu pilih Izinkan, atau aktifkan di ${permissionPath}.`

/** The phone's one line to a receipt printer. It stays open from one print to the next. */
export class PrinterLink {
  readonly #bluetooth: Bluetooth
  readonly #retryPauseMs: number
  /**
   * What this object last connected to. The phone is still asked whether the line is alive, since
   * it can break without this field changing.
   */
  #open: { mac: string; strategy: Strategy | undefined } | undefined
  /** How each printer was reached when it last printed. */
  readonly #proven = new Map<string, Strategy>()
  /** For the messages. */
  readonly #names = new Map<string, string>()
  #last: Promise<unknown> = Promise.resolve()

  constructor(bluetooth: Bluetooth, retryPauseMs = RETRY_PAUSE_MS) {
    this.#bluetooth = bluetooth
    this.#retryPauseMs = retryPauseMs
  }

  nameOf(mac: string, name: string) {
    this.#names.set(mac, name)
  }

  async ensureReady() {
    const permission = await asked(() => this.#bluetooth.requestPermission())
    if (permission === 'blocked') {
      throw new AppError('BT_PERMISSION', `Izin Bluetooth ditolak. Aktifkan di ${permissionPath}.`)
    }
    if (permission === 'denied') throw new AppError('BT_PERMISSION', notYetAllowed)
    // A state that can't be read counts as off.
    if (!(await this.#bluetooth.enabled().catch(() => false))) {
      throw new AppError('BT_OFF', 'Bluetooth HP mati. Nyalakan Bluetooth lalu coba lagi.')
    }
  }

  async pairedPrinters(): Promise<BluetoothPrinter[]> {
    await this.ensureReady()
    const printers = await asked(() => this.#bluetooth.paired())
    for (const { mac, name } of printers) this.nameOf(mac, name)
    return printers
  }

  /** Prints wait for each other: two at once would mix on the paper. */
  send(mac: string, bytes: Uint8Array): Promise<void> {
    const sent = this.#last.then(() => this.#send(mac, bytes))
    // The caller gets the rejection through sent, but the queue must swallow it: otherwise one
    // failed print would make all later ones reject without being sent.
    this.#last = sent.catch(() => {})
    return sent
  }

  async #send(mac: string, bytes: Uint8Array) {
    await this.ensureReady()
    const log: string[] = []
    let failed: Strategy | undefined
    for (const attempt of [1, 2]) {
      if (attempt === 2) {
        await this.#disconnect()
        await pause(this.#retryPauseMs)
      }
      // An error from here ends the send at once; only a failed write leads to the second attempt.
      const isNew = await this.#connect(mac, this.#order(mac, failed), log, attempt)
      const strategy = this.#open?.strategy
      const { ok, written, total, error = '?' } = await this.#write(bytes)
      if (ok) {
        if (strategy) this.#proven.set(mac, strategy)
        return
      }
      const line = `#${attempt} ${strategy ?? '?'}${isNew ? '' : ' (sambungan lama)'}`
      log.push(`${line}: tulis ${written}/${total} B gagal: ${error}`)
      // A failure on an old line may just mean that the line had died, so the strategy stays
      // proven. Only a failure on a new line moves it to the end for the retry.
      if (isNew && strategy) {
        if (this.#proven.get(mac) === strategy) this.#proven.delete(mac)
        failed = strategy
      }
    }
    // Forgets the line, so the next send begins with a new connection.
    await this.#disconnect()
    throw new AppError(
      'PRINT_FAILED',
      `Gagal mengirim ke printer${this.#called(mac)} walau sudah dicoba 2 kali. Matikan lalu nyalakan printer, cek kertas dan baterai, lalu cetak ulang.`,
      log.join(' | '),
    )
  }

  /** What just failed comes last, what worked before comes first. */
  #order(mac: string, failed: Strategy | undefined) {
    if (failed) {
      // After "secure" (index 1) the order is channel1, insecure, secure. After "channel1" the
      // first slice is empty and the list keeps its usual order, with channel1 already last.
      const next = strategies.indexOf(failed) + 1
      return [...strategies.slice(next), ...strategies.slice(0, next)]
    }
    const proven = this.#proven.get(mac)
    return proven ? [proven, ...strategies.filter((other) => other !== proven)] : strategies
  }

  /** False when the line to this printer was still open. */
  async #connect(mac: string, order: Strategy[], log: string[], attempt: number) {
    const isOpen = await asked(() => this.#bluetooth.isConnected()).catch(falseUnlessRefused)
    // Reuse needs all three: a live line, the same printer and the first attempt.
    if (isOpen && this.#open?.mac === mac && attempt === 1) return false
    // Also closes a line to another printer, and one that is remembered here but reported as dead.
    if (isOpen || this.#open) await this.#disconnect()
    const { ok, strategy, error, device } = await asked(() =>
      this.#bluetooth.connect({
        mac,
        strategies: order,
        timeoutMs: CONNECT_MS,
        settleMs: attempt === 1 ? SETTLE_MS : FALLBACK_SETTLE_MS,
        fallbackSettleMs: FALLBACK_SETTLE_MS,
      }),
    ).catch((error) => ({ ...failure(error), strategy: undefined, device: undefined }))
    // The device name is put at the front of the log, once, even if both attempts report it.
    if (device && !log.some((line) => line.startsWith('dev '))) log.unshift(`dev ${device}`)
    if (ok) {
      // The phone reports the strategy as it likes; one that isn't in the list becomes undefined
      // and is neither remembered nor ruled out.
      this.#open = { mac, strategy: strategies.find((known) => known === strategy) }
      if (error) log.push(`sambung: ${error}`)
      return true
    }
    this.#open = undefined
    log.push(`sambung gagal: ${error ?? '?'}`)
    throw new AppError(
      'PRINTER_OFFLINE',
      `Printer${this.#called(mac)} tidak bisa dihubungi. Pastikan printer menyala, dekat dengan HP, dan tidak sedang tersambung ke HP lain.`,
      log.join(' | '),
    )
  }

  /**
   * Turns errors other than a refused permission into a result with ok false and 0 bytes written,
   * so that #send can try again. The time limit grows with the job: 1000 bytes get 3 × 1000 +
   * 15,000 = 18,000 ms.
   */
  #write(bytes: Uint8Array): Promise<WriteResult> {
    const total = bytes.length
    return asked(() =>
      this.#bluetooth.write({
        bytes,
        chunk: CHUNK,
        pauseMs: CHUNK_PAUSE_MS,
        timeoutMs: 3 * total + 15_000,
      }),
    ).catch((error) => ({ ...failure(error), written: 0, total }))
  }

  async #disconnect() {
    // Cleared before the call, so the line counts as closed even if the phone fails to close it.
    this.#open = undefined
    // A line that is already dead can't be closed either.
    await this.#bluetooth.disconnect().catch(() => {})
  }

  #called(mac: string) {
    const name = this.#names.get(mac)
    return name ? ` ${name}` : ''
  }
}

/**
 * Keyed by the Bluetooth object, so that callers with the same one share a link and its queue; two
 * links would not wait for each other.
 */
const links = new WeakMap<Bluetooth, PrinterLink>()

/** A phone has one, also when the sample store lies over its own. */
export function printerLink({ bluetooth }: { bluetooth: Bluetooth }): PrinterLink {
  const link = links.get(bluetooth) ?? new PrinterLink(bluetooth)
  links.set(bluetooth, link)
  return link
}

const refusals = ['NotAllowedError', 'SecurityError']

/** The browser's own refusal, in words that help. */
async function asked<T>(call: () => Promise<T>): Promise<T> {
  try {
    return await call()
  } catch (error) {
    // Errors of other kinds pass unchanged, for the caller to judge.
    if (!(error instanceof Error) || !refusals.includes(error.name)) throw error
    throw new AppError('BT_PERMISSION', notYetAllowed, error.message || error.name)
  }
}

/** A refusal that the user can mend goes on; all else is a trouble of this printer. */
function failure(error: unknown) {
  // Thrown from within a catch handler, this skips the retry and reaches the caller of send with
  // its own code.
  if (error instanceof AppError) throw error
  return { ok: false, error: String(error) }
}

const falseUnlessRefused = (error: unknown) => failure(error).ok

const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms))
