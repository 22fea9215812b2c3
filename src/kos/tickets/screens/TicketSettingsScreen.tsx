/*
 * Edits the response target of each urgency and which categories tenants are offered on their
 * link. The stored settings become the first values of one form, each field or switch puts a
 * changed copy back with set, and saving sends the whole to saveSettings. Urgencies and categories
 * come from the module catalog, so the rows follow its order. The targets stay text as typed, and
 * targetProblem judges them on each render.
 */
import Check from '@mui/icons-material/Check'
import { Box, InputAdornment, Stack, TextField } from '@mui/material'
import { moduleCatalog } from '../../../catalog/module-catalog'
import { SwitchRow } from '../../../ui/choice-rows'
import { useFreshCore } from '../../../ui/core'
import { useForm } from '../../../ui/form'
import { Loaded } from '../../../ui/Loaded'
import { Page } from '../../../ui/Page'
import { PageForm } from '../../../ui/PageForm'
import { PaddedSectionTitle } from '../../../ui/rows'
import { targetProblem } from '../target-hours'
import type { TicketSettings } from '../ticket-settings'
import { ticketCategoryIcon } from './ticket-icons'

const { ticketUrgencies, ticketCategories } = moduleCatalog.kos

export function Component() {
  const settings = useFreshCore((core) => core.tickets.settings)
  return (
    <Page title="Pengaturan gangguan" width={720}>
      <Loaded from={settings}>{(stored) => <SettingsForm stored={stored} />}</Loaded>
    </Page>
  )
}

function SettingsForm({ stored }: { stored: TicketSettings }) {
  const form = useForm(stored, {
    draft: 'ticket-settings',
    save: (core, typed) => core.tickets.saveSettings(typed),
    doneText: 'Tersimpan',
  })
  const { values, set } = form
  // hours holds the typed text under the code of its urgency. categoriesOff lists what is switched
  // off, so a category that is not named in it is on.
  const { hours, categoriesOff } = values
  // Builds a new list and leaves the old one untouched. With ['AC'], switching GAS off gives
  // ['AC', 'GAS'], and switching AC on again gives ['GAS']. A code does not get in twice, as its
  // switch can be turned off only while the code is not in the list.
  const offer = (code: string, isOn: boolean) =>
    set({
      categoriesOff: isOn ? categoriesOff.filter((off) => off !== code) : [...categoriesOff, code],
    })
  // A change in one target copies the others, because set gets the hours as a whole. The field
  // takes text, not a number, so that a comma as in 1,5 can be typed; targetProblem gives false
  // when the text will do.
  return (
    <PageForm form={form} submit="Simpan" icon={Check} testId="ticket-settings-save">
      <PaddedSectionTitle>Target respons (jam)</PaddedSectionTitle>
      <Stack spacing={2}>
        {ticketUrgencies.map(({ code, label }) => (
          <TextField
            key={code}
            label={label}
            value={hours[code]}
            onChange={({ target }) => set({ hours: { ...hours, [code]: target.value } })}
            slotProps={{
              input: { endAdornment: <InputAdornment position="end">jam</InputAdornment> },
              htmlInput: { inputMode: 'decimal', maxLength: 6, 'data-testid': `target-${code}` },
            }}
            {...form.checked(code, targetProblem(hours[code]))}
          />
        ))}
      </Stack>
      <PaddedSectionTitle>Jenis gangguan di tautan penghuni</PaddedSectionTitle>
      {ticketCategories.map(({ code, label }) => (
        <CategorySwitch
          key={code}
          code={code}
          label={label}
          isOn={!categoriesOff.includes(code)}
          onChange={(isOn) => offer(code, isOn)}
        />
      ))}
    </PageForm>
  )
}

interface CategorySwitchProps {
  code: string
  label: string
  isOn: boolean
  onChange: (isOn: boolean) => void
}

/**
 * The icon stands outside the switch row, and the rule for the label lets that row fill the rest
 * of the width.
 */
function CategorySwitch({ code, label, isOn, onChange }: CategorySwitchProps) {
  // The capital letter is needed: JSX takes a name in small letters for an HTML element.
  const Icon = ticketCategoryIcon(code)
  return (
    <Box sx={{ display: 'flex', alignItems: 'center', gap: 2, '& > label': { flex: 1 } }}>
      <Icon color="action" />
      <SwitchRow label={label} checked={isOn} onChange={onChange} testId={`cat-on-${code}`} />
    </Box>
  )
}
