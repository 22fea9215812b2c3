import { useEffect, useRef } from 'react'

const LONGEST_GAP_MS = 60
const SHORTEST_CODE = 3

type Key = Pick<KeyboardEvent, 'key' | 'ctrlKey' | 'altKey' | 'metaKey'>

/**
 * Tells a hand scanner, which types a code and Enter within a moment, from a person. The function
 * takes each key with its time and says whether it belonged to a scanner.
 */
export function scannedKeys(onScan: (code: string) => void) {
  let typed = ''
  let lastAt = Number.NEGATIVE_INFINITY
  return ({ key, ctrlKey, altKey, metaKey }: Key, at: number) => {
    if (at - lastAt > LONGEST_GAP_MS) typed = ''
    lastAt = at
    if (key === 'Enter' || key === 'Tab') {
      const code = typed.trim()
      typed = ''
      if (code.length < SHORTEST_CODE) return false
      onScan(code)
      return true
    }
    // Other keys have names: "Shift". Shortcuts stay the browser's.
    if ([...key].length !== 1 || ctrlKey || altKey || metaKey) return false
    typed += key
    return true
  }
}

const textFields = 'input, textarea, select, [contenteditable]'

// What was opened last gets the code, not the page below it.
const listeners: symbol[] = []

/** Calls with each code that a hand scanner types while no text field has the focus. */
export function useKeyboardScanner(onScan: (code: string) => void) {
  const latest = useRef(onScan)
  latest.current = onScan
  useEffect(() => {
    const me = Symbol()
    const isScanned = scannedKeys((code) => latest.current(code))
    const listen = (event: KeyboardEvent) => {
      if (listeners.at(-1) !== me || document.activeElement?.closest(textFields)) return
      if (!isScanned(event, event.timeStamp)) return
      event.preventDefault()
      event.stopPropagation()
    }
    listeners.push(me)
    window.addEventListener('keydown', listen, true)
    return () => {
      listeners.splice(listeners.indexOf(me), 1)
      window.removeEventListener('keydown', listen, true)
    }
  }, [])
}
