import type { AppContext } from './app-context'
import type { StoreService } from './store-service'

/** What a topic lets screens ask: the page's own arguments follow the context. */
export type CallList = Record<string, (app: AppContext, ...args: never[]) => unknown>

type Service = (store: StoreService, ...args: never[]) => unknown

type SignedInCall<S> = S extends (store: StoreService, ...args: infer Args) => infer Result
  ? (app: AppContext, ...args: Args) => Result
  : never

/** Services that only a signed-in person reaches; each gets that person's store. */
export const signedIn = <Services extends Record<string, Service>>(services: Services) =>
  Object.fromEntries(
    Object.entries(services).map(([name, service]) => [
      name,
      (app: AppContext, ...args: never[]) => service(app.store(), ...args),
    ]),
  ) as { [Name in keyof Services]: SignedInCall<Services[Name]> }
