import { upgradeRoles } from '../admin/staff/role-upgrades'
import { dataDamaged } from '../backoffice/backup/damage'
import { isDamagedDatabase, isStorageFailure, openLocalDb } from '../db/local-db'
import type { Phone } from '../platform/phone'
import { loadSaleEffects } from '../pos/other-editions/load-sale-effects'
import { AppContext } from '../store/app-context'
import type { CallList } from '../store/calls'
import { readDeviceInfo } from '../store/device-info'
import { DATABASE, liveDatabase } from '../store/live-database'
import { clearLeftApplying } from '../store/sync-flag'
import { onNews, onSynced } from '../sync/news-listeners'
import { AppError } from '../values/app-error'
import { loadHash } from '../values/hash'
import { onDamagedJson } from '../values/json'
import { topics } from './api'
import { exchangePhotos } from './exchange-photos'
import { followMessages } from './follow-messages'
import { followNews } from './follow-news'
import { jobs } from './jobs'
import { DEMO_FOLDER } from './store-files'

/** The half of the app that knows no screen: the page calls it, and it tells what changed. */
export class Core {
  #running: { app: AppContext; stop: () => void }
  readonly #onChange: (names: string[]) => void

  constructor(app: AppContext, onChange: (names: string[]) => void) {
    this.#onChange = onChange
    this.#running = this.#run(app)
    // The sample store has none of its own.
    void followMessages((app.own ?? app).phone.push, () => this.#running.app)
  }

  #run(app: AppContext) {
    logDamagedJson(app)
    const stopListening = app.db.onChange((names) => this.#onChange([...names]))
    for (const job of jobs(app)) app.work.add(job)
    app.work.start()
    const stop = () => {
      stopListening()
      app.work.stop()
    }
    return { app, stop }
  }

  /**
   * `core.leases.detail(id)` on a screen arrives here as `call('leases', 'detail', [id])`. A call
   * that answers with another context puts it in the place of the running one.
   */
  async call(area: string, method: string, args: unknown[]): Promise<unknown> {
    const run = await findCall(area, method)
    const { app } = this.#running
    try {
      const answer = await run(app, ...(args as never[]))
      if (!(answer instanceof AppContext)) return answer
      this.#running.stop()
      this.#running = this.#run(answer)
      this.#onChange(['store'])
    } catch (error) {
      app.errorLog.report(error, 'core', [`${area}.${method}`, ...args])
      if (isStorageFailure(error)) throw phoneFull(error)
      if (!isDamagedDatabase(error)) throw error
      throw entrance.includes(`${area}.${method}`) ? startProblem(error) : dataDamaged(error)
    }
  }
}

/** Without these nobody gets to the copies, which are offered then as where the app does not open. */
const entrance = ['app.firstScreen', 'signIn.users', 'signIn.signIn']

/** Asked by name, so nothing is found but what a topic lists. */
async function findCall(area: string, method: string) {
  const list: CallList = Object.hasOwn(topics, area)
    ? await topics[area as keyof typeof topics]()
    : {}
  const call = Object.hasOwn(list, method) && list[method]
  if (!call) throw new TypeError(`No such call: ${area}.${method}`)
  return call
}

const logDamagedJson = (app: AppContext) =>
  onDamagedJson((error) => app.errorLog.record(error, 'data'))

const phoneFull = (error: unknown) =>
  new AppError(
    'STORAGE_FULL',
    'Data belum tersimpan. Penyimpanan HP mungkin penuh: hapus file yang tidak perlu, lalu coba lagi.',
    String(error),
  )

/** What the page tells its user when the app does not open. */
export function startProblem(error: unknown) {
  if (isDamagedDatabase(error)) {
    return new AppError(
      'DATA_DAMAGED',
      'Tidak ada backup di HP ini. Jangan hapus aplikasi atau data browser: data yang rusak tetap tersimpan. Salin keterangan di bawah dan kirim ke tim Dravio.',
      String(error),
    )
  }
  if (!isStorageFailure(error)) return error
  return new AppError(
    'STORAGE_FULL',
    'Data Anda tetap aman. Hapus foto, video, atau aplikasi yang tidak dipakai, lalu muat ulang. Bila HP tidak penuh, salin keterangan di bawah dan kirim ke tim Dravio.',
    String(error),
  )
}

export async function startApp(phone: Phone): Promise<AppContext> {
  await loadHash()
  const db = openLocalDb(phone.databases.open(await liveDatabase(phone)))
  const app = new AppContext({ db, phone, device: await readDeviceInfo(db, phone.device) })
  logDamagedJson(app)
  clearLeftApplying(db)
  await loadSaleEffects(db)
  upgradeRoles(db, (error) => app.errorLog.record(error, 'start'))
  onNews(db, (news) => followNews(app, news))
  onSynced(db, () => exchangePhotos(app))
  return resumeDemo(app)
}

/** Who closed the app in the sample store comes back to it: its database is the mark. */
async function resumeDemo(own: AppContext): Promise<AppContext> {
  if (!own.phone.databases.exists(`/${DEMO_FOLDER}${DATABASE}`)) return own
  try {
    const { openDemo } = await import('./demo')
    return await openDemo(own)
  } catch (error) {
    own.errorLog.record(error, 'demo')
    return own
  }
}
