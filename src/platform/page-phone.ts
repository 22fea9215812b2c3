import { browserBluetooth } from './bluetooth'
import { browserDevice } from './device'
import { browserLocation } from './location'
import type { PagePhone } from './phone'
import { browserPush } from './push'
import { browserUpdate } from './update'

let phone: PagePhone | undefined

/** The half of the phone that lives in the page. There is one, though the core may start anew. */
export function browserPagePhone(): PagePhone {
  phone ??= startPhone()
  return phone
}

function startPhone(): PagePhone {
  // Without this, a phone that runs full may throw away all that the app has stored.
  void navigator.storage.persist()
  return {
    device: browserDevice(),
    bluetooth: browserBluetooth(),
    location: browserLocation(),
    push: browserPush(),
    update: browserUpdate(),
  }
}
