/*
 * Edits one role, or makes a new one when the route has no id. The core's roleForm delivers the
 * position, the rights held and the rights to choose from; RoleFields keeps only the position and
 * the boxes that were tapped. heldWith lays the taps over the loaded rights, both for drawing the
 * checkboxes and for the full list that is sent on saving.
 */
import {
  Button,
  Card,
  Checkbox,
  List,
  ListItemButton,
  ListItemIcon,
  ListItemText,
  Typography,
} from '@mui/material'
import { useParams } from 'react-router'
import { useFreshCore } from '../../../ui/core'
import { useForm } from '../../../ui/form'
import { Loaded } from '../../../ui/Loaded'
import { Page, useGoBack } from '../../../ui/Page'
import { PageForm } from '../../../ui/PageForm'
import { SelectField } from '../../../ui/SelectField'
import type { RoleForm } from '../role-views'

/**
 * The save button sits in the page header, outside the form element, and submits it through this
 * id. Button and PageForm must use the same one.
 */
const formId = 'role'

export function Component() {
  const { id } = useParams()
  const role = useFreshCore((core) => core.staff.roleForm, id)
  return (
    <Page
      title={role.data?.title ?? 'Peran'}
      width={760}
      actions={
        <Button type="submit" form={formId} data-testid="role-save">
          Simpan
        </Button>
      }
    >
      <Loaded from={role}>{(view) => <RoleFields id={id} view={view} />}</Loaded>
    </Page>
  )
}

function RoleFields({ id, view }: { id: string | undefined; view: RoleForm }) {
  const goBack = useGoBack()
  // A tap wins over the loaded right, and ?? lets a tapped false count. With a loaded, tapping b
  // on gives a and b; tapping a off gives nothing. The result keeps the order of the choices.
  const heldWith = (chosen: Record<string, boolean>) =>
    view.choices
      .map(({ key }) => key)
      .filter((key) => chosen[key] ?? view.permissions.includes(key))
  // The draft has a key for each role, and role/new for a new one, so unfinished input doesn't
  // turn up under another role.
  const form = useForm(
    {
      position: view.position,
      // Only what was tapped, so that saving gives back no right that was taken away meanwhile.
      chosen: {} as Record<string, boolean>,
    },
    {
      draft: `role/${id ?? 'new'}`,
      // saveRole replaces the whole list, so the untapped rights must be sent along or the role
      // would lose them.
      save: (core, { position, chosen }) =>
        core.staff.saveRole({ id, position, permissions: heldWith(chosen) }),
      doneText: 'Peran disimpan',
      onSaved: goBack,
    },
  )
  const { chosen } = form.values
  const held = heldWith(chosen)
  return (
    <PageForm form={form} id={formId}>
      <SelectField
        label="Jabatan"
        prompt="Pilih jabatan"
        options={view.positions}
        disabled={view.hasFixedPosition}
        testId="role-position"
        {...form.text('position', {
          check: (code) => !code && 'Pilih jabatan dulu',
          help: view.hasFixedPosition
            ? 'Jabatan peran bawaan tetap. Hak aksesnya bisa disesuaikan.'
            : 'Nama peran mengikuti jabatan (mis. Kasir, Kasir (2)). Jabatan ini yang tampil di Akun Dravio.',
        })}
      />
      {view.note && (
        <Typography color="textSecondary" sx={{ pt: 2 }}>
          {view.note}
        </Typography>
      )}
      <Card sx={{ mt: 2 }}>
        <List disablePadding>
          {view.choices.map(({ key, label, mayGive }) => {
            // A tap stores the opposite of what is shown now, as an explicit true or false, so
            // tapping twice brings back the first state.
            const isHeld = held.includes(key)
            return (
              <li key={key}>
                <ListItemButton
                  role="checkbox"
                  aria-checked={isHeld}
                  // A right can always be taken away.
                  disabled={!mayGive && !isHeld}
                  onClick={() => form.set({ chosen: { ...chosen, [key]: !isHeld } })}
                  data-testid={`perm-${key}`}
                >
                  <ListItemIcon>
                    <Checkbox checked={isHeld} tabIndex={-1} disableRipple inert edge="start" />
                  </ListItemIcon>
                  <ListItemText
                    primary={label}
                    secondary={key}
                    slotProps={{ secondary: { variant: 'caption' } }}
                    sx={{ overflowWrap: 'anywhere' }}
                  />
                </ListItemButton>
              </li>
            )
          })}
        </List>
      </Card>
    </PageForm>
  )
}
