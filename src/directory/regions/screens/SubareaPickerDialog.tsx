/*
 * Offers the villages of one district in a dialog and closes after a choice. The inner list
 * fetches them when the dialog opens and shows loading, an error with a retry, an empty message or
 * the rows.
 */
import { List } from '@mui/material'
import { useQuery } from '@tanstack/react-query'
import { coreQuery, useCoreClient } from '../../../ui/core'
import { ListRow } from '../../../ui/ListRow'
import { EmptyMessage, ErrorMessage, LoadingMessage } from '../../../ui/Loaded'
import type { RegionRef } from '../region-pick'
import { PickerDialog } from './PickerDialog'

interface SubareaPickerDialogProps {
  /** The district whose villages are offered. */
  area: RegionRef
  onPick: (subarea: RegionRef) => void
  onClose: () => void
}

export function SubareaPickerDialog({ area, onPick, onClose }: SubareaPickerDialogProps) {
  const pick = (subarea: RegionRef) => {
    onPick(subarea)
    onClose()
  }
  return (
    <PickerDialog title={`Kelurahan / desa di ${area.name}`} height="50dvh" onClose={onClose}>
      <Subareas area={area} onPick={pick} />
    </PickerDialog>
  )
}

function Subareas({ area, onPick }: Omit<SubareaPickerDialogProps, 'onClose'>) {
  const { regions } = useCoreClient()
  // The villages are kept as they are while the dialog is open and leave the cache when it closes,
  // so opening it again makes a new request.
  const { data, error, refetch, isFetching } = useQuery({
    ...coreQuery(regions.subareas, area),
    staleTime: 'static',
    gcTime: 0,
  })
  if (isFetching) return <LoadingMessage />
  if (error) {
    return (
      <div data-testid="pp-subarea-error">
        <ErrorMessage error={error} onRetry={() => refetch()} />
      </div>
    )
  }
  // An empty answer is valid, so it gets its own message instead of a blank dialog or an error.
  if (data?.length === 0) return <EmptyMessage>Tidak ada kelurahan / desa</EmptyMessage>
  return (
    <List disablePadding>
      {data?.map((subarea) => (
        <ListRow
          key={subarea.id}
          title={subarea.name}
          onClick={() => onPick(subarea)}
          trailing={null}
          testId={`pp-subarea-${subarea.code || subarea.id}`}
        />
      ))}
    </List>
  )
}
