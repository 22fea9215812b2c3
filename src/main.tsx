import { keepOffline } from './platform/keep-offline'
import { CoreConnection } from './ui/core-connection'

// What the first screen needs comes first. The development server has no such files.
if (import.meta.env.PROD) addEventListener('load', () => keepOffline())

// The core opens the database while the screens are still loading.
const connection = new CoreConnection((names) =>
  import('./ui/core').then(({ refreshScreens }) => refreshScreens(names)),
)

// While the page is busy with its own code it would keep the core waiting.
await new Promise<void>((asked) => connection.subscribe(asked))

const { showApp } = await import('./app/screens/Root')
showApp(connection)
