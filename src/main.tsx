import { CoreConnection } from './ui/core-connection'

// The core opens the database while the screens are still loading.
const connection = new CoreConnection((names) =>
  import('./ui/core').then(({ refreshScreens }) => refreshScreens(names)),
)

const { showApp } = await import('./app/screens/Root')
showApp(connection)
