import { upgradeRoles } from '../admin/staff/role-upgrades'
import { isStorageFailure, openLocalDb } from '../db/local-db'
import type { Phone } from '../platform/phone'
import { AppContext } from '../store/app-context'
import { readDeviceInfo } from '../store/device-info'
import { AppError } from '../values/app-error'
import { loadHash } from '../values/hash'
import { onDamagedJson } from '../values/json'
import { type CoreApi, coreApi } from './api'
import { resumeDemo } from './demo'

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
    logDamagedJson(app)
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
      app.errorLog.report(error, 'core')
      throw isStorageFailure(error) ? phoneFull(error) : error
    }
  }
}

const logDamagedJson = (app: AppContext) =>
  onDamagedJson((error) => app.errorLog.record(error, 'data'))

/** The one fault that the user can mend alone. */
const phoneFull = (error: unknown) =>
  new AppError(
    'STORAGE_FULL',
    'Data belum tersimpan. Penyimpanan HP mungkin penuh: hapus file yang tidak perlu, lalu coba lagi.',
    String(error),
  )

export async function startApp(phone: Phone): Promise<AppContext> {
  await loadHash()
  const db = openLocalDb(phone.databases.open(DATABASE))
  const app = new AppContext({ db, phone, device: await readDeviceInfo(db, phone.device) })
  logDamagedJson(app)
  upgradeRoles(db, (error) => app.errorLog.record(error, 'start'))
  return resumeDemo(app)
}
