import { upgradeRoles } from '../admin/role-upgrades'
import type { Phone } from '../platform/phone'
import { type CoreApi, coreApi } from './api'
import { AppContext } from './app-context'
import { AppError } from './app-error'
import { openLocalDb } from './db/local-db'
import { resumeDemo } from './demo'
import { readDeviceInfo } from './device-info'
import { loadHash } from './hash'
import { onDamagedJson } from './json'

const DATABASE = '/dravio.db'

type Method = (...args: unknown[]) => unknown

/** The half of the app that knows no screen: the page calls it, and it tells what changed. */
export class Core {
  #running: { app: AppContext; api: CoreApi; stop: () => void }
  readonly #onChange: (names: string[]) => void

  constructor(app: AppContext, onChange: (names: string[]) => void) {
    this.#onChange = onChange
    this.#running = this.#run(app)
  }

  #run(app: AppContext) {
    onDamagedJson((error) => app.errorLog.record(error, 'data'))
    const stopListening = app.db.onChange((names) => this.#onChange([...names]))
    app.work.start()
    const stop = () => {
      stopListening()
      app.work.stop()
    }
    return { app, api: coreApi(app), stop }
  }

  /**
   * `core.leases.detail(id)` on a screen arrives here as `call('leases', 'detail', [id])`. A call
   * that answers with another context puts it in the place of the running one.
   */
  async call(area: string, method: string, args: unknown[]): Promise<unknown> {
    const { app, api } = this.#running
    const methods = (api as unknown as Record<string, Record<string, Method>>)[area]
    const run = methods && Object.hasOwn(methods, method) ? methods[method] : undefined
    if (!run) throw new TypeError(`No such call: ${area}.${method}`)
    try {
      const answer = await run(...args)
      if (!(answer instanceof AppContext)) return answer
      this.#running.stop()
      this.#running = this.#run(answer)
      this.#onChange(['store'])
    } catch (error) {
      const source = errorLogSourceOf(error)
      if (source) app.errorLog.record(error, source)
      throw error
    }
  }
}

/** Expected refusals are not logged, troubles with printers and the cloud are. */
export function errorLogSourceOf(error: unknown) {
  if (!(error instanceof AppError)) return 'core'
  if (error.code === 'PRINT_OFF' || error.code === 'SYNC_REQUIRED') return undefined
  if (/^(PRINT_|PRINTER_|BT_)/.test(error.code)) return 'printer'
  return error.code.startsWith('SYNC_') ? 'sync' : undefined
}

export async function startApp(phone: Phone): Promise<AppContext> {
  await loadHash()
  const db = openLocalDb(phone.databases.open(DATABASE))
  const app = new AppContext({ db, phone, device: await readDeviceInfo(db, phone.device) })
  upgradeRoles(db, (error) => app.errorLog.record(error, 'start'))
  return resumeDemo(app)
}
