import { Card, List, Typography } from '@mui/material'
import { type ReactNode, useState } from 'react'
import { MyCashCard } from '../../../pos/handover/screens/MyCashCard'
import { OwnerCashReminders } from '../../../pos/handover/screens/OwnerCashReminders'
import { useAction, useCore } from '../../../ui/core'
import { DemoBanner } from '../../../ui/DemoBanner'
import { ListRow } from '../../../ui/ListRow'
import { Loaded } from '../../../ui/Loaded'
import { Page } from '../../../ui/Page'
import { FailedPayments } from '../../billing/screens/FailedPayments'
import { OldOverpaymentCard } from '../../billing/screens/OldOverpaymentCard'

export function Component() {
  const home = useCore((core) => core.kosHome.view)
  const signOut = useAction((core) => core.signIn.signOut)
  const [pinDialog, setPinDialog] = useState<ReactNode>()
  const changePin = async () => {
    const { ChangeMyPinDialog } = await import('../../../admin/staff/screens/ChangeMyPinDialog')
    setPinDialog(<ChangeMyPinDialog open onClose={() => setPinDialog(undefined)} />)
  }
  return (
    <Page title={home.data?.businessName ?? ''} first>
      <DemoBanner />
      <Loaded from={home}>
        {({ userName, roleName, cashInHand, cashReminders, menu }) => (
          <>
            <Typography color="textSecondary" sx={{ px: 2, pb: 1 }}>
              Halo, {userName} · {roleName}
            </Typography>
            <FailedPayments />
            <OwnerCashReminders reminders={cashReminders} />
            {cashInHand && (
              <MyCashCard key={cashInHand.shiftId} held={cashInHand} userName={userName} />
            )}
            <OldOverpaymentCard />
            <Card>
              <List disablePadding>
                {menu.map(({ key, label, details, path }) => (
                  <ListRow key={key} title={label} details={details} to={path} testId={key} />
                ))}
                <ListRow
                  title="Ganti PIN saya"
                  onClick={changePin}
                  trailing={null}
                  testId="home-pin"
                />
                <ListRow
                  title="Kunci (ganti pengguna)"
                  onClick={() => signOut.run()}
                  trailing={null}
                  testId="home-lock"
                />
              </List>
            </Card>
            {pinDialog}
          </>
        )}
      </Loaded>
    </Page>
  )
}
