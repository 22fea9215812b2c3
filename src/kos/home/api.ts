import { signedIn } from '../../store/calls'
import type { StoreService } from '../../store/store-service'
import { guardOfPost } from '../gate/gate-rights'
import { snoozeNotificationPrompt } from '../notifications/notification-prompt'
import { runningItems } from './hidden-features'
import { kosHomeFrame, ownHomeOf } from './home-frame'
import { kosMenu, settingsMenu } from './home-menu'
import { kosHomeView } from './home-view'

export const kosHomeApi = signedIn({
  view: kosHomeView,
  frame: kosHomeFrame,
  moreMenu: (store: StoreService) => kosMenu(store, ownHomeOf(store) ?? 'more'),
  settingsMenu,
  runningItems,
  guardOfPost,
  snoozeNotificationPrompt,
})
