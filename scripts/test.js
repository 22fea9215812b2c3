import { ensurePackages, findChromium, runTool } from './setup.js'

ensurePackages()
process.env.CHROMIUM_PATH = findChromium()
runTool('vitest', 'run')
runTool('vite', 'build', '--logLevel', 'warn')
runTool('@playwright/test', 'test')
