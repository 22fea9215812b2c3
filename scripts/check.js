import { ensurePackages, runTool } from './setup.js'

ensurePackages()
runTool('typescript', '-p', '.')
runTool('@biomejs/biome', 'check', '.')
