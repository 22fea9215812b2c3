/*
 * Serves the test cloud on PORT or 4180, loading its TypeScript through Vite.
 */
import { ensurePackages } from './setup.js'

ensurePackages()
const { runnerImport } = await import('vite')
const { module } = await runnerImport('./test/cloud/server.ts', { configFile: false })
module.serveCloud(Number(process.env.PORT ?? 4180))
