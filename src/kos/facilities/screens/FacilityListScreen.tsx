/*
 * Lists the shared facilities, with the checks that are due above them. A single load feeds
 * everything: the rows, the checks, and the choices for the dialog that adds facilities.
 * `Component` keeps the button and the dialog outside `Loaded`, so it reads the choices from the
 * loaded data itself, while `Facilities` only draws what it is given.
 */
import { Card, List } from '@mui/material'
import { useState } from 'react'
import { AddButton } from '../../../ui/AddButton'
import { useCore } from '../../../ui/core'
import { ListRow } from '../../../ui/ListRow'
import { EmptyMessage, Loaded } from '../../../ui/Loaded'
import { Page } from '../../../ui/Page'
import { PaddedSectionTitle } from '../../../ui/rows'
import type { FacilityList } from '../facility-list'
import { AddFacilitiesDialog } from './AddFacilitiesDialog'
import { FacilityIcon } from './FacilityIcon'
import { FacilityTaskTiles } from './FacilityTaskTiles'

export function Component() {
  const facilities = useCore((core) => core.facilities.list)
  const [isAdding, setAdding] = useState(false)
  // Undefined while nothing is loaded, and also when the list comes without choices. The button
  // and the dialog both depend on it, so the dialog is never drawn without something to choose
  // from, even if `isAdding` is true.
  const choices = facilities.data?.choices
  return (
    <Page
      title="Fasilitas bersama"
      width={720}
      floating={
        choices && <AddButton label="Fasilitas" to={() => setAdding(true)} testId="facility-add" />
      }
    >
      <Loaded from={facilities}>{(list) => <Facilities {...list} />}</Loaded>
      {isAdding && choices && (
        <AddFacilitiesDialog choices={choices} onClose={() => setAdding(false)} />
      )}
    </Page>
  )
}

/**
 * The section of checks disappears with its title when nothing is due, while the title of the
 * facilities stays and a message takes the place of the empty card. That message tells those who
 * can manage what to add, and the others that the owner has not added anything. A row's target is
 * the bare id, which fits the route `fasilitas/:id` beside this list.
 */
const Facilities = ({ checks, canCheck, canManage, rows }: FacilityList) => (
  <>
    {checks.length > 0 && (
      <>
        <PaddedSectionTitle>Tugas cek</PaddedSectionTitle>
        <Card>
          <FacilityTaskTiles checks={checks} canCheck={canCheck} />
        </Card>
      </>
    )}
    <PaddedSectionTitle>Fasilitas</PaddedSectionTitle>
    {rows.length === 0 ? (
      <EmptyMessage>
        Belum ada fasilitas.{' '}
        {canManage
          ? 'Tambah gas, galon, APAR, wifi, dan lainnya dari templat.'
          : 'Pemilik belum menambahkan fasilitas.'}
      </EmptyMessage>
    ) : (
      <Card>
        <List disablePadding>
          {rows.map(({ id, kind, name, details, needsCare }) => (
            <ListRow
              key={id}
              leading={<FacilityIcon kind={kind} needsCare={needsCare} />}
              title={name}
              details={details}
              to={id}
              testId={`facility-${id}`}
            />
          ))}
        </List>
      </Card>
    )}
  </>
)
