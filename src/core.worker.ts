import { expose } from 'comlink'
import { Core, startApp } from './app/core'
import { browserCorePhone } from './platform/core-phone'
import type { PagePhone } from './platform/phone'
import { keepErrorsWhole } from './values/error-transfer'

keepErrorsWhole()

let core: Core | undefined

const worker = {
  async start(pagePhone: PagePhone, onChange: (names: string[]) => void) {
    // The page's half is a proxy, whose parts have to be named.
    const { device, bluetooth, location, push, update } = pagePhone
    const phone = { ...(await browserCorePhone()), device, bluetooth, location, push, update }
    core = new Core(await startApp(phone), onChange)
  },
  call(area: string, method: string, args: unknown[]) {
    if (!core) throw new Error('The core has not started')
    return core.call(area, method, args)
  },
}

export type CoreWorker = typeof worker

expose(worker)
