/*
 * Builds the Material UI theme from a light and a dark palette, and teaches the library's types
 * the extra colours in them. Component styles name these colours through CSS variables, so a
 * change of colour scheme needs no new styles. The type declarations, the palettes and the
 * variable names must agree: a colour added to one has to be added to the others.
 */
import { createTheme, type PaletteColor, type PaletteColorOptions } from '@mui/material/styles'
import type { brandPalette } from './brand-palette'

/**
 * Declared but not defined here: a global of this name has to exist when the module runs, or
 * `createTheme` below fails with a ReferenceError.
 */
declare const BRAND_PALETTE: Record<'light' | 'dark', ReturnType<typeof brandPalette>>

declare module '@mui/material/styles' {
  interface Palette extends Containers<PaletteColor> {
    outline: string
  }
  interface PaletteOptions extends Partial<Containers<PaletteColorOptions>> {
    outline?: string
  }
}

/**
 * Lets a Chip take a container name as its `color`; other components still refuse it at compile
 * time.
 */
declare module '@mui/material/Chip' {
  interface ChipPropsColorOverrides extends Containers<true> {}
}

/** Quiet fills with the colour that is drawn on them. */
interface Containers<Color> {
  primaryContainer: Color
  secondaryContainer: Color
  tertiaryContainer: Color
  errorContainer: Color
}

/**
 * In em. Twice in the shrunk label below it keeps the last line centred on the field's top border.
 * Two lines are 2.4em high, of which the negative margin leaves 1.2em in the layout, so the border
 * lies at 1.2em. The shift is 0.6em - 0.75em = -0.15em and the scaled label is 1.8em high, so it
 * ends at 1.65em, half a scaled line below the border. One line ends up the same way, from -0.45em
 * to 0.45em around a border at 0.
 */
const LABEL_LINE = 1.2

const outline = 'var(--mui-palette-outline)'
/**
 * Fill and text colour come as a pair, so text stays readable in both schemes. The palette entry
 * must hold both `main` and `contrastText`.
 */
const container = (name: keyof Containers<unknown>) => ({
  backgroundColor: `var(--mui-palette-${name}-main)`,
  color: `var(--mui-palette-${name}-contrastText)`,
})

/**
 * The button radius of 26 is half the minimum height of 52: a button of one line gets round ends,
 * and a taller one keeps the same corners.
 */
export const appTheme = createTheme({
  cssVariables: { colorSchemeSelector: 'data' },
  colorSchemes: {
    light: { palette: BRAND_PALETTE.light },
    dark: { palette: BRAND_PALETTE.dark },
  },
  shape: { borderRadius: 12 },
  focusVisible: { outlineWidth: 3 },
  typography: {
    fontFamily: 'Roboto, system-ui, sans-serif',
    button: { textTransform: 'none', fontWeight: 600 },
  },
  components: {
    MuiButton: {
      defaultProps: { disableElevation: true },
      styleOverrides: {
        root: { borderRadius: 26, lineHeight: 1.25 },
        contained: { minWidth: 64, minHeight: 52, fontSize: '1rem' },
        outlined: { minWidth: 64, minHeight: 52, fontSize: '1rem', borderColor: outline },
        text: { minHeight: 48 },
      },
    },
    MuiIconButton: { styleOverrides: { root: { minWidth: 48, minHeight: 48 } } },
    MuiCard: {
      defaultProps: { variant: 'outlined' },
      styleOverrides: { root: { borderRadius: 16 } },
    },
    MuiDialog: {
      styleOverrides: {
        // With CSS variables on, `theme.vars` gives a reference that follows the scheme, where
        // `theme.palette` would give a fixed colour.
        paper: ({ theme }) => ({
          borderRadius: 16,
          border: `1px solid ${(theme.vars ?? theme).palette.divider}`,
        }),
      },
    },
    // By night a grey veil over dialogs and sheets would take the contrast from their outlines.
    MuiPaper: { styleOverrides: { root: { backgroundImage: 'none' } } },
    // With large letters what stands at the end of a row comes below its text.
    MuiListItem: {
      styleOverrides: {
        root: {
          '&:has(> .MuiListItemText-root + *)': { flexWrap: 'wrap' },
          '& > .MuiListItemText-root:not(:last-child)': { flex: '1 1 min(7rem, 100% - 4rem)' },
          '& > .MuiListItemText-root + *': { marginLeft: 'auto' },
        },
      },
    },
    MuiListItemButton: { styleOverrides: { root: { minHeight: 56 } } },
    MuiTextField: { defaultProps: { fullWidth: true } },
    // A long label takes a second line: in the middle of an empty field, and above a filled one,
    // which moves down for it.
    MuiInputLabel: {
      styleOverrides: {
        outlined: {
          width: 'max-content',
          whiteSpace: 'normal',
          lineHeight: LABEL_LINE,
          transform: 'translate(14px, calc(0.72em + 16.5px - 50%))',
          '&.MuiInputLabel-shrink': {
            position: 'relative',
            marginBottom: `-${LABEL_LINE}em`,
            transform: `translate(14px, calc(25% - ${0.625 * LABEL_LINE}em)) scale(0.75)`,
          },
        },
      },
    },
    MuiOutlinedInput: {
      styleOverrides: {
        root: {
          '&:not(.Mui-focused, .Mui-error, .Mui-disabled) .MuiOutlinedInput-notchedOutline': {
            borderColor: outline,
          },
        },
      },
    },
    MuiSwitch: { styleOverrides: { track: { backgroundColor: outline } } },
    // Sizes that hold letters or icons grow with them.
    MuiAvatar: {
      styleOverrides: {
        root: { width: '2.5rem', height: '2.5rem' },
        colorDefault: container('primaryContainer'),
      },
    },
    MuiListItemAvatar: { styleOverrides: { root: { minWidth: '3.5rem' } } },
    MuiListItemIcon: { styleOverrides: { root: { minWidth: '2.25rem' } } },
    MuiAlert: {
      styleOverrides: {
        root: {
          variants: [
            {
              props: { severity: 'info' },
              style: { ...container('tertiaryContainer'), '.MuiAlert-icon': { color: 'inherit' } },
            },
          ],
        },
      },
    },
  },
})
