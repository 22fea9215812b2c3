import { openLink } from './share'

/** What the phone tells about itself; it may keep any of it back. */
export interface DeviceDetails {
  androidId?: string
  model?: string
  /** Of Android: "14". */
  release?: string
  sdk?: number
  abi?: string
}

export interface Device {
  info(): Promise<DeviceDetails>
  /** Until it is switched off again. The phone may refuse, for one when its battery is low. */
  keepScreenOn(on: boolean): Promise<void>
  /** Whether an app with the user's mail was opened. */
  openEmailApp(): Promise<boolean>
}

const MAIL_PAGE = 'https://mail.google.com/'

export const browserDevice = (): Device => ({
  info: async () => detailsOf(await userAgentData()?.getHighEntropyValues(ASKED)),
  keepScreenOn: screenSwitch(),
  // A page cannot start the phone's own mail app, but the letters stand on the web, too.
  openEmailApp: async () => openLink(MAIL_PAGE),
})

interface AgentValues {
  platform?: string
  platformVersion?: string
  model?: string
  architecture?: string
  bitness?: string
}

const ASKED = ['platformVersion', 'model', 'architecture', 'bitness']

const userAgentData = () =>
  (
    navigator as Navigator & {
      userAgentData?: { getHighEntropyValues(names: string[]): Promise<AgentValues> }
    }
  ).userAgentData

const ABIS: Record<string, string | undefined> = {
  arm64: 'arm64-v8a',
  arm32: 'armeabi-v7a',
  x8664: 'x86_64',
  x8632: 'x86',
}

export function detailsOf(values: AgentValues = {}): DeviceDetails {
  const { platform, platformVersion, model, architecture, bitness } = values
  // "14.0.0" is called Android 14.
  const release = platform === 'Android' && platformVersion?.replace(/(\.0)+$/, '')
  const abi = ABIS[`${architecture}${bitness}`]
  return { ...(model && { model }), ...(release && { release }), ...(abi && { abi }) }
}

/** The browser lets the screen sleep when the app is hidden, so it is asked again on return. */
function screenSwitch(): Device['keepScreenOn'] {
  let wanted = false
  let lock: Promise<WakeLockSentinel | undefined> | undefined

  async function hold() {
    if (!wanted || document.visibilityState !== 'visible') return
    lock ??= navigator.wakeLock.request('screen').catch(() => undefined)
    const held = await lock
    if (held) held.onrelease = letGo
    else lock = undefined
  }
  function letGo() {
    lock = undefined
    void hold()
  }

  document.addEventListener('visibilitychange', hold)
  return async (on) => {
    wanted = on
    if (on) await hold()
    else await (await lock)?.release()
  }
}
