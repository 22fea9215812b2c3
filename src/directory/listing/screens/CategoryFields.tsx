/*
 * Lets the owner say what a building is: first one group, then the types within it, and a free
 * suggestion when the group is 'lainnya'. It keeps no state of its own; what is shown comes from
 * the `ProfileForm` passed in, and edits go back through its `set` or `text`. The type block is
 * rendered only once a group is set, because the picker needs one. The order of `types` carries
 * meaning, as the first is the main one, so the list must not be sorted on the way.
 */
import Close from '@mui/icons-material/Close'
import Star from '@mui/icons-material/Star'
import StarBorder from '@mui/icons-material/StarBorder'
import { IconButton, List, ListItem, ListItemText, TextField, Typography } from '@mui/material'
import { directoryCatalog } from '../../../catalog/directory-catalog'
import { SelectField } from '../../../ui/SelectField'
import {
  storeCategoryGroupOptions,
  storeCategoryLabel,
  storeCategoryTypeByCode,
} from '../../categories/store-categories'
import { CheckedChoice } from './CheckedChoice'
import type { ProfileForm } from './DirectoryProfileScreen'
import { TypePickerButton } from './TypePickerButton'

const { limits } = directoryCatalog.storeCategories

/** What the building is. */
export function CategoryFields({ form }: { form: ProfileForm }) {
  // `extraTypes` is edited elsewhere, in ExtraTypes, but is read here because a change of group
  // can make some of its codes invalid.
  const { values, set, checked } = form
  const { group, types, extraTypes } = values
  const chooseGroup = (next: string) => {
    // Choosing the same group again has to stop here, or the `set` below would empty the types
    // already picked.
    if (next === group) return
    // A code for which the lookup finds no type gives undefined, which differs from `next`, so it
    // counts as other and is kept.
    const isOther = (code: string) => storeCategoryTypeByCode(code)?.group !== next
    // The old types belong to the old group and are dropped. Extra types must come from other
    // groups, so those of the new group go too: with extras a (group X) and b (group Y), a change
    // to Y leaves only a. One `set` does it, so the form does not stand between the two states.
    set({ group: next, types: [], extraTypes: extraTypes.filter(isOther) })
  }
  return (
    <>
      <SelectField
        label="Kategori usaha"
        prompt="Pilih kategori"
        options={storeCategoryGroupOptions}
        value={group ?? ''}
        onChange={({ target }) => chooseGroup(target.value)}
        testId="pp-group"
        {...checked('group', false)}
      />
      {group && (
        <CheckedChoice {...checked('types', false)}>
          <Typography sx={{ fontWeight: 600 }}>Jenis usaha</Typography>
          <Typography variant="body2" color="textSecondary">
            {types.length < 2
              ? 'Boleh lebih dari satu.'
              : 'Yang pertama tampil di kartu. Ketuk ★ untuk menjadikan utama.'}
          </Typography>
          <ChosenTypes types={types} onChange={(next) => set({ types: next })} />
          <TypePickerButton
            group={group}
            types={types}
            onPick={(picked) => set({ types: picked })}
            testId="pp-pick-types"
          >
            {types.length === 0 ? 'Pilih jenis usaha' : 'Ubah jenis usaha'}
          </TypePickerButton>
        </CheckedChoice>
      )}
      {group === 'lainnya' && (
        <TextField
          label="Usulan kategori"
          slotProps={{
            htmlInput: {
              maxLength: limits.categorySuggestionMax,
              'data-testid': 'pp-suggestion',
            },
          }}
          {...form.text('categorySuggestion', {
            help: 'Tulis jenis usaha Anda, Dravio akan menambahkannya ke daftar',
          })}
        />
      )}
    </>
  )
}

interface ChosenTypesProps {
  /**
   * Codes in the order they were ranked; they serve as React keys, so a code may stand here only
   * once.
   */
  types: readonly string[]
  /**
   * Gets the complete new list, not just the code that was tapped.
   */
  onChange: (types: string[]) => void
}

/** The first stands on the card. */
const ChosenTypes = ({ types, onChange }: ChosenTypesProps) => (
  <List disablePadding>
    {types.map((code, index) => {
      // Both buttons build on this. With a, b, c, the star on c gives c, a, b, while removing a
      // gives b, c and so makes b the main type. Removing the last one gives an empty list, which
      // is allowed here.
      const others = types.filter((other) => other !== code)
      return (
        <ListItem key={code} disableGutters data-testid={`pp-type-${code}`}>
          <ListItemText
            primary={storeCategoryLabel(code)}
            secondary={index === 0 && 'Utama (tampil di kartu)'}
          />
          {index === 0 ? (
            <Star color="primary" titleAccess="Utama" sx={{ m: 1.5 }} />
          ) : (
            <IconButton
              aria-label="Jadikan utama"
              onClick={() => onChange([code, ...others])}
              data-testid={`pp-main-${code}`}
            >
              <StarBorder />
            </IconButton>
          )}
          <IconButton aria-label="Hapus" onClick={() => onChange(others)} edge="end">
            <Close />
          </IconButton>
        </ListItem>
      )
    })}
  </List>
)
