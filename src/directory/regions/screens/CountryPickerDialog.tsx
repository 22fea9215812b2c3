/*
 * Lets somebody choose a country: Indonesia is a fixed row that needs no network, the others come
 * from the cloud below a search field. Typing only narrows the list that is already there, since
 * the filter is no part of the query. A failed request replaces just the lower list, so Indonesia
 * can still be chosen.
 */
import FlagOutlined from '@mui/icons-material/FlagOutlined'
import { Box, Button, List, Typography } from '@mui/material'
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { coreQuery, useCoreClient } from '../../../ui/core'
import { ListRow } from '../../../ui/ListRow'
import { LoadingMessage } from '../../../ui/Loaded'
import { SearchField } from '../../../ui/search'
import { errorText } from '../../../values/app-error'
import type { Country } from '../api'
import { normalizeRegionText } from '../region-text'
import { PickerDialog } from './PickerDialog'

interface CountryPickerDialogProps {
  onPick: (country: Country) => void
  onClose: () => void
}

export function CountryPickerDialog({ onPick, onClose }: CountryPickerDialogProps) {
  const [typed, setTyped] = useState('')
  // Shared by the fixed row and the fetched ones, so either choice is reported first and then
  // closes the dialog.
  const pick = (country: Country) => {
    onPick(country)
    onClose()
  }
  return (
    <PickerDialog title="Pilih negara" height="60dvh" onClose={onClose}>
      <List disablePadding>
        <ListRow
          icon={FlagOutlined}
          title="Indonesia"
          onClick={() => pick({ code: 'ID', name: 'Indonesia' })}
          trailing={null}
          testId="pp-country-ID"
        />
      </List>
      <SearchField
        label="Cari negara lain"
        value={typed}
        onChange={setTyped}
        testId="pp-country-search"
      />
      <OtherCountries filter={normalizeRegionText(typed)} onPick={pick} />
    </PickerDialog>
  )
}

/**
 * A name matches anywhere, a code only from its start: "sia" finds Malaysia by name, "my" by its
 * code MY. An empty filter matches every country.
 */
const isMeant = ({ code, name }: Country, filter: string) =>
  normalizeRegionText(name).includes(filter) || normalizeRegionText(code).startsWith(filter)

function OtherCountries({
  filter,
  onPick,
}: {
  filter: string
  onPick: (country: Country) => void
}) {
  const { regions } = useCoreClient()
  // Once fetched, the list is not refreshed while it is shown. It leaves the cache as soon as the
  // dialog is gone, so the next opening asks again.
  const { data, error, refetch, isFetching } = useQuery({
    ...coreQuery(regions.otherCountries),
    staleTime: 'static',
    gcTime: 0,
  })
  // Also true during a retry, so the error gives way to the loading message.
  if (isFetching) return <LoadingMessage />
  if (error) {
    return (
      <Box data-testid="pp-country-error" sx={{ pt: 2 }}>
        <Typography color="error">{errorText(error)}</Typography>
        <Typography color="error">Negara lain butuh internet.</Typography>
        <Button onClick={() => refetch()}>Coba lagi</Button>
      </Box>
    )
  }
  return (
    <List disablePadding>
      {data
        ?.filter((country) => isMeant(country, filter))
        .map((country) => (
          <ListRow
            key={country.code}
            title={country.name}
            details={country.code}
            onClick={() => onPick(country)}
            trailing={null}
            testId={`pp-country-${country.code}`}
          />
        ))}
    </List>
  )
}
