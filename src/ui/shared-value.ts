import { useSyncExternalStore } from 'react'

/** One value outside of any component, for what the whole app shows once. */
export function sharedValue<T>(initial: T) {
  let current = initial
  const listeners = new Set<() => void>()
  const subscribe = (listener: () => void) => {
    listeners.add(listener)
    return () => {
      listeners.delete(listener)
      // The app went on in another tab: a question left open must not greet the next person here.
      if (listeners.size === 0) current = initial
    }
  }
  return {
    get: () => current,
    set(value: T) {
      current = value
      for (const listener of listeners) listener()
    },
    use: () => useSyncExternalStore(subscribe, () => current),
  }
}
