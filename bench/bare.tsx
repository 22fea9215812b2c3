import { Card, CardHeader, CssBaseline, Typography } from '@mui/material'
import { createTheme, ThemeProvider } from '@mui/material/styles'
import { QueryClient, QueryClientProvider, useQuery } from '@tanstack/react-query'
import { wrap } from 'comlink'
import { createRoot } from 'react-dom/client'
import { createBrowserRouter, RouterProvider } from 'react-router'
import type { BareWorker } from './bare.worker'

// The least that an app on these libraries can do to show a name from its database: how much
// longer ours takes is our own doing, on any machine.
const worker = wrap<BareWorker>(
  new Worker(new URL('./bare.worker.ts', import.meta.url), { type: 'module' }),
)
navigator.serviceWorker.register('sw.js')

function Names() {
  const { data } = useQuery({
    queryKey: ['names'],
    queryFn: () => worker.names(),
    networkMode: 'always',
  })
  return data ? (
    data.map((name) => (
      <Card key={name}>
        <CardHeader title={name} />
      </Card>
    ))
  ) : (
    <Typography>…</Typography>
  )
}

createRoot(document.getElementById('root') as HTMLElement).render(
  <ThemeProvider theme={createTheme()}>
    <CssBaseline />
    <QueryClientProvider client={new QueryClient()}>
      <RouterProvider router={createBrowserRouter([{ path: '*', element: <Names /> }])} />
    </QueryClientProvider>
  </ThemeProvider>,
)
