import type { LocalDb } from '../db/local-db'
import { answerTaps } from '../store/periodic-work'
import { type PulledNews, readNews } from './pulled-news'

/** Follows up what other phones changed; logs its own failures. */
export type NewsListener = (news: PulledNews) => unknown

const listeners = new WeakMap<LocalDb, NewsListener[]>()
const telling = new WeakMap<LocalDb, Promise<void>>()

export const onNews = (db: LocalDb, listener: NewsListener) =>
  void listeners.set(db, [...(listeners.get(db) ?? []), listener])

/** Also what came before the app was closed or a run failed. Nobody who syncs has to wait for it. */
export function tellNews(db: LocalDb) {
  telling.set(
    db,
    newsFollowedUp(db)
      .then(() => tell(db))
      // What was not followed up is still stored.
      .catch(() => {}),
  )
}

/** Resolves when all that has come so far is followed up. */
export const newsFollowedUp = (db: LocalDb) => telling.get(db) ?? Promise.resolve()

async function tell(db: LocalDb) {
  const news = readNews(db)
  if (!news) return
  for (const listener of listeners.get(db) ?? []) {
    await answerTaps()
    await Promise.resolve(news)
      .then(listener)
      .catch(() => {})
  }
  news.forget()
}

const followers = new WeakMap<LocalDb, () => unknown>()

/** Called each time that a run ended well, and not waited for; logs its own failures. */
export const onSynced = (db: LocalDb, follow: () => unknown) => void followers.set(db, follow)

export const tellSynced = (db: LocalDb) =>
  void answerTaps()
    .then(followers.get(db))
    .catch(() => {})
