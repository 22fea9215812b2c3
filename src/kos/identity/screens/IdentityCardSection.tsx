/*
 * Shows what is stored of a tenant's card, with the number masked, and offers to type the number,
 * take a photo, view the card or delete it. The props carry only the masked state; the full number
 * and the photo are fetched when somebody asks to view them, and are held in the state of
 * CardButtons until the dialog closes. Typing, taking a photo and viewing first make sure that the
 * key is unlocked, so a locked phone stops them at the start.
 */
import BadgeOutlined from '@mui/icons-material/BadgeOutlined'
import DeleteOutlined from '@mui/icons-material/DeleteOutlined'
import PhotoCameraOutlined from '@mui/icons-material/PhotoCameraOutlined'
import VisibilityOutlined from '@mui/icons-material/VisibilityOutlined'
import { Button, Stack, Typography } from '@mui/material'
import { useState } from 'react'
import { pickPhoto } from '../../../platform/pickers'
import { askConfirmation } from '../../../ui/confirm'
import { useAction } from '../../../ui/core'
import type { CoreClient } from '../../../ui/core-connection'
import { KeyValueRow, PaddedSectionTitle } from '../../../ui/rows'
import { showErrorSnack } from '../../../ui/snackbar'
import { AppError } from '../../../values/app-error'
import { shortDateText } from '../../../values/days'
import type { TenantIdentityState } from '../identity-docs'
import { IdentityCardDialog, type OpenedCard } from './IdentityCardDialog'
import { NikDialog } from './NikDialog'
import { watermarkIdPhoto } from './watermark-photo'

interface IdentityCardProps {
  customerId: string
  state: TenantIdentityState
}

/** The identity card of a tenant, for who may see it. */
export const IdentityCardSection = ({ customerId, state }: IdentityCardProps) => (
  <>
    <PaddedSectionTitle>KTP (opsional, tersimpan terkunci di HP ini)</PaddedSectionTitle>
    <KeyValueRow label="NIK" value={state.nikMasked ?? 'belum diisi'} />
    <KeyValueRow label="Foto KTP" value={state.hasPhoto ? 'ada' : 'belum ada'} />
    {state.purgeOn && <KeyValueRow label="Dihapus otomatis" value={shortDateText(state.purgeOn)} />}
    <CardButtons customerId={customerId} state={state} />
    <Typography variant="caption" component="p" color="textSecondary">
      Foto diberi tanda air nama kos, tidak tampil di tautan, dan terhapus otomatis 6 bulan sesudah
      penghuni keluar.
    </Typography>
  </>
)

function CardButtons({ customerId, state: { isStored } }: IdentityCardProps) {
  const [typing, setTyping] = useState(false)
  // Going back to undefined closes the dialog and lets go of the number and the photo.
  const [opened, setOpened] = useState<OpenedCard>()
  // Yields no value of its own. The button takes undefined from run() as a failure, and opens the
  // number dialog only for another answer.
  const unlock = useAction((core) => () => ensureIdKeyUnlocked(core))
  // The text depends on the result: somebody who leaves the camera without a picture gets false,
  // and is not told that a photo was saved.
  const capture = useAction(
    (core) => () => captureIdPhoto(core, customerId),
    (isSaved) => (isSaved ? 'Foto KTP disimpan' : ''),
  )
  const view = useAction((core) => () => openCard(core, customerId))
  // No key is asked for here, unlike the other three, so a locked vault does not hold this button
  // back.
  const remove = useAction((core) => core.identity.remove, 'KTP dihapus')
  const askToRemove = async () => {
    const isSure = await askConfirmation({
      title: 'Hapus KTP?',
      text: 'Nomor dan foto KTP dihapus dari HP ini dan tidak bisa dikembalikan.',
      yes: 'Hapus',
      testId: 'ktp-delete-ok',
    })
    if (isSure) await remove.run(customerId)
  }
  // One flag for all four, so that a card can't be deleted, for instance, while its new photo is
  // still being saved.
  const busy = [unlock, capture, view, remove].some((action) => action.busy)
  return (
    <Stack direction="row" useFlexGap spacing={1} sx={{ flexWrap: 'wrap', my: 1.5 }}>
      <Button
        variant="outlined"
        startIcon={<BadgeOutlined />}
        disabled={busy}
        onClick={async () => setTyping((await unlock.run()) !== undefined)}
        data-testid="ktp-nik-btn"
      >
        Isi NIK
      </Button>
      <Button
        variant="outlined"
        startIcon={<PhotoCameraOutlined />}
        disabled={busy}
        onClick={() => capture.run()}
        data-testid="ktp-photo-btn"
      >
        Foto KTP
      </Button>
      {isStored && (
        <>
          <Button
            variant="outlined"
            startIcon={<VisibilityOutlined />}
            disabled={busy}
            onClick={async () => setOpened((await view.run())?.value)}
            data-testid="ktp-view"
          >
            Lihat KTP
          </Button>
          <Button
            variant="outlined"
            color="error"
            startIcon={<DeleteOutlined />}
            disabled={busy}
            onClick={askToRemove}
            data-testid="ktp-delete"
          >
            Hapus KTP
          </Button>
        </>
      )}
      {typing && <NikDialog customerId={customerId} onClose={() => setTyping(false)} />}
      {opened && <IdentityCardDialog card={opened} onClose={() => setOpened(undefined)} />}
    </Stack>
  )
}

/** Before anybody types a number or takes a photo that could not be kept. */
async function ensureIdKeyUnlocked(core: CoreClient) {
  // The plain false becomes an error, which ends the calling action before its next step.
  if (!(await core.identity.canOpen())) {
    throw new AppError('KTP_LOCKED', 'Data KTP terkunci di HP ini.')
  }
}

/** The photo leaves this page only with its watermark, and is stored only sealed. */
async function captureIdPhoto(core: CoreClient, customerId: string) {
  await ensureIdKeyUnlocked(core)
  // The watermark step scales down to a width of 1280 at most: a picture of 1600 by 1200 ends as
  // 1280 by 960.
  const picture = await pickPhoto('camera', { maxWidth: 1600, quality: 85 })
  if (!picture) return false
  const photo = await watermarkIdPhoto(picture, await core.identity.watermark())
  // Only the photo is passed, so a number that is already stored stays.
  await core.identity.save(customerId, { photo })
  return true
}

/** Asked anew each time: nothing of it may wait in the page's memory. */
async function openCard(core: CoreClient, customerId: string): Promise<OpenedCard> {
  // Asked once before both parts, or a locked vault would be reported twice, by the photo and by
  // the number.
  await ensureIdKeyUnlocked(core)
  // One part may fail while the other opens. With Promise.all a photo that can't be read would
  // also hide the number.
  const [photo, nik] = await Promise.allSettled([
    core.identity.photo(customerId),
    core.identity.nik(customerId),
  ])
  // Each failure is reported but not thrown, so the dialog opens even when both fail, with "KTP"
  // as its title in place of the number.
  for (const part of [photo, nik]) if (part.status === 'rejected') showErrorSnack(part.reason)
  // A fulfilled null means that nothing is stored and a rejection that it could not be opened; the
  // number is null in both cases, while the photo has a text for each.
  return {
    nik: nik.status === 'fulfilled' ? nik.value : null,
    photo: photo.status === 'fulfilled' ? photo.value : null,
    photoProblem:
      photo.status === 'fulfilled' ? 'Belum ada foto KTP.' : 'Foto KTP tidak bisa dibuka.',
  }
}
