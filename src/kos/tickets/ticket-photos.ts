import type { LocalDb } from '../../db/local-db'
import { changeRow, requireRow } from '../../db/rows'
import { writeAudit } from '../../store/audit'
import type { StoreService } from '../../store/store-service'
import { notFound } from '../../values/app-error'
import { isText, readJsonList } from '../../values/json'
import { linkRequestFileIds } from '../link-requests/link-requests'
import { readKosPhoto } from '../photos/kos-photos'
import type { Ticket } from './ticket-records'

/** A tenant's own report names files of the link instead, which this phone does not have. */
export const reportPhotoIds = ({ source, photo_ids_json }: Ticket) =>
  source === 'TAUTAN'
    ? []
    : readJsonList(photo_ids_json, 'kos_tickets.photo_ids_json').filter(isText)

/** The pictures that came with it, which the cloud has. */
export const ticketLinkFileIds = (db: LocalDb, { source, request_id }: Ticket) =>
  source === 'TAUTAN' ? linkRequestFileIds(db, request_id) : []

export const afterPhotoIds = ({ after_photo_ids_json }: Ticket) =>
  readJsonList(after_photo_ids_json, 'kos_tickets.after_photo_ids_json').filter(isText)

/** What the repair looks like, in the order in which it was taken. */
export const ticketAfterPhotos = (db: LocalDb, ticketId: string) =>
  db
    .select<{ id: string; show_on_link: number }>(
      `SELECT id, show_on_link FROM kos_photos
       WHERE owner_type = 'TICKET' AND owner_id = ? AND kind = 'SESUDAH' AND deleted_at IS NULL
       ORDER BY taken_at, id`,
      [ticketId],
    )
    .map(({ id, show_on_link }) => ({ id, isOnLink: show_on_link === 1 }))

/** Once it has been shown, its copy in the cloud stays. */
export function setAfterPhotoOnLink(store: StoreService, photoId: string, show: boolean) {
  store.requirePermission('services.operate')
  const { db } = store
  db.transaction(() => {
    const photo = requireRow(db, 'kos_photos', photoId, 'Foto')
    if (photo.owner_type !== 'TICKET') throw notFound('Foto')
    if ((photo.show_on_link === 1) === show) return
    changeRow(db, 'kos_photos', photo, show ? { show_on_link: 1, cloud: 1 } : { show_on_link: 0 })
    writeAudit(store, 'KOS_TICKET_PHOTO_LINK', 'kos_photos', photoId, { show })
  })
}

/** null: the picture was taken on another phone. */
export const readTicketPhoto = (store: StoreService, photoId: string) =>
  readKosPhoto(store, 'TICKET', photoId)
