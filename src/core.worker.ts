import { expose } from 'comlink'
import { topics } from './app/api'
import { Core, startApp, startProblem } from './app/core'
import { browserCorePhone } from './platform/core-phone'
import { loadSqlite } from './platform/databases'
import type { PagePhone, Phone } from './platform/phone'
import { hasDatabaseFolder } from './platform/store-traces'
import { keepErrorsWhole } from './values/error-transfer'
import { loadHash } from './values/hash'

keepErrorsWhole()

/** What a start needs loads before it is this page's turn. */
function preload() {
  return Promise.all([
    loadSqlite(),
    loadHash(),
    topics.app(),
    // A new phone asks nobody for a PIN.
    hasDatabaseFolder().then((isUsed) => (isUsed ? topics.signIn() : undefined)),
  ])
}
preload().catch(() => {}) // told by those who wait for it

let core: Core | undefined
let phone: Phone | undefined

const worker = {
  /** The lock is held as long as the core lives, so that the page learns of its end. */
  async start(pagePhone: PagePhone, onChange: (names: string[]) => void, lifeLock: string) {
    const held = holdForLife(lifeLock)
    // The page's half is a proxy, whose parts have to be named.
    const { device, bluetooth, location, push, update } = pagePhone
    try {
      phone = { ...(await browserCorePhone()), device, bluetooth, location, push, update }
      core = new Core(await startApp(phone), onChange)
    } catch (error) {
      throw startProblem(error)
    }
    await held
  },
  /** For a page whose database is damaged. */
  async copies() {
    const { listBackups, madeAtText } = await import('./backoffice/backup/backup-files')
    const copies = phone ? await listBackups(phone.files) : []
    return copies.map(({ name }) => ({ name, madeAt: madeAtText(name) }))
  },
  async restoreCopy(name: string) {
    const { restoreAfterDamage } = await import('./backoffice/backup/restore-backup')
    if (phone) await restoreAfterDamage(phone, name)
  },
  call(area: string, method: string, args: unknown[]) {
    if (!core) throw new Error('The core has not started')
    return core.call(area, method, args)
  },
}

const holdForLife = (lock: string) =>
  new Promise<void>((held) => {
    void navigator.locks.request(lock, () => {
      held()
      return new Promise(() => {})
    })
  })

export type CoreWorker = typeof worker

expose(worker)
