/*
 * Collects who moves in: the holder, either picked from existing tenants or typed as name and
 * phone, then other occupants, couple and pets. A customerId in the form means a picked holder and
 * shows a row; without one the fields for a new person appear. One picker sheet serves both holder
 * and others, and local state remembers for whom it was opened. The rest is kept in the shared
 * form, and its summary stands on the folded section.
 */
import { Button, Card, ListItem, ListItemText, Stack, TextField } from '@mui/material'
import { useState } from 'react'
import { ChoiceChip } from '../../../../ui/ChoiceChip'
import { required } from '../../../../ui/form'
import { PaddedSectionTitle } from '../../../../ui/rows'
import { capitalizeFirst } from '../../../../values/letter-case'
import type { NewLeaseForm } from '../../../leases/new-lease-form'
import { TenantPickerSheet } from '../../../tenants/screens/TenantPickerSheet'
import { FoldedSection } from './FoldedSection'
import { RuleWarnings } from './RuleWarnings'
import type { Person, TypedLease } from './typed-lease'
import type { LeaseForm } from './use-new-lease-form'

interface PartProps {
  form: LeaseForm
  start: NewLeaseForm
}

/**
 * Counts only the added occupants, not the holder. At three the add button disappears.
 */
const MOST_OTHERS = 3

/** Who moves in, and whether the house allows it. */
export function PeopleFields({ form, start }: PartProps) {
  const { values, set } = form
  const { customerId, occupants, name } = values
  // Says whom the open sheet is picking for; undefined means it is closed.
  const [picking, setPicking] = useState<'holder' | 'other'>()
  // Keeps each person in one place only. A new holder who was among the others is taken out of
  // them, and someone picked twice as an extra is moved to the end instead of listed twice.
  const pick = (person: Person) => {
    const others = occupants.filter(({ id }) => id !== person.id)
    // Sets holder, name and others in one go, so the same person never stands in both places
    // between updates.
    if (picking === 'holder') set({ customerId: person.id, name: person.name, occupants: others })
    else if (person.id !== customerId) set({ occupants: [...others, person] })
    // Closes the sheet in every case, also when the current holder was picked as an extra and
    // nothing changed.
    setPicking(undefined)
  }
  return (
    <>
      <PaddedSectionTitle>Penghuni</PaddedSectionTitle>
      {customerId ? (
        <PersonRow
          name={name}
          part="Penanggung (nama di kontrak)"
          action={!start.booking && 'Ganti'}
          onAction={() => set({ customerId: null })}
          testId="lease-holder"
        />
      ) : (
        <NewHolderFields form={form} />
      )}
      {!customerId && start.canPickTenants && (
        <Button
          onClick={() => setPicking('holder')}
          data-testid="lease-pick-holder"
          sx={{ alignSelf: 'flex-start' }}
        >
          Pilih penghuni yang sudah ada
        </Button>
      )}
      <Card sx={{ mt: 1 }}>
        <FoldedSection
          title="Penghuni tambahan & hal lain"
          summary={companyText(values)}
          testId="lease-others"
        >
          {occupants.map((person) => (
            <PersonRow
              key={person.id}
              name={person.name}
              part="Penghuni tambahan"
              action="Hapus"
              onAction={() => set({ occupants: occupants.filter(({ id }) => id !== person.id) })}
              testId={`lease-extra-${person.id}`}
            />
          ))}
          {start.canPickTenants && occupants.length < MOST_OTHERS && (
            <Button onClick={() => setPicking('other')} data-testid="lease-add-extra">
              Tambah penghuni di kamar ini
            </Button>
          )}
          <CoupleAndPets form={form} start={start} />
        </FoldedSection>
      </Card>
      <RuleWarnings form={form} />
      {picking && (
        <TenantPickerSheet
          onPick={(id, name) => pick({ id, name })}
          onClose={() => setPicking(undefined)}
        />
      )}
    </>
  )
}

/**
 * Both fields are required, but they are mounted only while no existing tenant is chosen as
 * holder.
 */
const NewHolderFields = ({ form }: Pick<PartProps, 'form'>) => (
  <Stack spacing={2}>
    <TextField
      label="Nama penanggung"
      autoCapitalize="words"
      autoComplete="off"
      slotProps={{ htmlInput: { 'data-testid': 'lease-name', maxLength: 240 } }}
      {...form.text('name', { check: required })}
    />
    <TextField
      label="No. HP (WA)"
      type="tel"
      autoComplete="off"
      slotProps={{ htmlInput: { 'data-testid': 'lease-phone', maxLength: 60 } }}
      {...form.text('phone', { check: required })}
    />
  </Stack>
)

interface PersonRowProps {
  name: string
  part: string
  /**
   * False leaves out the button. The holder's row uses this for a lease made from a booking, whose
   * holder can't be changed here.
   */
  action: string | false
  onAction: () => void
  testId: string
}

const PersonRow = ({ name, part, action, onAction, testId }: PersonRowProps) => (
  <ListItem component="div" disableGutters data-testid={testId}>
    <ListItemText primary={name} secondary={part} />
    {action && <Button onClick={onAction}>{action}</Button>}
  </ListItem>
)

function CoupleAndPets({ form, start }: PartProps) {
  const { isCouple, pets } = form.values
  // Adds the pet's code if it isn't there and removes it if it is, with a new array each time. The
  // codes, not the labels, are stored.
  const toggle = (pet: string) =>
    form.set({ pets: pets.includes(pet) ? pets.filter((one) => one !== pet) : [...pets, pet] })
  return (
    <Stack direction="row" useFlexGap spacing={1} sx={{ flexWrap: 'wrap', pt: 1 }}>
      <ChoiceChip
        label="Pasutri"
        chosen={isCouple}
        onClick={() => form.set({ isCouple: !isCouple })}
        testId="lease-couple"
      />
      {start.petKinds.map(({ code, label }) => (
        <ChoiceChip
          key={code}
          label={`Bawa ${label}`}
          chosen={pets.includes(code)}
          onClick={() => toggle(code)}
          testId={`lease-pet-${code}`}
        />
      ))}
    </Stack>
  )
}

/** "Pasutri, bersama Budi, bawa kucing" */
function companyText({ occupants, isCouple, pets }: TypedLease) {
  // With no extra occupants this is an empty string, which the filter in the next step drops
  // together with a false isCouple.
  const names = occupants.map(({ name }) => name).join(', ')
  const people = [isCouple && 'pasutri', names && `bersama ${names}`].filter(Boolean)
  // Pets are named by their code here, while the chips show the label.
  const animals = pets.length > 0 ? `bawa ${pets.join(', ')}` : 'tanpa hewan'
  // With nobody added and no pets this gives 'Sendiri, tanpa hewan'. The first letter is raised
  // only at the end, because either 'pasutri', 'bersama' or 'sendiri' may come first.
  return capitalizeFirst(`${people.join(', ') || 'sendiri'}, ${animals}`)
}
