import type { AppContext } from '../../app/app-context'
import { kosHomeView } from './home-menu'

export const kosHomeApi = (app: AppContext) => ({
  view: () => kosHomeView(app.store()),
})
