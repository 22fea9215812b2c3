/*
 * One parcel is shown here with its warnings, photos, possible actions and trail, and a bar for
 * handing it out when the loaded page offers that. Nearly all of it follows from the loaded
 * ParcelPage: its flags and texts decide which rows appear, and this code doesn't work out rights
 * itself. Actions call the core with the parcel's id, while changing the recipient and settling a
 * claim first open a sheet. Only the open sheet is kept as state.
 */
import DeleteOutlined from '@mui/icons-material/DeleteOutlined'
import LockOpenOutlined from '@mui/icons-material/LockOpenOutlined'
import PersonSearchOutlined from '@mui/icons-material/PersonSearchOutlined'
import ReportOutlined from '@mui/icons-material/ReportOutlined'
import TaskAlt from '@mui/icons-material/TaskAlt'
import WhatsApp from '@mui/icons-material/WhatsApp'
import { Alert, Box, Card, List, Stack } from '@mui/material'
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { useParams } from 'react-router'
import { pickPhoto } from '../../../platform/pickers'
import { coreQuery, useAction, useCore, useCoreClient } from '../../../ui/core'
import { ListRow } from '../../../ui/ListRow'
import { Loaded } from '../../../ui/Loaded'
import { Page } from '../../../ui/Page'
import { usePictureUrl } from '../../../ui/picture-url'
import { ListSectionHeading } from '../../../ui/rows'
import { openWhatsAppChat } from '../../../ui/whatsapp-chat'
import type { ParcelPage } from '../parcel-page'
import { ClaimResultSheet } from './ClaimResultSheet'
import { HandOutBar } from './HandOutBar'
import { parcelIcon } from './kind-icons'
import { RecipientSheet } from './RecipientSheet'

export function Component() {
  const { id = '' } = useParams()
  const parcel = useCore((core) => core.parcels.page, id)
  // The key makes a new Parcel when the address moves to another id, so a sheet opened for one
  // parcel can't stay open over the next.
  return (
    <Page title={parcel.data?.number ?? 'Paket'} width={720}>
      <Loaded from={parcel}>{(loaded) => <Parcel key={id} parcel={loaded} />}</Loaded>
    </Page>
  )
}

/**
 * The bar stands outside the inner stack, which keeps it after the trail however long that grows.
 * It gets handOut as a prop of its own because the check here has already ruled out its absence.
 */
const Parcel = ({ parcel }: { parcel: ParcelPage }) => (
  <Stack component="section" sx={{ flex: 1 }}>
    <Stack spacing={1.5} sx={{ pb: 3 }}>
      <Warnings parcel={parcel} />
      <Card>
        <ListRow
          inItem
          icon={parcelIcon(parcel.kind)}
          title={parcel.title}
          details={parcel.details.join('\n')}
          testId="package-summary"
        />
      </Card>
      {parcel.photoIds.map((photoId) => (
        <Photo key={photoId} id={photoId} />
      ))}
      <Actions parcel={parcel} />
      <Box>
        <ListSectionHeading>Jejak (tidak bisa dihapus)</ListSectionHeading>
        <List disablePadding data-testid="package-trail">
          {parcel.trail.map(({ id, title, who }) => (
            <ListRow key={id} title={title} details={who} />
          ))}
        </List>
      </Box>
    </Stack>
    {parcel.handOut && <HandOutBar parcel={parcel} handOut={parcel.handOut} />}
  </Stack>
)

/**
 * These three don't exclude each other, and with none of them nothing is drawn. The claim's note
 * begins with a line break, which shows as one only through the pre-line style. A wrong payment
 * without a path becomes a plain row, as null is turned into undefined for the link.
 */
const Warnings = ({ parcel }: { parcel: ParcelPage }) => (
  <>
    {parcel.lockedText && (
      <Alert severity="error" data-testid="package-locked">
        {parcel.lockedText}
      </Alert>
    )}
    {parcel.claim && (
      <Alert severity="error" data-testid="package-claim" sx={{ whiteSpace: 'pre-line' }}>
        Penghuni bilang paket ini tidak ada. Cek jejak di bawah.
        {parcel.claim.note && `\n"${parcel.claim.note}"`}
      </Alert>
    )}
    {parcel.wrongPayments.map(({ id, title, details, path }) => (
      <Card key={id}>
        <ListRow
          inItem
          icon={ReportOutlined}
          title={title}
          details={details}
          to={path ?? undefined}
          testId="package-wrong-payment"
        />
      </Card>
    ))}
  </>
)

