import { browserBluetooth } from './bluetooth'
import { browserDevice } from './device'
import { browserLocation } from './location'
import type { PagePhone } from './phone'
import { browserPush } from './push'
import { browserUpdate } from './update'

let phone: PagePhone | undefined

/** The half of the phone that lives in the page, once for all cores that come and go with it. */
export function browserPagePhone(): PagePhone {
  phone ??= {
    device: browserDevice(),
    bluetooth: browserBluetooth(),
    location: browserLocation(),
    push: browserPush(),
    update: browserUpdate(),
  }
  return phone
}
