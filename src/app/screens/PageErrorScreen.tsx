/*
 * Shows what went wrong when a route fails, in one of two forms. An error that isNotLoaded
 * recognises gets a screen that asks for a connection and reloads once the network answers.
 * Anything else gets the broken-page screen, which tells a missing address from a real failure and
 * reports only the latter to the core.
 */
import CloudDownloadOutlined from '@mui/icons-material/CloudDownloadOutlined'
import ReportProblemOutlined from '@mui/icons-material/ReportProblemOutlined'
import { Box, Button } from '@mui/material'
import { useEffect } from 'react'
import { isRouteErrorResponse, Link, useRouteError } from 'react-router'
import { startAfterError, supportPaths } from '../../sync/support/screens/support-paths'
import { useCoreClient } from '../../ui/core'
import { MessageScreen } from '../../ui/MessageScreen'
import { showSnack } from '../../ui/snackbar'
import { errorText, isNotLoaded } from '../../values/app-error'

/** A page that failed to draw, or one that does not exist. */
export function PageErrorScreen() {
  const error = useRouteError()
  return isNotLoaded(error) ? <NotLoadedScreen error={error} /> : <BrokenPageScreen error={error} />
}

function NotLoadedScreen({ error }: { error: unknown }) {
  return (
    <MessageScreen
      icon={CloudDownloadOutlined}
      title="Butuh internet sebentar"
      text={errorText(error)}
    >
      <Box sx={{ display: 'flex', flexWrap: 'wrap', justifyContent: 'center', gap: 1 }}>
        <Button variant="contained" onClick={reloadOnline}>
          Coba lagi
        </Button>
        <Button variant="outlined" component={Link} to="/">
          Ke beranda
        </Button>
      </Box>
    </MessageScreen>
  )
}

/** Without a network nothing would be left of the app. */
async function reloadOnline() {
  // The no-store option keeps the HTTP cache from answering in place of the network. Fetch rejects
  // when no response arrives, not on an error status, so even a 500 leads to the reload, while a
  // failed connection keeps this screen and shows the message.
  try {
    await fetch(location.href, { cache: 'no-store' })
    location.reload()
  } catch {
    showSnack('HP ini belum tersambung ke internet.')
  }
}

function BrokenPageScreen({ error }: { error: unknown }) {
  const core = useCoreClient()
  // A 404 is a wrong address rather than a fault of the page, so it is not reported and offers
  // neither a reload nor a report button.
  const isMissing = isRouteErrorResponse(error) && error.status === 404
  useEffect(() => {
    // Reporting happens in an effect, as drawing must stay free of side effects. Thrown values
    // that are not Error objects are shown but not reported.
    if (!isMissing && error instanceof Error) core.app.reportError(error)
  }, [core, error, isMissing])
  return (
    <MessageScreen
      icon={ReportProblemOutlined}
      title={isMissing ? 'Halaman tidak ditemukan' : 'Halaman ini bermasalah'}
      text={isMissing ? 'Alamat ini tidak ada di aplikasi.' : errorText(error)}
    >
      <Box sx={{ display: 'flex', flexWrap: 'wrap', justifyContent: 'center', gap: 1 }}>
        <Button variant="contained" component={Link} to="/" reloadDocument>
          Ke beranda
        </Button>
        {!isMissing && (
          <Button variant="outlined" onClick={() => location.reload()}>
            Muat ulang
          </Button>
        )}
        {!isMissing && (
          <Button
            component={Link}
            to={supportPaths.newReport}
            state={startAfterError(errorText(error))}
          >
            Laporkan
          </Button>
        )}
      </Box>
    </MessageScreen>
  )
}
