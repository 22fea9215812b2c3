/*
 * Adds a staff member or changes an existing one, both on a page of its own and beside the staff
 * list. StaffEditor loads the view, and StaffFields copies its values into a form together with a
 * few fields that exist only here. The chosen role decides which parts are asked: PIN, outlets and
 * the switch for people without a phone. Saving turns the form into a create or an update, and a
 * new person's shift offer comes before the caller hears that all is done.
 */
import PersonAddAlt1 from '@mui/icons-material/PersonAddAlt1'
import SaveOutlined from '@mui/icons-material/SaveOutlined'
import {
  Checkbox,
  FormControlLabel,
  FormGroup,
  FormLabel,
  RadioGroup,
  Stack,
  TextField,
  Typography,
} from '@mui/material'
import { useShiftOffer } from '../../../pos/cash/screens/shift-offer'
import { RadioRow, SwitchRow } from '../../../ui/choice-rows'
import { useFreshCore } from '../../../ui/core'
import { required, useForm } from '../../../ui/form'
import { Loaded } from '../../../ui/Loaded'
import { OptionChips } from '../../../ui/OptionChips'
import { PageForm } from '../../../ui/PageForm'
import { PinField } from '../../../ui/PinField'
import { SelectField } from '../../../ui/SelectField'
import { phoneProblem, pinProblem, usernameProblem } from '../../../values/account-rules'
import type { LocationAccess, StaffForm } from '../staff-views'

interface StaffEditorProps {
  /** Nothing adds somebody new. */
  id: string | undefined
  /**
   * Called last: for a new person only once the shift offer is finished.
   */
  onSaved: () => void
}

export function StaffEditor({ id, onSaved }: StaffEditorProps) {
  // An undefined id goes to the core as it is, and the view that comes back says through isNew how
  // the form should look.
  const staff = useFreshCore((core) => core.staff.form, id)
  return (
    <Loaded from={staff}>{(view) => <StaffFields id={id} view={view} onSaved={onSaved} />}</Loaded>
  )
}

/**
 * The chips appear in this order, and only the help of the chosen one is shown below them. 'ALL'
 * is left out when the view's reachesAll is false.
 */
const accessChoices: { value: LocationAccess; label: string; help: string }[] = [
  {
    value: 'ALL',
    label: 'Semua outlet',
    help: 'Bisa bekerja di semua outlet, termasuk outlet yang dibuat nanti.',
  },
  {
    value: 'SELECTED',
    label: 'Outlet terpilih',
    help: 'Hanya bisa masuk di perangkat outlet yang dicentang.',
  },
  {
    value: 'SINGLE',
    label: 'Satu outlet',
    help: 'Hanya bisa masuk di perangkat outlet ini.',
  },
]

