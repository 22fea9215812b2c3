/*
 * Shows who lives in a building, sends that list as text or PDF, and marks its unreported people
 * as reported. The building and the wish for identity numbers are held by the screen; the core
 * answers with the rows, the building it settled on and what the user may do. Sending and marking
 * are separate steps: a list that was sent leaves everybody unreported until the button at the
 * bottom is pressed.
 */
import AssignmentTurnedInOutlined from '@mui/icons-material/AssignmentTurnedInOutlined'
import PictureAsPdfOutlined from '@mui/icons-material/PictureAsPdfOutlined'
import ReportOutlined from '@mui/icons-material/ReportOutlined'
import ShareOutlined from '@mui/icons-material/ShareOutlined'
import { Button, Card } from '@mui/material'
import { useState } from 'react'
import { shareText } from '../../../platform/share'
import { ActionRow } from '../../../ui/ActionRow'
import { SwitchRow } from '../../../ui/choice-rows'
import { useAction, useCore } from '../../../ui/core'
import { useDelivery } from '../../../ui/delivery'
import { ListRow } from '../../../ui/ListRow'
import { EmptyMessage, Loaded } from '../../../ui/Loaded'
import { BottomBar, Page } from '../../../ui/Page'
import { VirtualList } from '../../../ui/VirtualList'
import { BuildingChoice } from '../../settings/screens/BuildingChoice'
import type { RtResidents } from '../rt-residents'

export function Component() {
  // Undefined leaves the choice to the core. The locationId it answers with is what the selection
  // shows and what gets sent, so the list on the screen and the one sent are of the same building.
  const [building, setBuilding] = useState<string>()
  const residents = useCore((core) => core.reports.rtResidents, building)
  // Off whenever the screen is opened, and kept when another building is chosen. Without the
  // permission the switch is not shown, so this stays false.
  const [withNik, setWithNik] = useState(false)
  return (
    <Page title="Daftar penghuni untuk RT" width={720}>
      <Loaded from={residents}>
        {({ buildings, locationId, canIncludeNik, rows, unreportedIds }) => (
          <>
            <BuildingChoice
              buildings={buildings}
              value={locationId}
              onChange={setBuilding}
              testId="rt-b"
            />
            {canIncludeNik && (
              <SwitchRow
                label="Sertakan NIK"
                hint="Hanya dari KTP yang tersimpan di HP ini"
                checked={withNik}
                onChange={setWithNik}
                testId="rt-nik"
              />
            )}
            <ShareButtons withNik={withNik} building={locationId} />
            <Residents rows={rows} />
            {unreportedIds.length > 0 && <MarkButton ids={unreportedIds} />}
          </>
        )}
      </Loaded>
    </Page>
  )
}

/** The numbers are opened only when the list is sent. */
function ShareButtons({ withNik, building }: { withNik: boolean; building: string }) {
  // Making the text and handing it to the share dialog are one action, so the button stays
  // disabled until both are done.
  const text = useAction(
    (core) => async () => shareText(await core.reports.rtListText(withNik, building)),
  )
  // Unlike the text above, this gets its arguments only when the button is pressed.
  const pdf = useDelivery((core) => core.reports.rtListPdf)
  return (
    <ActionRow>
      <Button
        variant="outlined"
        startIcon={<ShareOutlined />}
        onClick={() => text.run()}
        disabled={text.busy}
        data-testid="rt-share"
      >
        Kirim teks
      </Button>
      <Button
        variant="outlined"
        startIcon={<PictureAsPdfOutlined />}
        onClick={() => pdf.run(withNik, building)}
        disabled={pdf.busy}
        data-testid="rt-pdf"
      >
        PDF
      </Button>
    </ActionRow>
  )
}

/**
 * The icon tells reported from unreported people. A row is known by its customer, so nobody may
 * occur twice in one list, and each row is given a height of 72.
 */
const Residents = ({ rows }: Pick<RtResidents, 'rows'>) =>
  rows.length === 0 ? (
    <EmptyMessage>Belum ada penghuni.</EmptyMessage>
  ) : (
    <Card sx={{ my: 1 }}>
      <VirtualList id="rt-residents" items={rows} keyOf={(row) => row.customerId} height={() => 72}>
        {({ customerId, title, details, isReported }) => (
          <ListRow
            inItem
            icon={isReported ? AssignmentTurnedInOutlined : ReportOutlined}
            title={title}
            details={details}
            testId={`rt-${customerId}`}
          />
        )}
      </VirtualList>
    </Card>
  )

/**
 * Gets the unreported of the building shown, so people elsewhere are not marked unless they live
 * here too. The screen leaves the button out when there are no ids, which also covers users who
 * may not manage customers.
 */
function MarkButton({ ids }: { ids: string[] }) {
  const mark = useAction((core) => core.reports.markRtReported, 'Ditandai sudah dilaporkan')
  return (
    <BottomBar>
      <Button
        variant="contained"
        fullWidth
        onClick={() => mark.run(ids)}
        disabled={mark.busy}
        data-testid="rt-mark"
      >
        Tandai {ids.length} sudah dilaporkan
      </Button>
    </BottomBar>
  )
}
