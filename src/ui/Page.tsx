import ArrowBack from '@mui/icons-material/ArrowBack'
import { AppBar, Box, IconButton, Toolbar, Typography } from '@mui/material'
import { type ReactNode, useEffect } from 'react'
import { useLocation, useNavigate } from 'react-router'
import { appIdentity } from '../values/identity'
import { MaxWidthBox } from './layout'

interface PageProps {
  title: string
  /** Icon buttons at the end of the title bar. */
  actions?: ReactNode
  /** The main button of the page, always within the thumb's reach. */
  floating?: ReactNode
  width?: number
  /** A first page has nowhere to go back to. */
  first?: boolean
  children: ReactNode
}

export function Page({ title, actions, floating, width = 640, first, children }: PageProps) {
  const goBack = useGoBack()
  useEffect(() => {
    document.title = first ? title : `${title} · ${appIdentity.productName}`
  }, [title, first])
  return (
    <Box sx={{ minHeight: '100dvh', display: 'flex', flexDirection: 'column' }}>
      <AppBar
        position="sticky"
        color="transparent"
        elevation={0}
        sx={{ bgcolor: 'background.default' }}
      >
        <Toolbar sx={{ gap: 1, px: { xs: 1 }, flexWrap: 'wrap', justifyContent: 'flex-end' }}>
          {first ? (
            <Box sx={{ width: 8 }} />
          ) : (
            <IconButton aria-label="Kembali" onClick={goBack}>
              <ArrowBack />
            </IconButton>
          )}
          <Typography variant="h6" component="h1" noWrap sx={{ flex: 1, minWidth: '5em' }}>
            {title}
          </Typography>
          {actions}
        </Toolbar>
      </AppBar>
      <Box
        component="main"
        sx={{ flex: 1, display: 'flex', flexDirection: 'column', p: 2, pb: floating ? 12 : 3 }}
      >
        <MaxWidthBox width={width}>{children}</MaxWidthBox>
      </Box>
      {floating && (
        <Box
          sx={{
            position: 'fixed',
            right: 16,
            bottom: 'calc(16px + env(safe-area-inset-bottom))',
            zIndex: 'fab',
          }}
        >
          {floating}
        </Box>
      )}
    </Box>
  )
}

/** Back to where the user came from, or home when the page was opened by a link. */
export function useGoBack() {
  const navigate = useNavigate()
  const { key } = useLocation()
  return () => {
    // Who left the page while it was saving has gone back already.
    if ((history.state?.key ?? 'default') !== key) return
    if (key === 'default') navigate('/', { replace: true })
    else navigate(-1)
  }
}
