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
import { useState } from 'react'
import { useParams } from 'react-router'
import { useAction, useFreshCore } from '../../../ui/core'
import { useForm } from '../../../ui/form'
import { Loaded } from '../../../ui/Loaded'
import { Page, useGoBack } from '../../../ui/Page'
import { SelectField } from '../../../ui/SelectField'
import type { RoleForm } from '../role-views'

const formId = 'role'

export function Component() {
  const { id } = useParams()
  const role = useFreshCore((core) => core.staff.roleForm, id)
  const save = useAction((core) => core.staff.saveRole, 'Peran disimpan')
  const goBack = useGoBack()
  return (
    <Page
      title={role.data?.title ?? 'Peran'}
      width={760}
      actions={
        <Button type="submit" form={formId} disabled={save.busy} data-testid="role-save">
          Simpan
        </Button>
      }
    >
      <Loaded from={role}>
        {(view) => (
          <RoleFields
            view={view}
            onSave={async (values) => {
              if (await save.run({ id, ...values })) goBack()
            }}
          />
        )}
      </Loaded>
    </Page>
  )
}

interface RoleFieldsProps {
  view: RoleForm
  onSave: (values: { position: string; permissions: string[] }) => void
}

function RoleFields({ view, onSave }: RoleFieldsProps) {
  const form = useForm({ position: view.position })
  // Only what was tapped, so that saving gives back no right that was taken away meanwhile.
  const [chosen, setChosen] = useState<Record<string, boolean>>({})
  const isHeld = (key: string) => chosen[key] ?? view.permissions.includes(key)
  const permissions = view.choices.map(({ key }) => key).filter(isHeld)
  return (
    <form
      id={formId}
      noValidate
      onSubmit={form.submit(({ position }) => onSave({ position, permissions }))}
    >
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
            const held = isHeld(key)
            return (
              <ListItemButton
                key={key}
                role="checkbox"
                aria-checked={held}
                // A right can always be taken away.
                disabled={!mayGive && !held}
                onClick={() => setChosen((old) => ({ ...old, [key]: !held }))}
                data-testid={`perm-${key}`}
              >
                <ListItemIcon>
                  <Checkbox checked={held} tabIndex={-1} disableRipple inert edge="start" />
                </ListItemIcon>
                <ListItemText
                  primary={label}
                  secondary={key}
                  slotProps={{ secondary: { variant: 'caption' } }}
                />
              </ListItemButton>
            )
          })}
        </List>
      </Card>
    </form>
  )
}
