import { signedIn } from '../../store/calls'
import { linkInboxPage, markLinkRequestDone } from './inbox-page'

export const linkApi = signedIn({
  inbox: linkInboxPage,
  markDone: markLinkRequestDone,
})
