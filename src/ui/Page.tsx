import ArrowBack from '@mui/icons-material/ArrowBack'
import { AppBar, Box, GlobalStyles, IconButton, Toolbar, Typography } from '@mui/material'
import { type ReactNode, useEffect, useRef } from 'react'
import { useLocation, useNavigate } from 'react-router'
import { appIdentity } from '../values/identity'
import { useBottomEdge } from './bottom-edge'
import { MaxWidthBox } from './layout'

interface PageProps {
  title: string
  /** Icon buttons at the end of the title bar. */
  actions?: ReactNode
  /** A list's `AddButton`. A form has its main button in a `BottomBar`. */
  floating?: ReactNode
  width?: number
  /** A first page has nowhere to go back to. */
  first?: boolean
  children: ReactNode
}

export function Page({ title, actions, floating, width = 640, first, children }: PageProps) {
  const goBack = useGoBack()
  const heading = useHeading(useLocation().pathname)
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
          <Typography
            {...heading}
            variant="h6"
            component="h1"
            sx={{
              flex: 1,
              minWidth: '5em',
              py: 1,
              lineHeight: 1.25,
              overflowWrap: 'anywhere',
              outline: 'none',
            }}
          >
            {title}
          </Typography>
          {actions}
        </Toolbar>
      </AppBar>
      <PageMain width={width} floating={floating}>
        {children}
      </PageMain>
    </Box>
  )
}

interface PageMainProps {
  width: number
  floating?: ReactNode
  children: ReactNode
}

/** What stands below the title bar. */
export const PageMain = ({ width, floating, children }: PageMainProps) => (
  <Box
    component="main"
    sx={{
      flex: 1,
      display: 'flex',
      flexDirection: 'column',
      // Between a list and its button.
      gap: 2,
      p: 2,
      pb: 3,
      // What is short fills the page, so that its button stands at the bottom edge as well.
      '& > :has(> form, > section, > [data-bar])': {
        flex: 1,
        display: 'flex',
        flexDirection: 'column',
      },
    }}
  >
    <GlobalStyles styles={betweenBars} />
    <MaxWidthBox width={width}>{children}</MaxWidthBox>
    {floating}
  </Box>
)

// A field that gets the focus is scrolled out from under the bars.
const betweenBars = {
  html: { scrollPadding: '72px 0 max(96px, var(--bottom-bar, 0px) + 16px)' },
}

/** One main action a page, always within the thumb's reach. The last child of the page's form. */
export function BottomBar({ children }: { children: ReactNode }) {
  const bar = useRef<HTMLDivElement>(null)
  useBottomEdge(bar)
  return (
    <Box
      ref={bar}
      data-bar=""
      sx={{
        // The bar of what the page shows takes the place of the page's own.
        '*:has([data-bar]) ~ &': { display: 'none' },
        position: 'sticky',
        bottom: 'var(--home-tabs, 0px)',
        zIndex: 'appBar',
        mt: 'auto',
        mx: -2,
        mb: -3,
        px: 2,
        pt: 1.5,
        pb: 'calc(12px + env(safe-area-inset-bottom))',
        bgcolor: 'background.default',
        borderTop: 1,
        borderColor: 'divider',
        // A phone on its side with its keyboard open has no room for more than the field.
        '@media (max-height: 300px)': { position: 'static' },
      }}
    >
      {children}
    </Box>
  )
}

/** Says above a main button why it can't be pressed yet. */
export const MissingText = ({ children }: { children: string | false | undefined }) =>
  children && (
    <Typography variant="body2" color="textSecondary" sx={{ pb: 1, textAlign: 'center' }}>
      {children}
    </Typography>
  )

/** Screen readers tell which page has opened. A field that waits for letters keeps the focus. */
export function useHeading(page: string) {
  const ref = useRef<HTMLHeadingElement>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each page
  useEffect(() => {
    const isTyping = document.activeElement?.matches('input, textarea, select')
    if (!isTyping) ref.current?.focus({ preventScroll: true })
  }, [page])
  return { ref, tabIndex: -1 }
}

/** Back to where the user came from, or home when the page was opened by a link. */
export function useGoBack() {
  const navigate = useNavigate()
  const isHere = useIsHere()
  const { key } = useLocation()
  return () => {
    if (!isHere()) return
    if (key === 'default') navigate('/', { replace: true })
    else navigate(-1)
  }
}

/** Who left the page while it was saving is led nowhere any more. */
export function useIsHere() {
  const { key } = useLocation()
  return () => (history.state?.key ?? 'default') === key
}
