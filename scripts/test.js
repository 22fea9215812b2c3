/*
 * Sorts the named tests by runner: journeys go to Playwright after a fresh build, others to
 * Vitest. Without names both run; `a.test.ts` alone starts only Vitest.
 */
import { ensurePackages, findChromium, runTool } from './setup.js'

const named = process.argv.slice(2)
const isJourney = (name) => /journeys|\.spec\b/.test(name)
const journeys = named.filter(isJourney)
const others = named.filter((name) => !isJourney(name))

ensurePackages()
if (journeys.length === 0 || others.length > 0) runTool('vitest', 'run', ...others)
if (others.length === 0 || journeys.length > 0) {
  process.env.CHROMIUM_PATH = findChromium()
  runTool('vite', 'build', '--logLevel', 'warn')
  runTool('@playwright/test', 'test', ...journeys)
}
