/*
 * Edits one room and can also take it out of use or delete it. Component loads the stored values,
 * and Fields copies them into a flat form, whose save callback folds them back into the shape that
 * the core expects. Typed changes reach the core only on submit, while the buttons of OutOfUse
 * call it directly. After a save the page goes back one step; after a removal it has to go
 * further, as the room's own page is gone as well.
 */
import { Button, Stack, TextField } from '@mui/material'
import { useLocation, useNavigate, useParams } from 'react-router'
import { askConfirmation } from '../../../ui/confirm'
import { useAction, useFreshCore } from '../../../ui/core'
import { FacilityChips } from '../../../ui/FacilityChips'
import { required, useForm } from '../../../ui/form'
import { DigitsField, MoneyField } from '../../../ui/inputs'
import { Loaded } from '../../../ui/Loaded'
import { OptionChips } from '../../../ui/OptionChips'
import { Page, useGoBack } from '../../../ui/Page'
import { PageForm } from '../../../ui/PageForm'
import { PaddedSectionTitle } from '../../../ui/rows'
import type { RoomForm } from '../../rooms/save-room'
import { ChangedPriceNote } from '../../settings/screens/NewPricesNote'
import { UtilityRuleEditor } from '../../settings/screens/UtilityRuleEditor'

export function Component() {
  const { id = '' } = useParams()
  // Fields is mounted only when this has loaded, so its form can take the values as its start
  // without handling a missing room.
  const form = useFreshCore((core) => core.rooms.form, id)
  return (
    <Page title={form.data ? `Ubah kamar ${form.data.code}` : 'Ubah kamar'}>
      <Loaded from={form}>{(start) => <Fields id={id} start={start} />}</Loaded>
    </Page>
  )
}

/**
 * Stands in the chips for a genderRule of null, because a chip needs a value of its own. It is
 * turned back into null on change and never reaches the form values, so it must not equal a code
 * in choices.genderRule.
 */
const FOLLOWS_BUILDING = 'GEDUNG'

function Fields({ id, start }: { id: string; start: RoomForm }) {
  const { choices } = start
  const goBack = useGoBack()
  // Lifts the specs out of their own object and sets the floor apart, as it is a number here but
  // text while it is edited.
  const { specs, floor, ...stored } = start.values
  // One flat object, so that set({ ac }) or set({ window }) can change a spec without rebuilding a
  // nested one. A spec with the same name as a stored field would overwrite it here.
  const form = useForm(
    { ...stored, ...specs, floor: String(floor) },
    {
      draft: `room/${id}`,
      // Undoes the flattening: the four specs go back under specs, and the floor becomes a number
      // again. An emptied floor is saved as 1, since Number('') would give 0; '12' gives 12. A
      // spec added to the form has to be named here too, or it would be sent at the top level
      // among the typed fields.
      save: (core, { ac, window, facilities, priceDeltaIdr, floor, ...typed }) =>
        core.rooms.save(id, {
          ...typed,
          floor: floor === '' ? 1 : Number(floor),
          specs: { ac, window, facilities, priceDeltaIdr },
        }),
      doneText: 'Kamar disimpan',
      onSaved: goBack,
    },
  )
  const { values, set } = form
  return (
    <PageForm form={form} submit="Simpan kamar" testId="room-save">
      <Stack direction="row" spacing={1.5}>
        <TextField
          label="Kode kamar"
          slotProps={{ htmlInput: { 'data-testid': 'room-code' } }}
          sx={{ flex: 2 }}
          {...form.text('code', { check: required })}
        />
        <DigitsField label="Lantai" maxLength={3} sx={{ flex: 1 }} {...form.text('floor')} />
      </Stack>

      <PaddedSectionTitle>Jenis kamar</PaddedSectionTitle>
      <OptionChips
        options={choices.type}
        value={values.typeId}
        onChange={(typeId) => set({ typeId })}
      />

      <PaddedSectionTitle>Beda dari jenis kamarnya</PaddedSectionTitle>
      <Stack spacing={2}>
        <OptionChips options={choices.ac} value={values.ac} onChange={(ac) => set({ ac })} />
        <OptionChips
          options={choices.window}
          value={values.window}
          onChange={(window) => set({ window })}
        />
        <FacilityChips
          options={choices.facilities}
          chosen={values.facilities}
          onChange={(facilities) => set({ facilities })}
          testId="room-fac"
        />
        <MoneyField
          label="Selisih harga per bulan (boleh kosong)"
          {...form.money('priceDeltaIdr', {
            help: 'Contoh +Rp100.000 untuk jendela ke luar. Berlaku untuk kontrak baru.',
          })}
        />
      </Stack>

      <PaddedSectionTitle>Penghuni kamar ini</PaddedSectionTitle>
      <OptionChips
        options={[{ value: FOLLOWS_BUILDING, label: 'Ikut gedung' }, ...choices.genderRule]}
        value={values.genderRule ?? FOLLOWS_BUILDING}
        onChange={(rule) => set({ genderRule: rule === FOLLOWS_BUILDING ? null : rule })}
        testId="room-gender"
      />

      <PaddedSectionTitle>Jenis sewa kamar ini</PaddedSectionTitle>
      <OptionChips
        options={[
          { value: 'KOS', label: 'Kamar kos' },
          { value: 'UNIT_UTUH', label: 'Disewa utuh (rumah / unit)' },
        ]}
        value={values.rentKind}
        onChange={(rentKind) => set({ rentKind })}
      />

      <PaddedSectionTitle>Listrik</PaddedSectionTitle>
      <UtilityRuleEditor
        utility="electricity"
        value={values.electricity}
        onChange={(electricity) => set({ electricity })}
        checked={form.checked('electricity', undefined)}
        inherit="Ikut jenis kamar"
      />
      <ChangedPriceNote
        isLivedIn={start.isLivedIn}
        before={start.values.electricity}
        now={values.electricity}
      />
      <TextField
        label="Nomor meter / ID pelanggan PLN (boleh kosong)"
        slotProps={{ inputLabel: { shrink: true }, htmlInput: { inputMode: 'numeric' } }}
        sx={{ mt: 2 }}
        {...form.text('tokenNo')}
      />

      <PaddedSectionTitle>Air</PaddedSectionTitle>
      <UtilityRuleEditor
        utility="water"
        value={values.water}
        onChange={(water) => set({ water })}
        checked={form.checked('water', undefined)}
        inherit="Ikut jenis kamar"
      />
      <ChangedPriceNote
        isLivedIn={start.isLivedIn}
        before={start.values.water}
        now={values.water}
      />

      <OutOfUse id={id} room={start} onRemoved={form.finish} />
    </PageForm>
  )
}

