/*
 * Links lines of table bills to the web orders they came from, in both directions: from bill lines
 * to whole orders, and from one order to its lines on the bills. Stored links in
 * `online_order_items` come first. Lines without one are matched by what was ordered and by their
 * note.
 */
import type { LocalDb } from '../../db/local-db'
import { notFound } from '../../values/app-error'
import type { OnlineOrder } from './qr-bill-mirror'
import type { BillItem } from './restaurant-bill'

const QR_TABLE = 'QR_TABLE'
/**
 * A whole list travels as one JSON parameter, so the SQL text stays the same for any number of
 * ids.
 */
const listed = '(SELECT value FROM json_each(?))'

/** The orders from the web that these lines of table bills belong to. */
export function qrOrdersForLines(db: LocalDb, lineIds: readonly string[]): OnlineOrder[] {
  if (lineIds.length === 0) return []
  const ids = JSON.stringify(lineIds)
  const linked = db.select<{ id: string }>(
    `SELECT order_id AS id FROM online_order_items WHERE fnb_item_id IN ${listed} ORDER BY id`,
    [ids],
  )
  // Also finds orders through the bill that took them, for lines that no web order names directly.
  const onSameBill = db.select<{ id: string }>(
    `SELECT id FROM online_orders WHERE channel = ? AND fnb_order_id IN
       (SELECT order_id FROM fnb_order_items WHERE id IN ${listed}) ORDER BY id`,
    [QR_TABLE, ids],
  )
  // An order found both ways is kept once. The channel is checked at the end because the first
  // query doesn't look at it.
  return [...new Set([...linked, ...onSameBill].map(({ id }) => id))]
    .map((id) => {
      const order = db.selectOne<OnlineOrder>('SELECT * FROM online_orders WHERE id = ?', [id])
      if (!order) throw notFound('Pesanan online')
      return order
    })
    .filter(({ channel }) => channel === QR_TABLE)
}

/** The line of the web order that each line of the table's bill came from. */
export function fnbToOnlineItemIds(db: LocalDb, order: OnlineOrder): Map<string, string> {
  const links = new Map(
    db
      .select<{ id: string; fnb_item_id: string }>(
        `SELECT id, fnb_item_id FROM online_order_items
         WHERE order_id = ? AND coalesce(fnb_item_id, '') <> '' ORDER BY id`,
        [order.id],
      )
      .map((line) => [line.fnb_item_id, line.id]),
  )
  // Without a stored link there is nothing to compare other lines with.
  if (links.size === 0) return links
  const linked = db.select<BillItem>(
    `SELECT * FROM fnb_order_items WHERE id IN ${listed} ORDER BY created_at, id`,
    [JSON.stringify([...links.keys()])],
  )
  // If bill line A belongs to web line W, a split-off line B with the same signature is mapped to
  // W too, so several bill lines may share one web line. An equal note decides between candidates.
  // `same` has at least one entry, because `twinsOf` keeps only signatures found in `linked`.
  for (const twin of twinsOf(db, order, linked, links)) {
    const same = linked.filter((item) => signature(item) === signature(twin))
    const origin = same.find(({ note }) => note === twin.note) ?? same[0]!
    links.set(twin.id, links.get(origin.id)!)
  }
  return links
}

/**
 * A missing unit equals an empty one. Modifiers are compared as text, so the same choices in
 * another order count as different.
 */
const signature = ({ variant_id, uom_id, modifiers_json }: BillItem) =>
  `${variant_id}|${uom_id ?? ''}|${modifiers_json}`

/** Lines that the cashier split off, which no line of any web order names. */
function twinsOf(
  db: LocalDb,
  { number }: OnlineOrder,
  linked: readonly BillItem[],
  links: ReadonlyMap<string, string>,
): BillItem[] {
  const signatures = new Set(linked.map(signature))
  const notes = new Set(linked.map(({ note }) => note))
  // A note counts if a linked line has the same one or if one of its parts names the order: "Ani ·
  // QR 12" fits number 12 but not 1, since the whole part must match.
  const isOfOrder = ({ note }: BillItem) =>
    note !== null &&
    (notes.has(note) || note.split(' · ').some((part) => part.trim() === `QR ${number}`))
  // The inner `IS NOT NULL` is essential: a single NULL in the list would make `NOT IN` match no
  // row at all.
  return db
    .select<BillItem>(
      `SELECT * FROM fnb_order_items WHERE order_id IN ${listed} AND variant_id IN ${listed}
         AND id NOT IN (SELECT fnb_item_id FROM online_order_items WHERE fnb_item_id IS NOT NULL)
       ORDER BY created_at, id`,
      [
        JSON.stringify(linked.map(({ order_id }) => order_id)),
        JSON.stringify(linked.map(({ variant_id }) => variant_id)),
      ],
    )
    .filter((item) => !links.has(item.id) && signatures.has(signature(item)) && isOfOrder(item))
}
