/*
 * Sends waiting messages through the cloud's relay, in batches, and writes the outcome into their
 * rows. A tick first refreshes the relay setting, then `sendWhatsAppQueue` picks the messages that
 * are due, posts them in one call and notes the results in one transaction. The rows hold the
 * whole retry state: the count of failures stands at the start of `error`, and `updated_at` tells
 * when the last attempt began.
 */
import { appClock, isoUtc } from '../../db/clock'
import type { LocalDb } from '../../db/local-db'
import { updateRow } from '../../db/rows'
import type { Row } from '../../db/schema/tables'
import { normalizeWhatsAppPhone } from '../../platform/chat-link'
import type { AppContext } from '../../store/app-context'
import { hasBusinessProfile } from '../../store/first-screen'
import { hasPassed, SECOND } from '../../store/periodic-work'
import { AppError } from '../../values/app-error'
import { isObject, isText, type JsonObject } from '../../values/json'
import { checkRelay, isRelayOn, RELAY_TIMEOUT, saveRelayStatus } from './relay'

type Message = Row<'outgoing_messages'>

interface SendOutcome {
  sent: number
  retried: number
  failed: number
  status?: 'BUSY' | 'DISABLED' | 'ERROR'
}

const BATCH = 20
const MOST_ATTEMPTS = 5
const MOST_ERROR_SIGNS = 500
/** In seconds, by the number of attempts that failed. */
const pauses = [0, 30, 120, 600, 1800, 3600, 10800, 21600, 43200, 86400]

const nothingSent = (status?: SendOutcome['status']): SendOutcome => ({
  sent: 0,
  retried: 0,
  failed: 0,
  ...(status && { status }),
})

/** What waits for WhatsApp leaves without anybody's doing, once the owner's account is connected. */
export async function sendWhatsAppQueueTick(app: AppContext) {
  if (!hasBusinessProfile(app.db) || !(await app.cloud.apiToken())) return
  // When the check fails, the setting stored last decides whether to send.
  await checkRelay(app).catch(() => {})
  await sendWhatsAppQueue(app)
}

const sending = new WeakSet<LocalDb>()

export async function sendWhatsAppQueue(app: AppContext): Promise<SendOutcome> {
  const { db } = app
  // Nothing is awaited between this test and `add`, so two calls can't both get through and send
  // the same rows twice.
  if (sending.has(db)) return nothingSent('BUSY')
  if (!isRelayOn(db)) return nothingSent('DISABLED')
  sending.add(db)
  try {
    return await sendBatch(app)
  } catch (error) {
    app.errorLog.record(error, 'whatsapp')
    return nothingSent('ERROR')
  } finally {
    sending.delete(db)
  }
}

async function sendBatch(app: AppContext) {
  const { db } = app
  const now = appClock()
  const batch = waitingMessages(db, now.getTime())
  if (batch.length === 0) return nothingSent()
  // An `AppError` becomes the answer and counts as a failed attempt for the batch. Other errors go
  // up to `sendWhatsAppQueue`, which records them and leaves the rows as they were.
  const answer = await send(app, batch).catch((error) => {
    if (error instanceof AppError) return error
    throw error
  })
  if (answer instanceof AppError && answer.code === 'WHATSAPP_DISABLED') {
    // Turned off here, later ticks send nothing until a check finds the relay on again; the
    // messages keep their count.
    saveRelayStatus(db, { enabled: false, available: true })
    return nothingSent('DISABLED')
  }
  // Takes the time from before the call, so the next pause includes the time that the request
  // took.
  return noteResults(db, batch, answer, isoUtc(now))
}

/**
 * Up to 500 are read before twenty are cut off, so that messages still pausing at the front don't
 * hold up due ones behind them.
 */
const waitingMessages = (db: LocalDb, now: number) =>
  db
    .select<Message>(
      `SELECT * FROM outgoing_messages WHERE channel = 'WHATSAPP_CLOUD' AND status = 'PENDING'
       ORDER BY created_at, id LIMIT 500`,
    )
    .filter((message) => isDue(message, now))
    .slice(0, BATCH)

function isDue({ error, updated_at }: Message, now: number) {
  // "#2 sibuk" gives 120 seconds; a message without an error has no pause.
  const pause = pauses[Math.min(failedAttempts(error), pauses.length - 1)] ?? 0
  return hasPassed(pause * SECOND, Date.parse(updated_at), now)
}

/** They are counted at the beginning of the error's text: "#2 sibuk" */
const failedAttempts = (error: string | null) => Number(/^#(\d+) /.exec(error ?? '')?.[1] ?? 0)

/** The results by the id under which each message was sent. */
async function send({ cloud }: AppContext, batch: readonly Message[]) {
  const messages = batch.map(({ id, to, body }) => ({
    id: relayId(id),
    to: normalizeWhatsAppPhone(to),
    body,
  }))
  const { results } = await cloud.callJson('POST', '/api/v1/devices/whatsapp/send', {
    body: { messages },
    timeoutMs: RELAY_TIMEOUT,
  })
  const list = Array.isArray(results) ? results.filter(isObject) : []
  return new Map(list.map((result) => [String(result.id), result]))
}

/**
 * "m:10" travels as "m10", so results must be looked up by this form too.
 */
const relayId = (id: string) => id.replace(/[^A-Za-z0-9_-]/g, '')

function noteResults(
  db: LocalDb,
  batch: readonly Message[],
  answer: Map<string, JsonObject> | AppError,
  at: string,
) {
  const outcome = nothingSent()
  db.transaction(() => {
    for (const { id } of batch) {
      // It may have been erased or sent meanwhile.
      const now = db.selectOne<Pick<Message, 'status' | 'error'>>(
        'SELECT status, error FROM outgoing_messages WHERE id = ?',
        [id],
      )
      if (now?.status !== 'PENDING') continue
      // A message that the answer leaves out gets an empty result, which counts as a failure to be
      // retried.
      const result =
        answer instanceof AppError ? { error: answer.message } : (answer.get(relayId(id)) ?? {})
      const [counted, changes] = afterAttempt(now, result, at)
      outcome[counted] += 1
      updateRow(db, 'outgoing_messages', { ...changes, updated_at: at }, 'id = ?', [id])
    }
  })
  return outcome
}

function afterAttempt({ error }: Pick<Message, 'error'>, result: JsonObject, at: string) {
  const status = result.status ?? 'RETRY'
  if (status === 'SENT') return ['sent', { status, sent_at: at, error: null }] as const
  const attempts = failedAttempts(error) + 1
  const reason = isText(result.error) ? result.error : 'gagal'
  // The cut takes from the end, so the count in front survives.
  const changes = { error: `#${attempts} ${reason}`.slice(0, MOST_ERROR_SIGNS) }
  // After "#4 sibuk" one more failure makes five and ends in FAILED. A status other than SENT or
  // RETRY ends there at the first attempt.
  return status === 'RETRY' && attempts < MOST_ATTEMPTS
    ? (['retried', changes] as const)
    : (['failed', { ...changes, status: 'FAILED' }] as const)
}
