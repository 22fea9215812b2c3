/*
 * Draws the money part of the home: what is unpaid, what can be sent, what tenants sent in, and
 * payments that need a second look. All figures come ready in one object; this code only decides
 * which cards appear, how strongly they stand out and where a tap leads. The unpaid card and the
 * tile for bills to send are there even at zero, the others only when they have something to show.
 */
import AccountBalanceWalletOutlined from '@mui/icons-material/AccountBalanceWalletOutlined'
import Add from '@mui/icons-material/Add'
import ChecklistOutlined from '@mui/icons-material/ChecklistOutlined'
import ElectricMeterOutlined from '@mui/icons-material/ElectricMeterOutlined'
import MarkEmailUnreadOutlined from '@mui/icons-material/MarkEmailUnreadOutlined'
import NotificationsActiveOutlined from '@mui/icons-material/NotificationsActiveOutlined'
import SavingsOutlined from '@mui/icons-material/SavingsOutlined'
import SendOutlined from '@mui/icons-material/SendOutlined'
import WarningAmberOutlined from '@mui/icons-material/WarningAmberOutlined'
import { Button, Card, ListItemIcon } from '@mui/material'
import { Link, useNavigate } from 'react-router'
import { HomeStatTile } from '../../../ui/home-tiles'
import { ListRow } from '../../../ui/ListRow'
import { unbroken } from '../../../ui/unbroken'
import type { HouseToday } from '../home-view'
import { StatTiles } from './RoomCounts'
import { TwicePaidCards } from './TwicePaidCards'

/**
 * Without null, since the caller leaves the whole block away for a person whose view has no money
 * part.
 */
export type HomeMoney = NonNullable<HouseToday['money']>

/**
 * billsOf('2024-05') gives /tagihan?bulan=2024-05; without a month the address carries no query
 * and the bills screen is left to choose.
 */
const billsOf = (month: string | undefined) => (month ? `/tagihan?bulan=${month}` : '/tagihan')

export function MoneyBlock({ money }: { money: HomeMoney }) {
  // ready is the number on the tile, while lateMonths.ready is a month: it highlights the tile and
  // sets where the tap leads. With ready at 3 and no late month the tile shows 3, stays plain and
  // opens /tagihan. In the same way lateMonths.heldUp turns the icon of the check card from
  // warning to error and picks its month.
  const {
    unpaid,
    meters,
    ready,
    lateMonths,
    canReceive,
    fromTenants,
    reminders,
    toCheck,
    overpaid,
  } = money
  const navigate = useNavigate()
  // A fragment, so that in the Stack of the home each card counts as a child of its own and gets
  // the common spacing. The numbers are compared with 0 before &&, because a bare 0 would be
  // printed as text. The check card hangs on its title alone: toCheck is always an object, so
  // testing the object itself would show an empty row. Where meters and toCheck are spread, the
  // target and test id come after them and so can't be overwritten.
  return (
    <>
      <Card>
        <ListRow
          inItem
          leading={
            <ListItemIcon>
              <AccountBalanceWalletOutlined color={unpaid.count > 0 ? 'error' : 'action'} />
            </ListItemIcon>
          }
          title={<strong>{unbroken(unpaid.title)}</strong>}
          details={unpaid.details}
          to="/tagihan/belum-bayar"
          testId="home-stat-unpaid"
        />
      </Card>
      <StatTiles>
        {meters && (
          <HomeStatTile
            icon={ElectricMeterOutlined}
            {...meters}
            onClick={() => navigate('/meteran')}
            testId="home-stat-meter"
          />
        )}
        <HomeStatTile
          icon={SendOutlined}
          label="Siap kirim"
          value={String(ready)}
          highlighted={lateMonths.ready !== undefined}
          onClick={() => navigate(billsOf(lateMonths.ready))}
          testId="home-stat-ready"
        />
      </StatTiles>
      {canReceive && (
        <Button
          fullWidth
          variant="contained"
          startIcon={<Add />}
          component={Link}
          to="/terima-bayar"
          data-testid="home-receive"
        >
          Terima pembayaran
        </Button>
      )}
      {fromTenants.proofs > 0 && (
        <HomeStatTile
          icon={ChecklistOutlined}
          label="Cek bukti transfer"
          value={String(fromTenants.proofs)}
          highlighted
          onClick={() => navigate('/bukti-transfer')}
          testId="home-stat-proofs"
        />
      )}
      {fromTenants.requests > 0 && (
        <Card>
          <ListRow
            inItem
            icon={MarkEmailUnreadOutlined}
            title={`Permintaan penghuni (${fromTenants.requests})`}
            details="Perpanjang, rencana keluar, token, catatan dari tautan"
            to="/permintaan"
            testId="home-requests"
          />
        </Card>
      )}
      {reminders > 0 && (
        <Card>
          <ListRow
            inItem
            icon={NotificationsActiveOutlined}
            title={`Hari ini perlu diingatkan (${reminders})`}
            details="Kirim WA satu per satu"
            to="/tagihan/belum-bayar"
            testId="home-reminders"
          />
        </Card>
      )}
      {toCheck.title && (
        <Card>
          <ListRow
            inItem
            leading={
              <ListItemIcon>
                <WarningAmberOutlined color={lateMonths.heldUp ? 'error' : 'warning'} />
              </ListItemIcon>
            }
            {...toCheck}
            to={billsOf(lateMonths.heldUp)}
            testId="home-bill-check"
          />
        </Card>
      )}
      {overpaid.map(({ customerId, title, details, path }) => (
        <Card key={customerId}>
          <ListRow
            inItem
            icon={SavingsOutlined}
            title={title}
            details={details}
            to={path}
            testId={`home-excess-${customerId}`}
          />
        </Card>
      ))}
      <TwicePaidCards money={money} />
    </>
  )
}
