/*
 * Loads one tenant by the id in the address and lays the page out from what the core returns. What
 * matters today comes first: rooms, then the state of payments, then the buttons that settle a
 * balance. Facts, chat, leases, identity card and erasing follow. Optional parts arrive as empty
 * values and are left out, so what a user may see or do is mostly decided by the data and not
 * here. The payment row picks one of three forms, depending on whether there are unpaid bills,
 * another debt, or neither.
 */
import CheckCircleOutlined from '@mui/icons-material/CheckCircleOutlined'
import DescriptionOutlined from '@mui/icons-material/DescriptionOutlined'
import EditOutlined from '@mui/icons-material/EditOutlined'
import MeetingRoomOutlined from '@mui/icons-material/MeetingRoomOutlined'
import PaymentsOutlined from '@mui/icons-material/PaymentsOutlined'
import ReceiptLongOutlined from '@mui/icons-material/ReceiptLongOutlined'
import WhatsApp from '@mui/icons-material/WhatsApp'
import { Button, Card, IconButton, List, ListItemIcon, Typography } from '@mui/material'
import { Link, useParams } from 'react-router'
import { useCore } from '../../../ui/core'
import { ListRow } from '../../../ui/ListRow'
import { Loaded } from '../../../ui/Loaded'
import { Page } from '../../../ui/Page'
import { KeyValueRow, PaddedSectionTitle } from '../../../ui/rows'
import { unbroken } from '../../../ui/unbroken'
import { openWhatsAppChat } from '../../../ui/whatsapp-chat'
import { IdentityCardSection } from '../../identity/screens/IdentityCardSection'
import type { TenantPage } from '../tenant-page'
import { EraseTenantSection } from './EraseTenantSection'
import { SettleBalance } from './SettleBalance'

export function Component() {
  // The route for this screen has an id; the empty default only satisfies the type, since a param
  // may be undefined.
  const { id = '' } = useParams()
  // The title and the edit button read the data directly and must cope with it being undefined
  // while it loads. The body is drawn through Loaded and gets a complete tenant.
  const tenant = useCore((core) => core.tenants.page, id)
  return (
    <Page
      title={tenant.data?.name ?? 'Penghuni'}
      width={720}
      actions={
        tenant.data?.canEdit && (
          <IconButton
            component={Link}
            to={`/penghuni/${tenant.data.id}/ubah`}
            aria-label="Ubah"
            data-testid="tenant-edit"
          >
            <EditOutlined />
          </IconButton>
        )
      }
    >
      <Loaded from={tenant}>{(loaded) => <Tenant tenant={loaded} />}</Loaded>
    </Page>
  )
}

/**
 * Money is used twice: the card on top tells how things stand, and the section below it holds the
 * buttons that change it.
 */
function Tenant({ tenant }: { tenant: TenantPage }) {
  const { id, money, facts, chat, leases, identity, erase } = tenant
  return (
    <>
      <Now tenant={tenant} />
      {money && <SettleBalance customerId={id} money={money} />}
      {facts.map(({ label, value }) => (
        <KeyValueRow key={label} label={label} value={value} />
      ))}
      {chat && (
        <Button
          variant="outlined"
          startIcon={<WhatsApp />}
          onClick={() => openWhatsAppChat(chat.phone, chat.text)}
          sx={{ mt: 1 }}
          data-testid="tenant-wa"
        >
          WA penghuni
        </Button>
      )}

      <PaddedSectionTitle>Kontrak</PaddedSectionTitle>
      {leases.length === 0 ? (
        <Typography color="textSecondary">Belum ada kontrak.</Typography>
      ) : (
        <Card>
          <List disablePadding>
            {leases.map((lease) => (
              <ListRow
                key={lease.id}
                icon={DescriptionOutlined}
                title={lease.title}
                details={lease.details}
                to={lease.isMissing ? undefined : `/kontrak/${lease.id}`}
                testId={`tenant-lease-${lease.id}`}
              />
            ))}
          </List>
        </Card>
      )}

      {identity && <IdentityCardSection customerId={id} state={identity} />}

      {erase && <EraseTenantSection customerId={id} offer={erase} />}
    </>
  )
}

/** Where the tenant lives and whether anything is owed, before all that seldom changes. */
function Now({ tenant: { id, rooms, money } }: { tenant: TenantPage }) {
  // Without this, a tenant with no room and no money data would get an empty card.
  if (rooms.length === 0 && !money) return null
  return (
    <Card sx={{ mb: 2 }}>
      <List disablePadding>
        {rooms.map(({ unitId, title, details }) => (
          <ListRow
            key={unitId}
            icon={MeetingRoomOutlined}
            title={title}
            details={details}
            to={`/kamar/${unitId}`}
            testId="tenant-room"
          />
        ))}
        {money && <Money customerId={id} money={money} />}
      </List>
    </Card>
  )
}

/**
 * Intersecting with object takes null out of the type, so the caller has to check first, as Now
 * does.
 */
function Money({ customerId, money }: { customerId: string; money: TenantPage['money'] & object }) {
  const { unpaid, isLate, left, unsent, next, held } = money
  // True for unpaid bills as well as for a debt beside them. It decides where the unsent text
  // goes: into the details when something is owed, into the title when nothing is.
  const owes = unpaid || left
  // Whatever becomes the title is kept out of the details. With unpaid bills, the other debt is a
  // line here; without them it is the title below and is not repeated. Empty parts are filtered
  // out, so no blank lines appear.
  const details = [unpaid?.details, unpaid && left, owes && unsent, next, held]
    .filter(Boolean)
    .join('\n')
  // No unpaid bills, but something else is owed. The row has no link, because this debt is taken
  // with the button of SettleBalance and not on the payment screen.
  if (!unpaid && left) {
    return (
      <ListRow
        leading={
          <ListItemIcon>
            <PaymentsOutlined color="error" />
          </ListItemIcon>
        }
        title={left}
        details={details}
        testId="tenant-left"
      />
    )
  }
  // Nothing is owed. Bills still unsent turn the row into a warning; otherwise it says that
  // nothing is outstanding.
  if (!unpaid) {
    return (
      <ListRow
        leading={
          <ListItemIcon>
            {unsent ? (
              <ReceiptLongOutlined color="warning" />
            ) : (
              <CheckCircleOutlined color="success" />
            )}
          </ListItemIcon>
        }
        title={unsent ?? 'Tidak ada tunggakan'}
        details={details}
        testId="tenant-paid"
      />
    )
  }
  // From here on unpaid is known to be set. Red is kept for late bills, and the row leads to the
  // payment screen only if canPay says so.
  return (
    <ListRow
      leading={
        <ListItemIcon>
          <PaymentsOutlined color={isLate ? 'error' : 'primary'} />
        </ListItemIcon>
      }
      title={
        <Typography color={isLate ? 'error' : undefined} sx={{ fontWeight: 700 }}>
          {unbroken(unpaid.title)}
        </Typography>
      }
      details={details}
      to={unpaid.canPay ? `/terima-bayar?penghuni=${customerId}` : undefined}
      testId="tenant-unpaid"
    />
  )
}
