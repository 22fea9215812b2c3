/*
 * Gathers the operations on announcements into one object wrapped by signedIn; the screens reach
 * them as core.announcements under the names given here, so renaming a key means changing its
 * callers too.
 */
import { signedIn } from '../../store/calls'
import { announcementForm, sendAnnouncement } from './announcement-form'
import { announcementList } from './announcement-list'
import { announcementPage, nextUnansweredRoomMessage } from './announcement-page'
import { emergencyTemplates } from './emergencies'
import { closeAnnouncement, raiseEmergency } from './post-announcement'

export const announcementsApi = signedIn({
  list: announcementList,
  form: announcementForm,
  send: sendAnnouncement,
  page: announcementPage,
  nextMessage: nextUnansweredRoomMessage,
  close: closeAnnouncement,
  emergencyTemplates,
  raiseEmergency,
})
