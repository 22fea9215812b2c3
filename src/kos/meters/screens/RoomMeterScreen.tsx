/*
 * Shows the entry of a single meter, found by the room id and the meter in the path. MeterEntry
 * gets no isRound here, unlike on the round's screen.
 */
import { useParams } from 'react-router'
import { useCore } from '../../../ui/core'
import { Loaded } from '../../../ui/Loaded'
import { Page } from '../../../ui/Page'
import type { RoomMeter } from '../meter-round'
import { MeterEntry } from './MeterEntry'

/** One meter, opened from its room. */
export function Component() {
  const { id = '', meter = '' } = useParams()
  const entry = useCore((core) => core.meters.entry, id, meter as RoomMeter)
  return (
    <Page title={entry.data?.title ?? 'Meteran'} width={720}>
      <Loaded from={entry}>{(view) => <MeterEntry view={view} />}</Loaded>
    </Page>
  )
}
