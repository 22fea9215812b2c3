/*
 * Keeps support tickets in memory, grouped by the install key that a phone sends in a header.
 * Calls from phones reach their tickets through that key, while a test plays the team with a
 * method that looks through all of them. A ticket is opened with the ids of its pictures, and the
 * pictures themselves follow in separate calls. Changes to tickets end in one method that stamps
 * the time and raises a shared counter, from which the list call makes its etag.
 */
import type { Accounts } from './accounts'
import { type CloudCall, type CloudCalls, Refusal } from './stand-in'

type Fields = Record<string, unknown>

interface Attachment extends Fields {
  id: string
  uploaded: boolean
  removed: boolean
}

interface Message extends Fields {
  from: string
  text: string
  attachments: Attachment[]
}

interface Ticket extends Fields {
  number: string
  clientId: string
  status: string
  updatedAt: string
  messages: Message[]
}

const TICKETS = '/api/v1/support/tickets'
const MAX_PICTURE = 8 * 1024 * 1024

/** The makers' help desk. A phone sees the reports that came with its own key. */
export class Support {
  readonly calls: CloudCalls
  /** Of each picture that arrived: its size. */
  readonly pictures = new Map<string, number>()
  /** No phone may report more than this in a day. */
  dailyLimit = 10
  readonly #accounts: Accounts
  readonly #byPhone = new Map<string, Ticket[]>()
  /**
   * Counts over all phones, so a change to one phone's ticket also outdates the etag of the
   * others.
   */
  #changes = 0

  constructor(accounts: Accounts) {
    this.#accounts = accounts
    this.calls = {
      [`GET ${TICKETS}`]: (call) => this.#list(call),
      [`POST ${TICKETS}`]: (call) => this.#open(call),
      [`POST ${TICKETS}/:number/messages`]: (call) => this.#reply(call),
      [`POST ${TICKETS}/:number/close`]: (call) =>
        this.#change(this.#find(call), { status: 'DONE', canReopen: true }),
      [`POST ${TICKETS}/:number/reopen`]: (call) =>
        this.#change(this.#find(call), { status: 'IN_PROGRESS', canReopen: false }),
      [`PUT ${TICKETS}/:number/attachments/:id`]: (call) => this.#takePicture(call),
    }
  }

  /**
   * Ordered by when each key was first seen, then by opening, so not strictly by time.
   */
  get tickets() {
    return [...this.#byPhone.values()].flat()
  }

  /** The team writes to whoever reported. */
  answer(number: string, text: string, change: Fields = {}) {
    // The number must exist; with an unknown one the push below throws a TypeError.
    const ticket = this.tickets.find((known) => known.number === number)!
    const at = new Date().toISOString()
    ticket.messages.push({ id: crypto.randomUUID(), from: 'TEAM', text, at, attachments: [] })
    // The given change comes last, so a test can set another status than NEED_INFO.
    this.#change(ticket, { status: 'NEED_INFO', lastReplyAt: at, ...change })
  }

  #list(call: CloudCall) {
    const etag = `"${this.#changes}"`
    // Runs before the etag is compared, so a malformed key is refused even when the etag matches.
    const own = this.#ownOf(call)
    if (call.headers.get('if-none-match') === etag) return new Response(null, { status: 304 })
    const since = call.query.get('since') ?? ''
    // Both sides are compared as text, which follows time as long as since has the form of
    // toISOString. Without since, the empty string lets every ticket through.
    const tickets = own.filter(({ updatedAt }) => updatedAt >= since)
    return Response.json({ tickets, at: new Date().toISOString() }, { headers: { etag } })
  }

