/*
 * Shows one of three things from the core's view of the current shift: the open shift, the reason
 * why this user or device gets none, or the form that opens one. A shift just closed is kept in
 * local state, because the view no longer has it, and its notice stays above the form until a new
 * shift is opened. The recap action lives here too, so that it outlasts the details of the closed
 * shift.
 */
import LockOpenOutlined from '@mui/icons-material/LockOpenOutlined'
import { Typography } from '@mui/material'
import { type ReactNode, useState } from 'react'
import { useCore } from '../../../ui/core'
import { useDelivery } from '../../../ui/delivery'
import { useForm } from '../../../ui/form'
import { MoneyField } from '../../../ui/inputs'
import { Loaded } from '../../../ui/Loaded'
import { Page } from '../../../ui/Page'
import { PageForm } from '../../../ui/PageForm'
import type { Shift } from '../open-shifts'
import { ClosedShift } from './ClosedShift'
import { OpenShiftDetails } from './OpenShiftDetails'

/** The notice is for whoever looks after the drawer, with a shift or without one. */
export function ShiftScreen({ notice }: { notice: ReactNode }) {
  const view = useCore((core) => core.cash.shift)
  // Set on closing and cleared on opening, so the notice about the last shift never stands above a
  // shift opened here.
  const [closed, setClosed] = useState<Shift>()
  const recap = useDelivery((core) => core.cash.deliverShiftRecap)
  const number = view.data?.shift?.number
  return (
    <Page title={number ? `Shift ${number}` : 'Shift & kas'}>
      {notice}
      {closed && <ClosedShift shift={closed} recap={recap} />}
      <Loaded from={view}>
        {({ shift, refusal }) =>
          shift ? (
            <OpenShiftDetails
              key={shift.id}
              shift={shift}
              onClosed={(row) => {
                // The notice comes first and doesn't wait for the recap. If the recap fails, the
                // shift is closed all the same, and the notice offers the recap again.
                setClosed(row)
                recap.run(row.id)
              }}
            />
          ) : refusal ? (
            <Typography>{refusal}</Typography>
          ) : (
            <OpenShiftForm onOpened={() => setClosed(undefined)} />
          )
        }
      </Loaded>
    </Page>
  )
}

function OpenShiftForm({ onOpened }: { onOpened: () => void }) {
  const form = useForm(
    { openingCash: 0 },
    {
      // An opening amount of 0 is accepted, as a drawer may start empty; the field has no check
      // for it.
      save: (core, { openingCash }) => core.cash.openShift(openingCash),
      doneText: 'Shift dibuka',
      onSaved: onOpened,
    },
  )
  return (
    <PageForm
      form={form}
      submit="Buka shift"
      icon={LockOpenOutlined}
      testId="shift-open"
      spacing={3}
    >
      <Typography>
        Belum ada shift terbuka. Buka shift sebelum menerima uang tunai (DP atau pembayaran).
      </Typography>
      <MoneyField
        label="Modal awal di laci"
        testId="shift-opening"
        {...form.money('openingCash', { help: 'Uang kembalian yang ada di laci saat mulai' })}
      />
    </PageForm>
  )
}
