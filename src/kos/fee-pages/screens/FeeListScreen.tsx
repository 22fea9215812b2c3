/*
 * Lists the monthly fees of one building and opens `FeeDialog` to edit or add one. The chosen
 * building goes into the load, and the answer names the building it is for; that id, not the local
 * choice, is shown as selected and used for saving. The dialog sits inside `Loaded` because it
 * needs both this id and the rows.
 */
import PaymentsOutlined from '@mui/icons-material/PaymentsOutlined'
import TwoWheeler from '@mui/icons-material/TwoWheeler'
import { Card, List, Typography } from '@mui/material'
import { useState } from 'react'
import { AddButton } from '../../../ui/AddButton'
import { useCore } from '../../../ui/core'
import { ListRow } from '../../../ui/ListRow'
import { EmptyMessage, Loaded } from '../../../ui/Loaded'
import { Page } from '../../../ui/Page'
import { BuildingChoice } from '../../settings/screens/BuildingChoice'
import { FeeDialog } from './FeeDialog'

/**
 * Must not equal the id of a fee, as the lookup has to fail for `FeeDialog` to start a new one.
 */
const NEW = 'new'

export function Component() {
  // Undefined until somebody chooses; the load then runs without a building, and its answer fills
  // in the selection.
  const [building, setBuilding] = useState<string>()
  const fees = useCore((core) => core.fees.list, building)
  // The id of the fee being edited, `NEW` for adding, or undefined when the dialog is closed. The
  // button that sets `NEW` appears only once data has arrived, since the dialog can't be drawn
  // before that.
  const [edited, setEdited] = useState<string>()
  return (
    <Page
      title="Biaya lain bulanan"
      floating={
        fees.data && <AddButton label="Biaya" to={() => setEdited(NEW)} testId="fees-add" />
      }
    >
      <Loaded from={fees}>
        {({ locationId, buildings, rows }) => (
          <>
            <BuildingChoice
              buildings={buildings}
              value={locationId}
              onChange={setBuilding}
              testId="fees-b"
            />
            <Typography variant="body2" color="textSecondary" sx={{ px: 2, pb: 2 }}>
              Biaya yang dipakai dicentang saat membuat kontrak. Nominal 0 belum bisa dipilih.
            </Typography>
            {rows.length === 0 ? (
              <EmptyMessage>Belum ada biaya lain.</EmptyMessage>
            ) : (
              <Card>
                <List disablePadding>
                  {rows.map((fee) => (
                    <ListRow
                      key={fee.id}
                      icon={fee.values.needsPlate ? TwoWheeler : PaymentsOutlined}
                      title={fee.values.label}
                      details={fee.details}
                      onClick={() => setEdited(fee.id)}
                      trailing={null}
                      testId={`fee-${fee.code}`}
                    />
                  ))}
                </List>
              </Card>
            )}
            {edited && (
              <FeeDialog
                locationId={locationId}
                fee={rows.find(({ id }) => id === edited)}
                onClose={() => setEdited(undefined)}
              />
            )}
          </>
        )}
      </Loaded>
    </Page>
  )
}