function StaffFields({ id, view, onSaved }: StaffEditorProps & { view: StaffForm }) {
  const { isNew, isSelf, roles, locations } = view
  const offerShifts = useShiftOffer()
  // The PIN fields and withoutPhone are not part of the loaded values; they are added here and so
  // start afresh beside them.
  const form = useForm(
    { ...view.values, pin: '', repeatedPin: '', withoutPhone: false },
    {
      draft: `staff/${id ?? 'new'}`,
      // Uses asksLocations and locationIds, which are declared further down. That works because it
      // runs on submit, after the render has set them. The returned string is a new person's id
      // and reaches onSaved; an update returns undefined.
      save: async (core, typedForm): Promise<string | undefined> => {
        // Takes out the fields that only steer the form. The rest, pin and withoutPhone included,
        // goes to the core.
        const { access, chosenIds, singleId, repeatedPin, ...typed } = typedForm
        // undefined means that outlets weren't asked about, which differs from null, the answer
        // for all outlets.
        const staff = { ...typed, locationIds: asksLocations ? locationIds : undefined }
        if (!id) return core.staff.create(staff)
        await core.staff.update({ id, ...staff })
      },
      doneText: (_, { name }) => (id ? 'Data staf disimpan' : `Staf ${name.trim()} ditambahkan`),
      onSaved: async (newUserId) => {
        // Awaited, because onSaved may take this form off the screen, as it does beside the staff
        // list.
        if (newUserId) await offerShifts(newUserId)
        onSaved()
      },
    },
  )
  const { values, set } = form

  // Stays undefined while no listed role matches the chosen id, hence the optional chaining below.
  const role = roles.find((choice) => choice.id === values.roleId)
  // The switch keeps its value when another role is chosen. Asking the role as well brings the PIN
  // fields back for a role that doesn't allow this.
  const staysAway = Boolean(role?.mayStayAway && values.withoutPhone)
  // The owner isn't asked about outlets, even if the view would ask.
  const asksLocations = view.asksLocations && !role?.isOwner
  // Builds all three answers and picks one by the access: with outlets a and b ticked, SELECTED
  // gives both, SINGLE gives a list of one, and ALL gives null. The ticks survive a switch between
  // the chips.
  const locationIds = {
    ALL: null,
    SELECTED: values.chosenIds,
    SINGLE: [values.singleId],
  }[values.access]

  return (
    <PageForm
      form={form}
      submit={isNew ? 'Tambah staf' : 'Simpan'}
      icon={isNew ? PersonAddAlt1 : SaveOutlined}
      testId="staff-save"
      spacing={2}
    >
      <TextField
        label="Nama"
        placeholder="mis. Budi"
        autoCapitalize="words"
        {...form.text('name', { check: required })}
      />
      <TextField
        label="No. HP (opsional)"
        type="tel"
        placeholder="mis. 0812-3456-7890"
        slotProps={{ htmlInput: { maxLength: 30, 'data-testid': 'staff-phone' } }}
        {...form.text('phone', {
          check: phoneProblem,
          help: 'Untuk Akun Dravio staf. Login tetap dengan PIN.',
        })}
      />
      <TextField
        label="Username"
        placeholder="mis. budi"
        autoCapitalize="none"
        disabled={!isNew}
        slotProps={{ formHelperText: { disabled: false } }}
        {...form.text('username', {
          // Checked only for a new person, since the field is locked afterwards. The text is
          // trimmed and put in lower case first, so ' Budi ' is judged as 'budi'.
          check: (text) => isNew && usernameProblem(text.trim().toLowerCase()),
          help: isNew
            ? 'Huruf kecil/angka, 3–32 karakter. Dipakai saat persetujuan supervisor.'
            : 'Username tidak bisa diubah.',
        })}
      />

      <div>
        <FormLabel id="staff-role">Peran</FormLabel>
        <RadioGroup
          aria-labelledby="staff-role"
          value={values.roleId}
          onChange={(_, roleId) => {
            const chosen = roles.find((choice) => choice.id === roleId)
            // For a new person, choosing a role also resets the access to what suits it, in the
            // same step and over an earlier choice by hand. For an existing person the spread adds
            // nothing and their access stays.
            set({
              roleId,
              ...(isNew && { access: chosen?.worksEverywhere ? 'ALL' : 'SINGLE' }),
            })
          }}
        >
          {roles.map(({ id: roleId, code, label, description }) => (
            <RadioRow
              key={roleId}
              value={roleId}
              label={label}
              hint={description}
              testId={`role-${code}`}
            />
          ))}
        </RadioGroup>
      </div>

      {role?.mayStayAway && (
        <SwitchRow
          label="Tidak memakai HP"
          hint="Dibuat dengan PIN acak. Tetap bisa dipilih di order dan mendapat komisi."
          checked={values.withoutPhone}
          onChange={(withoutPhone) => set({ withoutPhone })}
          testId="staff-no-phone"
        />
      )}
      {!staysAway && (
        <>
          <PinField
            label={isNew ? 'PIN (4–8 angka)' : 'PIN baru (kosongkan bila tidak diganti)'}
            {...form.secret('pin', {
              // An existing person may leave this blank to keep their PIN. For a new one a blank
              // PIN is judged like any other.
              check: (pin) => (isNew || pin.trim() !== '') && pinProblem(pin.trim()),
            })}
          />
          <PinField
            label="Ulangi PIN"
            {...form.secret('repeatedPin', {
              // Two blank fields agree, so an existing person's form can be saved without touching
              // the PIN.
              check: (pin) => pin.trim() !== values.pin.trim() && 'Ulangi PIN tidak sama',
            })}
          />
        </>
      )}

      {asksLocations && (
        <Stack spacing={1.5}>
          <FormLabel>Akses outlet</FormLabel>
          <OptionChips
            options={accessChoices.filter(({ value }) => value !== 'ALL' || view.reachesAll)}
            value={values.access}
            onChange={(access) => set({ access })}
            testId="staff-access"
          />
          <Typography variant="body2" color="textSecondary">
            {accessChoices.find(({ value }) => value === values.access)?.help}
          </Typography>
          {values.access === 'SELECTED' && (
            <FormGroup>
              {locations.map((location) => (
                <FormControlLabel
                  key={location.id}
                  label={location.label}
                  data-testid={`staff-branch-${location.code}`}
                  sx={{ minHeight: 48 }}
                  control={
                    <Checkbox
                      checked={values.chosenIds.includes(location.id)}
                      onChange={(_, ticked) => {
                        // The inner ticked is an outlet id and hides the checkbox state of the
                        // same name, which the next line uses. Removing the id first prevents
                        // duplicates: with a and b chosen, ticking c gives a, b, c and unticking b
                        // gives a.
                        const others = values.chosenIds.filter((ticked) => ticked !== location.id)
                        set({ chosenIds: ticked ? [...others, location.id] : others })
                      }}
                    />
                  }
                />
              ))}
            </FormGroup>
          )}
          {values.access === 'SINGLE' && (
            <SelectField
              label="Outlet"
              prompt="Pilih outlet"
              options={locations.map(({ id, label }) => ({ value: id, label }))}
              testId="staff-single"
              {...form.text('singleId', { check: required })}
            />
          )}
        </Stack>
      )}

      <SwitchRow
        label="Kurir antar-jemput"
        hint="Muncul di daftar petugas antar; cabang dengan kurir aktif bisa menerima permintaan jemput dari web."
        checked={values.courier}
        onChange={(courier) => set({ courier })}
        testId="staff-courier"
      />
      {!isNew && (
        <SwitchRow
          label="Aktif"
          hint={
            isSelf
              ? 'Akun sendiri tidak bisa dinonaktifkan.'
              : 'Staf nonaktif tidak bisa masuk di perangkat mana pun.'
          }
          checked={values.active}
          onChange={isSelf ? undefined : (active) => set({ active })}
        />
      )}
    </PageForm>
  )
}