/** One whose time is over, or that is on another phone, leaves no gap. */
function Photo({ id }: { id: string }) {
  const core = useCoreClient()
  // A photo under an id is treated as fixed: with 'static' the query is not fetched again once it
  // has data, not even when queries are invalidated.
  const { data } = useQuery({ ...coreQuery(core.parcels.photo, id), staleTime: 'static' })
  const url = usePictureUrl(data)
  return (
    url && (
      <Box
        component="img"
        src={url}
        alt="Foto paket"
        sx={{ width: '100%', height: 180, objectFit: 'cover', borderRadius: '12px' }}
      />
    )
  )
}

function Actions({ parcel }: { parcel: ParcelPage }) {
  const { id, recipientLabel, tenants, hasCode, discardText, isSynced } = parcel
  // One value for both sheets means that at most one is open; undefined means none.
  const [asked, setAsked] = useState<'recipient' | 'claim'>()
  const close = () => setAsked(undefined)
  // The text has to come from the core before the chat can open. If notice fails, no chat opens.
  const tell = useAction((core) => async (occupantId: string) => {
    const { phone, text } = await core.parcels.notice(id, occupantId)
    await openWhatsAppChat(phone, text)
  })
  // The result tells whether a photo was chosen, and the message hangs on it. Backing out of the
  // picker gives undefined, so discard isn't called, the result is false and the message stays
  // empty.
  const discard = useAction(
    (core) => async () => {
      const photo = await pickPhoto('gallery', { maxWidth: 1600, maxHeight: 1600, quality: 85 })
      if (photo) await core.parcels.discard(id, photo)
      return photo !== undefined
    },
    (done) => (done ? 'Ditandai dibuang' : ''),
  )
  // The core's own function is handed over as it is, so the id is given at run, in the row below.
  // The claim works the same way.
  const unlock = useAction((core) => core.parcels.unlock, 'Kunci dibuka')
  // The text says that the owner has been told only if the parcel is synced; otherwise it confirms
  // no more than the record.
  const claim = useAction(
    (core) => core.parcels.recordClaim,
    isSynced ? 'Klaim dicatat. Pemilik diberi tahu.' : 'Klaim dicatat',
  )
  // The card hides itself when it holds no list item, which spares a second copy of all the row
  // conditions. This relies on ListRow drawing an li: with another element the card would vanish
  // even with rows in it. A new action needs only its own condition.
  return (
    <Card sx={{ '&:not(:has(li))': { display: 'none' } }}>
      <List disablePadding>
        {recipientLabel && (
          <ListRow
            icon={PersonSearchOutlined}
            title={recipientLabel}
            onClick={() => setAsked('recipient')}
            testId="package-recipient"
          />
        )}
        {tenants.map((tenant) => (
          <ListRow
            key={tenant.id}
            icon={WhatsApp}
            title={`Kirim WA ke ${tenant.name}`}
            details={hasCode ? 'Berisi kode ambil' : 'Kabar paket'}
            disabled={tell.busy}
            onClick={() => tell.run(tenant.id)}
            trailing={null}
            testId={`package-wa-${tenant.id}`}
          />
        ))}
        {discardText && (
          <ListRow
            icon={DeleteOutlined}
            title="Tandai dibuang (wajib foto)"
            details={discardText}
            disabled={discard.busy}
            onClick={() => discard.run()}
            trailing={null}
            testId="package-discard"
          />
        )}
        {parcel.canUnlock && (
          <ListRow
            icon={LockOpenOutlined}
            title="Buka kunci"
            details="Sesudah bicara dengan penghuni"
            disabled={unlock.busy}
            onClick={() => unlock.run(id)}
            trailing={null}
            testId="package-unlock"
          />
        )}
        {parcel.canClaim && (
          <ListRow
            icon={ReportOutlined}
            title="Penghuni bilang paket tidak ada"
            disabled={claim.busy}
            onClick={() => claim.run(id)}
            trailing={null}
            testId="package-claim-new"
          />
        )}
        {parcel.claimResults.length > 0 && (
          <ListRow
            icon={TaskAlt}
            title="Selesaikan klaim"
            onClick={() => setAsked('claim')}
            testId="package-claim-settle"
          />
        )}
      </List>
      {asked === 'recipient' && <RecipientSheet parcel={parcel} onClose={close} />}
      {asked === 'claim' && <ClaimResultSheet parcel={parcel} onClose={close} />}
    </Card>
  )
}
