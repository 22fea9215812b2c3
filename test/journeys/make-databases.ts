import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { runnerImport } from 'vite'

/**
 * Makes the databases of all journeys at once, before the first begins: the app's own core does it,
 * which takes seconds to load and which the runner of journeys can't load by itself.
 */
export default async function makeDatabases() {
  const { module } = await runnerImport<typeof import('./databases')>(
    './test/journeys/databases.ts',
    { configFile: false, logLevel: 'error' },
  )
  const folder = await mkdtemp(join(tmpdir(), 'journeys-'))
  for (const [name, content] of module.databases) await writeFile(join(folder, name), content)
  process.env.JOURNEY_DATABASES = folder
  return () => rm(folder, { recursive: true })
}
