import type { AppContext } from '../../store/app-context'
import { kosHomeView } from './home-menu'

export const kosHomeApi = (app: AppContext) => ({
  view: () => kosHomeView(app.store()),
})
