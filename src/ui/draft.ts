import { useEffect, useRef } from 'react'
import { isObject, type JsonObject, readJson } from '../values/json'
import { useCoreClient } from './core'

/**
 * What somebody typed and has not saved, kept on this phone outside of the database, because a
 * phone ends an app in the background without a word. Only who typed it gets it back.
 */
export function useDraft(name: string | undefined, onFound: (typed: JsonObject) => void) {
  const core = useCoreClient()
  const key = useRef<string>(undefined)
  const latest = useRef(onFound)
  latest.current = onFound
  useEffect(() => {
    if (!name) return
    let isGone = false
    core.signIn.userId().then((userId) => {
      if (isGone) return
      key.current = `draft/${userId}/${name}`
      const typed = readJson(localStorage.getItem(key.current), 'draft')
      latest.current(isObject(typed) ? typed : {})
    })
    return () => {
      isGone = true
    }
  }, [core, name])

  return {
    keep(typed: object) {
      if (!key.current) return
      if (Object.keys(typed).length === 0) return localStorage.removeItem(key.current)
      try {
        localStorage.setItem(key.current, JSON.stringify(typed))
      } catch {
        // The phone is full: what was typed still stands on the screen.
      }
    },
    drop() {
      if (key.current) localStorage.removeItem(key.current)
    },
  }
}

/** Of everybody who typed on this phone: what it was about is gone. */
export function forgetDrafts(name: string) {
  for (const key of Object.keys(localStorage)) {
    if (key.startsWith('draft/') && key.endsWith(`/${name}`)) localStorage.removeItem(key)
  }
}
