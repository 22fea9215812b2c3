/*
 * Turns the installed version, the stored settings and the update state into the words and numbers
 * that the screens show. `updatePage` gathers the three and leaves the card to `offerCard`, which
 * works from the state alone. An undefined field means that there is nothing to show in its place.
 * The same wording helpers serve the size, the date and the download's progress.
 */
import type { AppContext } from '../../store/app-context'
import { dateTimeShortText, localDay, shortDateText } from '../../values/days'
import { installedApp } from './check-update'
import type { UpdateChannel } from './update-feed'
import { readUpdateSettings } from './update-settings'
import { ownApp, type UpdatePhase, type UpdateState, updateState } from './update-state'

export interface UpdatePage {
  version: string
  channel: UpdateChannel
  phase: UpdatePhase
  /** "Terakhir diperiksa: 5 Mar 2026 08.07" */
  lastCheck: string | undefined
  info: string | undefined
  error: string | undefined
  copyProblem: string | undefined
  offer: OfferCard | undefined
}

export interface OfferCard {
  title: string
  /** "12 MB · 1 Mar 2026" */
  details: string
  isForced: boolean
  notes: string
  signerWarning: string | undefined
  button: string
  /** 0 to 100, and in words. */
  progress: { percent: number; text: string }
}

export async function updatePage(app: AppContext): Promise<UpdatePage> {
  // The waiting comes first: settings and state are then read in one go, so they belong to the
  // same moment.
  const { versionName } = await installedApp(app)
  const { channel, lastCheckAt } = readUpdateSettings(ownApp(app).db)
  const state = updateState(app)
  const { phase, info, error, copyProblem } = state
  return {
    version: versionName,
    channel,
    phase,
    lastCheck: lastCheckAt ? `Terakhir diperiksa: ${dateTimeShortText(lastCheckAt)}` : undefined,
    info,
    error,
    copyProblem,
    offer: offerCard(state),
  }
}

function offerCard(state: UpdateState): OfferCard | undefined {
  const { offer, received } = state
  if (!offer) return undefined
  const { file, feed, isForced, signerWarning } = offer
  // In a browser there is an offer without a file. Size 0 then gives 0 percent instead of a
  // division by zero, and the size is left out of the details, together with the dot.
  const size = file?.size ?? 0
  return {
    title: `Versi ${feed.version} tersedia`,
    details: [file && sizeText(size), dateText(feed.releaseDate)].filter(Boolean).join(' · '),
    isForced,
    notes: feed.notes,
    signerWarning,
    button: buttonText(state),
    progress: {
      percent: size > 0 ? (received / size) * 100 : 0,
      text: `Mengunduh ${sizeText(received)} dari ${sizeText(size)}`,
    },
  }
}

/**
 * The order decides. A damaged package asks for a new download even if its digest is still noted
 * as ready. Without a file, or with this very file ready, there is nothing to download. An error
 * changes the words only where a download is still to come.
 */
function buttonText({ offer, ready, isDamaged, error }: UpdateState) {
  if (isDamaged) return 'Unduh ulang'
  if (!offer?.file || ready === offer.file.sha256) return 'Pasang'
  return error ? 'Coba lagi' : 'Unduh & pasang'
}

/** "9,5 MB", and from 10 MB on without a fraction. */
export function sizeText(bytes: number) {
  // The limit is tested before rounding: 10,485,759 bytes are just under 10 and read "10,0 MB",
  // one byte more reads "10 MB".
  const megabytes = bytes / 1_048_576
  return `${megabytes.toFixed(megabytes < 10 ? 1 : 0).replace('.', ',')} MB`
}

/** "" for what is no date. */
export function dateText(text: string | null) {
  // A day without a time is that day everywhere.
  const moment = new Date(text?.length === 10 ? `${text}T00:00` : (text ?? ''))
  // JavaScript takes a bare 2026-03-01 as midnight UTC, which is still February further west; with
  // T00:00 it is midnight here. Null arrives as '' and is no date either.
  return Number.isNaN(moment.getTime()) ? '' : shortDateText(localDay(moment))
}

/** For the screen in place of all others. */
export async function requiredUpdate(app: AppContext) {
  const { versionName } = await installedApp(app)
  // Without an offer the text says "terbaru" instead of a number, and the notes are empty.
  const { offer } = updateState(app)
  return {
    text: `Versi di HP ini (${versionName}) sudah tidak didukung. Perbarui ke versi ${offer?.feed.version ?? 'terbaru'} agar aplikasi bisa dipakai lagi.\n\nData di HP tetap aman. Bila ingin, buat backup dulu dan simpan ke Google Drive atau WhatsApp.`,
    notes: offer?.feed.notes ?? '',
  }
}
