/*
 * Runs the app through entering, restarting and leaving the sample store, on a phone whose
 * databases live in memory. `newPhone` keeps a list of the connections that were opened, and
 * `start` closes them before it starts the app again on the same phone, so what a second start
 * finds is only what was stored. `ask` goes through Core.call, which is what swaps the running
 * context when the sample store is entered or left.
 */
import { expect, test } from 'vitest'
import { memoryDatabases } from '../../test/memory-databases'
import { testPhone } from '../../test/phone'
import type { SqliteConnection } from '../db/local-db'
import type { RoomBoard } from '../kos/rooms/room-board'
import type { Job } from '../store/periodic-work'
import { Core, startApp } from './core'

/**
 * The sample's database as the real phone sees it; inside the sample store the folder in front is
 * added by phoneInDemo.
 */
const demoFile = '/kos-contoh/dravio.db'

/** A phone with all that its app has open, so that the app can be closed like a tab is. */
function newPhone(onOpen = (_db: SqliteConnection['db'], _path: string) => {}) {
  const databases = memoryDatabases()
  const opened: SqliteConnection['db'][] = []
  const phone = testPhone({
    databases: {
      ...databases,
      open(path) {
        const connection = databases.open(path)
        opened.push(connection.db)
        onOpen(connection.db, path)
        return connection
      },
    },
  })
  return { phone, opened }
}

async function start({ phone, opened }: ReturnType<typeof newPhone>) {
  // splice empties the list while handing it out, so each connection is closed once and the next
  // start collects its own. At the first start there is nothing to close.
  for (const db of opened.splice(0)) db.close()
  const app = await startApp(phone)
  const changes: string[][] = []
  const core = new Core(app, (names) => changes.push(names))
  const ask = (area: string, method: string, ...args: unknown[]) => core.call(area, method, args)
  return { app, ask, changes }
}

test('the sample store stands beside the own one, survives a restart and leaves nothing', async () => {
  const phone = newPhone()
  const { databases, files } = phone.phone
  const { app: own, ask, changes } = await start(phone)
  expect(await ask('app', 'firstScreen')).toBe('welcome')

  await ask('app', 'enterDemo')
  expect(changes.at(-1)).toEqual(['store'])
  expect(await ask('app', 'isDemo')).toBe(true)
  expect(await ask('kosHome', 'view')).toMatchObject({ houseName: 'Kos Ceria' })
  const board = (await ask('rooms', 'board')) as RoomBoard
  expect(board.filters[0]?.floors.map(({ tiles }) => tiles.length)).toEqual([7, 7])
  // `own` is still the context from before the sample was entered: filling the sample must not
  // write into its database.
  expect(own.db.select('SELECT id FROM business_profile')).toEqual([])

  // The sample's file is still there, so startApp resumes it, and the context it returns is the
  // sample's.
  const { app: demo, ask: askAgain } = await start(phone)
  expect(await askAgain('app', 'firstScreen')).toBe('home')
  await demo.phone.files.write('kos_photos/1.jpg', new Uint8Array(1))
  // The write went to the folder `kos-contoh/kos_photos`, so the phone's own folder stays empty.
  expect(await files.list('kos_photos')).toEqual([])

  await expect(demo.phone.push.start()).rejects.toThrow('Kos Contoh tanpa internet')
  await expect(demo.cloud.callJson('GET', '/api/v1/sync/devices')).rejects.toMatchObject({
    code: 'SERVER_UNREACHABLE',
  })

  await askAgain('app', 'leaveDemo')
  expect(await askAgain('app', 'isDemo')).toBe(false)
  expect(await askAgain('app', 'firstScreen')).toBe('welcome')
  expect(databases.exists(demoFile)).toBe(false)
  expect(await files.list('kos-contoh/kos_photos')).toEqual([])
})

test('a sample store that could not be filled is taken away again', async () => {
  // Opening and laying out the database runs without a pause, so it still succeeds. The first wait
  // comes with the hashing of the PIN; after it the connection is read-only and the filling fails.
  const phone = newPhone((db, path) => {
    // The storage gives up half-way: as soon as the app waits for something else.
    if (path === demoFile) queueMicrotask(() => db.exec('PRAGMA query_only = 1'))
  })
  const { ask } = await start(phone)
  await expect(ask('app', 'enterDemo')).rejects.toThrow(/readonly/)
  // Index 0 is the phone's own database, 1 the sample's.
  expect(phone.opened[1]?.isOpen()).toBe(false)
  expect(phone.phone.databases.exists(demoFile)).toBe(false)
  expect(await ask('app', 'firstScreen')).toBe('welcome')
})

test('leaving waits for running jobs before the database closes', async () => {
  const phone = newPhone()
  await (await start(phone)).ask('app', 'enterDemo')
  // Entering answers nothing to the caller, so a restart is the way to get hold of the sample's
  // context.
  const { app: demo, ask } = await start(phone)
  let finish = () => {}
  const job: Job = {
    firstAfter: 0,
    async run() {
      await new Promise<void>((resolve) => (finish = resolve))
      demo.db.writeMeta('lastBackupAt', 'done')
    },
  }
  const running = demo.work.run(job)
  const leaving = ask('app', 'leaveDemo')
  // One turn of the timer lets leaving get as far as it can, which is waiting for the job.
  await new Promise((resolve) => setTimeout(resolve))
  // The core changes over only when leaveDemo has answered, so calls meanwhile still reach the
  // sample.
  expect(await ask('app', 'isDemo')).toBe(true)
  finish()
  await Promise.all([running, leaving])
  // The job writes to the database after it was released; had that been closed already, the
  // failure would stand here.
  expect(demo.errorLog.recentSnapshot()).toEqual([])
  expect(await ask('app', 'isDemo')).toBe(false)
})
