/*
 * Lets the owner add types from other groups to the building's main ones. Chips show what is
 * chosen, and a sheet opens to pick more; both hand a complete new list to `change`, which puts it
 * into the form. Only whether the sheet is open is kept here.
 */
import { Typography } from '@mui/material'
import { useState } from 'react'
import { directoryCatalog } from '../../../catalog/directory-catalog'
import { PaddedSectionTitle } from '../../../ui/rows'
import { BusinessTypePickerSheet } from '../../categories/screens/BusinessTypePickerSheet'
import { storeCategoryLabel, storeCategoryTypeByCode } from '../../categories/store-categories'
import { CheckedChoice } from './CheckedChoice'
import { ChosenChips } from './ChosenChips'
import type { ProfileForm } from './DirectoryProfileScreen'

/**
 * The same limit stands in the hint, in the title of the sheet and in its `most`, so the texts
 * cannot drift from what the sheet is given.
 */
const most = directoryCatalog.storeCategories.limits.extraTypesMax

/** What else the house offers, out of other groups. */
export function ExtraTypes({ form }: { form: ProfileForm }) {
  const { group, extraTypes } = form.values
  const [isPicking, setPicking] = useState(false)
  // Leaves out the building's own group, whose types are chosen in CategoryFields, and 'lainnya'.
  // If the group is X, a type of Y is offered, one of X is not. CategoryFields keeps the same rule
  // when the group changes later.
  const isOffered = (code: string) => {
    const type = storeCategoryTypeByCode(code)
    return type?.group !== group && type?.group !== 'lainnya'
  }
  // Replaces the whole list, so callers pass the codes that stay as well.
  const change = (next: string[]) => form.set({ extraTypes: next })
  return (
    <CheckedChoice {...form.checked('extraTypes', false)}>
      <PaddedSectionTitle>Juga melayani</PaddedSectionTitle>
      <Typography variant="body2" color="textSecondary" gutterBottom>
        Jenis usaha dari kelompok lain, maks. {most} (mis. laundry + cuci motor).
      </Typography>
      <ChosenChips
        chosen={extraTypes.map((code) => ({ value: code, label: storeCategoryLabel(code) }))}
        onRemove={(code) => change(extraTypes.filter((other) => other !== code))}
        testId="pp-extra"
        add={{ label: 'Tambah', onClick: () => setPicking(true), testId: 'pp-pick-extra' }}
      />
      {isPicking && (
        <BusinessTypePickerSheet
          title={`Juga melayani (maks. ${most}, kelompok lain)`}
          businessTypeFilter={isOffered}
          chosen={extraTypes}
          most={most}
          onPick={change}
          onClose={() => setPicking(false)}
        />
      )}
    </CheckedChoice>
  )
}