interface OutOfUseProps {
  id: string
  room: RoomForm
  onRemoved: () => void
}

/** These act at once, whatever was typed. */
function OutOfUse({ id, room, onRemoved }: OutOfUseProps) {
  // Two separate actions, so each button is disabled by its own call and not by the other's.
  const setStatus = useAction((core) => core.rooms.setStatus)
  const remove = useAction((core) => core.rooms.remove)
  const navigate = useNavigate()
  // React Router gives the key 'default' to the first location of a session, for instance when the
  // form was opened straight from its address. There is then no earlier page of the app to step
  // back to, so the room list replaces this one. Otherwise two steps back pass over both the form
  // and the room's page.
  const { key } = useLocation()
  // Asks first, then removes, and leaves the page only when both went through.
  const askAndRemove = async () => {
    const agreed = await askConfirmation({
      title: `Hapus kamar ${room.code}?`,
      text: 'Kamar yang pernah punya kontrak tidak bisa dihapus. Ubah ke Tidak dipakai saja.',
      yes: 'Hapus',
      testId: 'room-delete-ok',
    })
    // A refusal or a removal that yields nothing truthy ends here, with the form still open and
    // its typed values untouched.
    if (!agreed || !(await remove.run(id))) return
    // Comes before the navigation, so that the form is finished while it is still mounted.
    onRemoved()
    // Its own page lies beneath this one, and has nothing to show any more.
    if (key === 'default') navigate('/kamar', { replace: true })
    else navigate(-2)
  }
  // The first button is a toggle: a room in use gets the status NONAKTIF, and one that is unused
  // gets null, which takes the set status away again.
  return (
    <Stack direction="row" spacing={1} sx={{ pt: 2, justifyContent: 'space-between' }}>
      <Button
        disabled={setStatus.busy}
        onClick={() => setStatus.run(id, room.isUnused ? null : 'NONAKTIF')}
        data-testid="room-inactive"
      >
        {room.isUnused ? 'Pakai lagi' : 'Tidak dipakai'}
      </Button>
      <Button color="error" disabled={remove.busy} onClick={askAndRemove} data-testid="room-delete">
        Hapus kamar
      </Button>
    </Stack>
  )
}
