import { signedIn } from '../../store/calls'
import type { StoreService } from '../../store/store-service'
import { runningItems } from './hidden-features'
import { kosMenu, settingsMenu } from './home-menu'
import { kosHomeFrame, kosHomeView } from './home-view'

export const kosHomeApi = signedIn({
  view: kosHomeView,
  frame: kosHomeFrame,
  moreMenu: (store: StoreService) => kosMenu(store, 'more'),
  settingsMenu,
  runningItems,
})
