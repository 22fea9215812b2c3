import { Alert, Button, Stack, type SvgIcon, Typography } from '@mui/material'
import { type Theme, ThemeProvider } from '@mui/material/styles'
import { type ReactNode, useEffect } from 'react'
import { useBlocker } from 'react-router'
import { askConfirmation } from './confirm'
import type { Form } from './form'
import { BottomBar, MissingText } from './Page'

interface PageFormProps {
  form: Form
  /** What the button will do: "Simpan 14 kamar" */
  submit?: string
  /** Of the button while it does that. */
  busyText?: string
  icon?: typeof SvgIcon
  testId?: string
  /** What has to be done before there is anything to save: "Pilih kamar dulu" */
  missing?: string | false
  /** While the answer to the last save stands there. */
  disabled?: boolean
  /** Why this person may look, but not save. */
  locked?: string | false
  spacing?: number
  /** For a button in the title bar, in place of the one at the bottom edge. */
  id?: string
  children: ReactNode
}

/** A form that fills its page, with its button at the bottom edge. */
export function PageForm({ form, id, spacing = 0, locked, children, ...button }: PageFormProps) {
  useQuestionBeforeLeaving(form)
  return (
    <Stack component="form" id={id} {...form.props} sx={{ flex: 1 }}>
      {locked && (
        <Typography color="textSecondary" sx={{ pb: 3 }}>
          {locked}
        </Typography>
      )}
      {form.isRestored && (
        <Alert
          severity="info"
          sx={{ mb: 2, alignItems: 'center' }}
          action={<Button onClick={form.reset}>Buang</Button>}
        >
          Isian tadi belum disimpan.
        </Alert>
      )}
      <Stack
        spacing={spacing}
        sx={{ pt: 1, pb: 3, ...(locked && { '--mui-palette-action-disabledOpacity': 0.8 }) }}
      >
        {locked ? <ThemeProvider theme={lockedTheme}>{children}</ThemeProvider> : children}
      </Stack>
      {!locked && button.submit && <SaveBar form={form} {...button} />}
    </Stack>
  )
}

type SaveBarProps = Pick<
  PageFormProps,
  'form' | 'submit' | 'busyText' | 'icon' | 'testId' | 'missing' | 'disabled'
>

const SaveBar = ({
  form,
  submit,
  busyText = 'Menyimpan…',
  icon: Icon,
  testId,
  missing,
  disabled,
}: SaveBarProps) => (
  <BottomBar>
    <MissingText>{missing}</MissingText>
    <Button
      type="submit"
      variant="contained"
      fullWidth
      startIcon={Icon && <Icon />}
      disabled={Boolean(missing) || disabled || form.busy}
      data-testid={testId}
    >
      {form.busy ? busyText : submit}
    </Button>
  </BottomBar>
)

/** A page that is opened from here comes back to what was typed; only the way back leaves it. */
function useQuestionBeforeLeaving(form: Form) {
  const blocker = useBlocker(({ historyAction }) => historyAction !== 'PUSH' && form.hasUnsaved())
  const ask = async () => {
    const leave = await askConfirmation({
      title: 'Buang isian yang belum disimpan?',
      yes: 'Buang',
      no: 'Lanjut mengisi',
      testId: 'form-leave',
    })
    if (!leave) return blocker.reset?.()
    form.finish()
    blocker.proceed?.()
  }
  // biome-ignore lint/correctness/useExhaustiveDependencies: asked once each time
  useEffect(() => {
    if (blocker.state === 'blocked') ask()
  }, [blocker.state])
}

const controls = [
  'MuiTextField',
  'MuiFormControlLabel',
  'MuiChip',
  'MuiButton',
  'MuiIconButton',
  'MuiListItemButton',
] as const

/** Every control of the form at once, also those that a later form brings. */
const lockedTheme = (theme: Theme): Theme => {
  const components = Object.fromEntries(
    controls.map((name) => {
      const { defaultProps, ...rest } = theme.components?.[name] ?? {}
      return [name, { ...rest, defaultProps: { ...defaultProps, disabled: true } }]
    }),
  )
  return { ...theme, components: { ...theme.components, ...components } }
}
