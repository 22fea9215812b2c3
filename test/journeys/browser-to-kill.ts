import { type ChildProcess, spawn } from 'node:child_process'
import { readFile, rm } from 'node:fs/promises'
import { setTimeout as pause } from 'node:timers/promises'
import { type Browser, chromium, type Page } from '@playwright/test'
import { tapLikeThumbs } from './thumb'

/** A browser that can end as when the battery dies; its phone is a folder that the next one opens. */
export async function browserOn(folder: string, baseURL: string) {
  await rm(`${folder}/DevToolsActivePort`, { force: true })
  const running = spawn(
    process.env.CHROMIUM_PATH ?? '/usr/bin/chromium',
    [
      ...['--headless=new', '--disable-gpu', '--no-sandbox', '--no-first-run', '--lang=id-ID'],
      ...['--remote-debugging-port=0', `--user-data-dir=${folder}`, 'about:blank'],
    ],
    { stdio: 'ignore' },
  )
  const browser = await connect(folder, running)
  const context = browser.contexts()[0]!
  // What it keeps would pass by the routes of a test.
  await context.addInitScript(() => {
    ServiceWorkerContainer.prototype.register = () => new Promise(() => {})
  })
  const prepare = async (page: Page) => {
    tapLikeThumbs(page)
    await page.setViewportSize({ width: 360, height: 740 })
    const { goto } = page
    page.goto = (path, options) => goto.call(page, new URL(path, baseURL).href, options)
    return page
  }
  const page = await prepare(context.pages()[0]!)
  /** As when the system ends the app, with its core in the middle of something. */
  const endPage = async (last: Page) => {
    const next = await prepare(await context.newPage())
    await last.close()
    return next
  }
  const kill = async () => {
    const isGone = new Promise((resolve) => running.once('exit', resolve))
    running.kill('SIGKILL')
    await isGone
    await browser.close().catch(() => {})
  }
  return { page, endPage, kill }
}

async function connect(folder: string, running: ChildProcess): Promise<Browser> {
  for (;;) {
    if (running.exitCode !== null) throw new Error(`The browser ended with ${running.exitCode}`)
    const port = await readFile(`${folder}/DevToolsActivePort`, 'utf8').catch(() => '')
    const [number, path] = port.split('\n')
    if (path) return chromium.connectOverCDP(`ws://127.0.0.1:${number}${path}`)
    await pause(50)
  }
}
