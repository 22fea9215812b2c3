/*
 * Shows and switches the invite line, whose setting key and field come from the module catalog.
 * The view tells anyone whether it is shown and why they can't change it; the change itself is
 * left to the owner and leaves an audit row.
 */
import { moduleCatalog } from '../../catalog/module-catalog'
import { inviteLineShown } from '../../pos/printer/made-with-footer'
import { writeAudit } from '../../store/audit'
import { changeSetting } from '../../store/settings'
import type { StoreService } from '../../store/store-service'
import { AppError } from '../../values/app-error'

const { ownSetting, texts } = moduleCatalog.invite
const { key, field } = ownSetting.kos

const isOwner = ({ session }: StoreService) => session.systemRole === 'OWNER'

export interface InviteLineView {
  title: string
  hint: string
  /** Of the button that shows a receipt. */
  preview: string
  /**
   * Also true while nothing is stored: only `false` turns it off.
   */
  shown: boolean
  /** Why the signed-in person can't change it. */
  locked: string | undefined
}

export const inviteLineView = (store: StoreService): InviteLineView => ({
  title: texts.settingTitle,
  hint: texts.settingHint,
  preview: texts.preview,
  shown: inviteLineShown(store.db) !== false,
  locked: isOwner(store) ? undefined : texts.onlyOwner,
})

export function setInviteLine(store: StoreService, show: boolean) {
  // Checked again here, because `locked` in the view only informs.
  if (!isOwner(store)) throw new AppError('FORBIDDEN', texts.onlyOwner)
  // Setting and audit row are written together or not at all; the old value has to be read before
  // the change.
  store.db.transaction(() => {
    const before = { show: inviteLineShown(store.db) ?? null }
    changeSetting(store.db, key, { [field]: show })
    writeAudit(store, 'INVITE_SETTING', 'settings', key, { show }, { before })
  })
}