  #open(call: CloudCall) {
    const { clientId, text, attachmentIds, category, reporterUserId, reporterName } = call.body
    const own = this.#ownOf(call)
    const known = own.find((ticket) => ticket.clientId === clientId)
    // A repeated clientId gets the ticket it already made. This stands before the limit, so a
    // phone that sends again after its tenth ticket is not refused.
    if (known) return known
    if (own.length >= this.dailyLimit) throw new Refusal(429, 'TOO_MANY_TICKETS', 'Batas harian.')
    const now = new Date().toISOString()
    // The number counts the tickets of all phones: with two stored, the next ends in 0003,
    // whatever the day.
    const ticket: Ticket = {
      number: `TK-${now.slice(0, 10).replaceAll('-', '')}-${String(this.tickets.length + 1).padStart(4, '0')}`,
      clientId: String(clientId),
      status: 'RECEIVED',
      category,
      app: 'kos',
      reporterUserId,
      reporterName,
      createdAt: now,
      updatedAt: now,
      lastReplyAt: null,
      closedAt: null,
      canReopen: false,
      messages: [messageOf(String(text), attachmentIds as string[])],
    }
    // This is the very array held in the map, so the push alone stores the ticket.
    own.push(ticket)
    return this.#change(ticket, {})
  }

  #reply(call: CloudCall) {
    const ticket = this.#find(call)
    const { clientId, text } = call.body
    // A reply sent twice is added once, and the ticket comes back without a new updatedAt.
    if (ticket.messages.some((message) => message.clientId === clientId)) return ticket
    ticket.messages.push({ ...messageOf(String(text), []), clientId })
    return this.#change(ticket, { status: 'IN_PROGRESS' })
  }

  #takePicture(call: CloudCall) {
    const ticket = this.#find(call)
    // Only ids named when the ticket was opened are found, because replies are stored with no
    // attachments.
    const picture = ticket.messages
      .flatMap(({ attachments }) => attachments)
      .find(({ id }) => id === call.params.id)
    if (!picture) throw new Refusal(404, 'NOT_FOUND', 'Gambar ini tidak dikenal.')
    // Exactly 8388608 bytes still pass.
    if (call.bytes.length > MAX_PICTURE) throw new Refusal(413, 'FILE_TOO_LARGE', 'Terlalu besar.')
    // An empty body is refused here too, as its first byte is undefined.
    if (call.headers.get('content-type') !== 'image/jpeg' || call.bytes[0] !== 0xff) {
      throw new Refusal(415, 'FILE_TYPE_INVALID', 'Hanya JPEG.')
    }
    picture.uploaded = true
    this.pictures.set(picture.id, call.bytes.length)
    this.#change(ticket, {})
  }

  #change(ticket: Ticket, change: Fields) {
    this.#changes += 1
    // The time comes last, so no change can set its own updatedAt. The ticket is altered in place
    // and returned.
    return Object.assign(ticket, change, { updatedAt: new Date().toISOString() })
  }

  #find(call: CloudCall) {
    // Looks only among the caller's own tickets, so another phone's number gives the same 404 as
    // an unknown one.
    const ticket = this.#ownOf(call).find(({ number }) => number === call.params.number)
    if (ticket) return ticket
    throw new Refusal(404, 'NOT_FOUND', 'Laporan tidak ada.')
  }

  #ownOf(call: CloudCall) {
    const key = call.headers.get('x-dravio-install') ?? ''
    if (!/^[\w-]{32,128}$/.test(key)) throw new Refusal(400, 'BAD_INSTALL', 'HP tidak dikenal.')
    // A call may come without a bearer; the key alone decides whose tickets are meant.
    if (call.bearer) this.#accounts.deviceOf(call)
    const own = this.#byPhone.get(key) ?? []
    // Stores the new array at once, so that what a caller pushes into it is kept.
    this.#byPhone.set(key, own)
    return own
  }
}

const messageOf = (text: string, pictureIds: string[]): Message => ({
  id: crypto.randomUUID(),
  from: 'USER',
  text,
  at: new Date().toISOString(),
  attachments: pictureIds.map((id) => ({ id, uploaded: false, removed: false, size: 0 })),
})
