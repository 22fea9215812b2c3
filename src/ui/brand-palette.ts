import { argbFromHex, Hct, hexFromArgb, SchemeTonalSpot } from '@material/material-color-utilities'
import { appIdentity } from '../values/identity'

/**
 * All colours follow from the brand colour, so that light and dark always match. The build works
 * them out, which spares the phone the colour science.
 */
export function brandPalette(dark: boolean) {
  const scheme = new SchemeTonalSpot(Hct.fromInt(argbFromHex(appIdentity.brandColor)), dark, 0)
  const color = hexFromArgb
  const pair = (main: number, contrastText: number) => ({
    main: color(main),
    contrastText: color(contrastText),
  })
  return {
    primary: pair(scheme.primary, scheme.onPrimary),
    secondary: pair(scheme.secondary, scheme.onSecondary),
    error: pair(scheme.error, scheme.onError),
    warning: dark ? { main: '#FCD34D' } : { main: '#92400E' },
    success: dark ? { main: '#6EE7B7' } : { main: '#047857' },
    info: dark ? { main: '#93C5FD' } : { main: '#1D4ED8' },
    primaryContainer: pair(scheme.primaryContainer, scheme.onPrimaryContainer),
    secondaryContainer: pair(scheme.secondaryContainer, scheme.onSecondaryContainer),
    tertiaryContainer: pair(scheme.tertiaryContainer, scheme.onTertiaryContainer),
    errorContainer: pair(scheme.errorContainer, scheme.onErrorContainer),
    background: {
      default: color(scheme.surface),
      paper: color(dark ? scheme.surfaceContainerHigh : scheme.surfaceContainerLowest),
    },
    text: {
      primary: color(scheme.onSurface),
      secondary: color(scheme.onSurfaceVariant),
      // Who may only look still has to read it.
      disabled: color(scheme.onSurfaceVariant),
    },
    /** Quiet lines between things. What tells where a control is takes `outline`. */
    divider: color(scheme.outlineVariant),
    outline: color(scheme.outline),
  }
}
