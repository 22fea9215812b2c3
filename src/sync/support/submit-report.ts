import { newId } from '../../db/ids'
import { savePhotoFiles } from '../../platform/photo-files'
import type { AppContext } from '../../store/app-context'
import type { OpenStore } from '../../store/store-service'
import { sanitizeDiagnostics } from '../../support/diagnostics'
import { AppError } from '../../values/app-error'
import type { JsonObject } from '../../values/json'
import {
  checkSupportText,
  MAX_PICTURES,
  reportCategories,
  storyProblem,
  whatsAppMissing,
} from './report-choices'
import { sendMessages, sendPictures } from './send-queue'
import { readCache } from './support-cache'
import { addToQueue, findQueued, picturePath, removeQueued } from './support-queue'

export interface NewReport {
  category: string
  story: string
  whatsApp: string
  /** As its reporter has seen it; null: it stays here. */
  info: JsonObject | null
}

/**
 * Stores a report with its pictures and sends it. Without a network it waits, and has no number yet.
 * What the makers refuse at once is an error, and does not stay.
 */
export async function submitReport(app: AppContext, report: NewReport, pictures: Uint8Array[]) {
  const hindrance = reportHindrance(app)
  if (hindrance) throw new AppError('SAMPLE', hindrance)
  await checkReport(app, report, pictures)
  const clientId = newId()
  await savePhotoFiles(
    app.phone.files,
    picturePath,
    pictures,
    (photos) => {
      const files = photos.map(({ id }) => id)
      addToQueue(app.db, {
        kind: 'ticket',
        clientId,
        files,
        body: {
          clientId,
          category: knownCategory(report.category),
          text: report.story.trim(),
          diag: report.info && sanitizeDiagnostics(report.info),
          reporterUserId: app.session?.userId ?? null,
          reporterName: app.session?.name ?? null,
          whatsapp: report.whatsApp.trim() || null,
          attachmentIds: files,
        },
      })
    },
    () => crypto.randomUUID(),
  )
  await sendNow(app, clientId)
  // They take their time, and nobody has to watch them.
  void sendPictures(app).catch((error) => app.errorLog.report(error, 'support'))
  const arrived = readCache(app.db).tickets.find((ticket) => ticket.clientId === clientId)
  return { clientId, number: arrived?.number ?? null }
}

export async function sendReply(store: OpenStore, number: string, text: string) {
  const problem = checkSupportText(text, 1)
  if (problem === 'TOO_SHORT') {
    throw new AppError('TEXT_TOO_SHORT', 'Tulis balasan dulu.').at('text')
  }
  if (problem) {
    throw new AppError('TEXT_TOO_LONG', 'Balasan terlalu panjang (paling banyak 2.000 huruf).')
  }
  const clientId = crypto.randomUUID()
  const body = { clientId, text: text.trim(), attachmentIds: [] }
  addToQueue(store.db, { kind: 'reply', clientId, number, body, files: [] })
  await sendNow(store, clientId)
}

/** What could not go now goes later. Who sees that it is refused still has it in the form. */
async function sendNow(store: OpenStore, clientId: string) {
  // It is stored by now, whatever goes wrong on the way.
  await sendMessages(store).catch(() => {})
  const refusal = findQueued(store.db, clientId)?.error
  if (!refusal) return
  await removeQueued(store, clientId)
  throw new AppError(refusal.code, refusal.message)
}

async function checkReport(
  { cloud }: AppContext,
  { story, whatsApp }: NewReport,
  pictures: Uint8Array[],
) {
  const problem = storyProblem(story)
  if (problem) {
    const code = checkSupportText(story, 1) === 'TOO_LONG' ? 'TEXT_TOO_LONG' : 'TEXT_TOO_SHORT'
    throw new AppError(code, problem).at('story')
  }
  if (!whatsApp.trim() && (await cloud.needsToken())) {
    throw new AppError('WHATSAPP_REQUIRED', whatsAppMissing).at('whatsApp')
  }
  if (pictures.length > MAX_PICTURES) {
    throw new AppError('TOO_MANY_PICTURES', 'Paling banyak 3 gambar.')
  }
}

const knownCategory = (code: string) =>
  reportCategories.find(({ value }) => value === code)?.value ?? 'OTHER'

/** In the sample store it would wait for a network that never comes, and go with the sample. */
export const reportHindrance = ({ cloud }: AppContext) =>
  cloud.isSample &&
  'Kos Contoh tanpa internet. Keluar dari Kos Contoh dulu, atau chat WhatsApp tim Dravio.'
