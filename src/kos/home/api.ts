/*
 * Gathers the calls behind the home screen and its menus into one object. Most go through signedIn
 * and work on the store; view stands apart because it takes the app context, from which it needs
 * the error log as well.
 */
import type { AppContext } from '../../store/app-context'
import { signedIn } from '../../store/calls'
import type { StoreService } from '../../store/store-service'
import { partsOf } from '../../support/page-parts'
import { guardOfPost } from '../gate/gate-rights'
import { snoozeNotificationPrompt } from '../notifications/notification-prompt'
import { runningItems } from '../setup/hidden-features'
import { kosHomeFrame, ownHomeOf } from './home-frame'
import { kosMenu, settingsMenu } from './home-menu'
import { kosHomeView } from './home-view'

const ofSignedIn = signedIn({
  frame: kosHomeFrame,
  // Whoever has no home of their own gets the menu under 'more'.
  moreMenu: (store: StoreService) => kosMenu(store, ownHomeOf(store) ?? 'more'),
  settingsMenu,
  runningItems,
  guardOfPost,
  snoozeNotificationPrompt,
})

export const kosHomeApi = {
  ...ofSignedIn,
  view: (app: AppContext) => kosHomeView(app.store(), partsOf('home', app.errorLog)),
}
