import { appClock, isoUtc, nowIso } from '../../db/clock'
import type { LocalDb } from '../../db/local-db'
import { changeRow } from '../../db/rows'
import { DAY } from '../../store/periodic-work'
import type { StickerCard } from './sticker-cards'

const KEPT_MS = 180 * DAY

/** Takes out, on all phones, the stickers that were switched off long ago; gives their number. */
export function purgeOldStickers(db: LocalDb) {
  const old = db.select<StickerCard>(
    'SELECT * FROM kos_gate_cards WHERE deleted_at IS NULL AND revoked_at < ?',
    [isoUtc(new Date(appClock().getTime() - KEPT_MS))],
  )
  if (old.length === 0) return 0
  const deleted_at = nowIso()
  db.transaction(() => {
    for (const card of old) changeRow(db, 'kos_gate_cards', card, { deleted_at })
  })
  return old.length
}
