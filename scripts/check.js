/*
 * Checks types, then style, then import circles, stopping at the first failure.
 */
import { ensurePackages, run, runTool } from './setup.js'

ensurePackages()
runTool('typescript', '-p', '.')
runTool('@biomejs/biome', 'check', '.')
run(process.execPath, 'scripts/check-topics.js')
