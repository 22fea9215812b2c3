/*
 * Builds the app, then serves that build; a taken port fails.
 */
import { ensurePackages, runTool } from './setup.js'

ensurePackages()
runTool('vite', 'build', '--logLevel', 'warn')
runTool('vite', 'preview', '--strictPort')
