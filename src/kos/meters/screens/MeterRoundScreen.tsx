/*
 * Loads the meter round from the core and hands it to MeterEntry as a round, under its own title
 * once loaded.
 */
import { useCore } from '../../../ui/core'
import { Loaded } from '../../../ui/Loaded'
import { Page } from '../../../ui/Page'
import { MeterEntry } from './MeterEntry'

export function Component() {
  const round = useCore((core) => core.meters.round)
  return (
    <Page title={round.data?.title ?? 'Meteran'} width={720}>
      <Loaded from={round}>{(view) => <MeterEntry view={view} isRound />}</Loaded>
    </Page>
  )
}
