/*
 * Holds the text, hits and messages of a region search field and tells its listeners about each
 * change. A changed text first drops the running question, then searches at once for Indonesia or
 * after a quiet time for other countries. A shared counter numbers the questions, so that an
 * answer overtaken by typing, choosing or leaving is ignored.
 */
import { errorText } from '../../values/app-error'
import { isIndonesiaCode } from '../../values/country'
import type { RegionPick } from './region-pick'
import { isRegionQuery, normalizeRegionText } from './region-text'

export interface RegionSearch {
  text: string
  hits: readonly RegionPick[]
  message: string | undefined
  /** The search failed, and the same text can be searched again. */
  failed: boolean
  /** The cloud is being asked. */
  busy: boolean
}

interface RegionSource {
  load: () => Promise<void>
  search: (text: string, country: string | null | undefined) => Promise<RegionPick[]>
}

const QUIET_MS = 400

const nothingTyped: RegionSearch = {
  text: '',
  hits: [],
  message: undefined,
  failed: false,
  busy: false,
}

/** What a region search field shows. An answer counts only as long as its text stands there. */
export class RegionSearchState {
  /**
   * Replaced by a new object on each change, never altered in place: a reader that compares
   * references notices it.
   */
  current = nothingTyped
  readonly #source: RegionSource
  readonly #country: string | null | undefined
  readonly #listeners = new Set<() => void>()
  #timer: ReturnType<typeof setTimeout> | undefined
  /**
   * Also raised when a question is dropped, so the number of a running search no longer matches.
   */
  #asked = 0
  #isLoaded = false

  constructor(source: RegionSource, country: string | null | undefined) {
    this.#source = source
    this.#country = country
    if (isIndonesiaCode(country)) {
      const loaded = () => {
        this.#isLoaded = true
      }
      source.load().then(loaded, () => {}) // told by the search
    }
  }

  subscribe = (listener: () => void) => {
    this.#listeners.add(listener)
    return () => {
      this.#listeners.delete(listener)
      // With nobody watching, a waiting timer would still ask the cloud.
      if (this.#listeners.size === 0) this.#forgetQuestion()
    }
  }

  onQueryChanged = (text: string) => {
    this.#forgetQuestion()
    const isQuery = isRegionQuery(normalizeRegionText(text))
    if (!isQuery) return this.#show({ ...nothingTyped, text })
    // The earlier hits stay until the new answer comes. Busy is reset here because the dropped
    // question no longer does it.
    this.#show({ text, busy: false })
    if (isIndonesiaCode(this.#country)) return this.#searchHere()
    this.#timer = setTimeout(this.searchRemote, QUIET_MS)
  }

  /** The same text again, after a failure. */
  retry = () => this.onQueryChanged(this.current.text)

  pick = (): void => {
    this.#forgetQuestion()
    this.#show(nothingTyped)
  }

  searchRemote = () => {
    this.#show({ busy: true })
    return this.#search('Tidak ditemukan')
  }

  #searchHere() {
    if (!this.#isLoaded) {
      this.#show({ hits: [], message: 'Data wilayah sedang dimuat…', failed: false })
    }
    return this.#search(undefined)
  }

  async #search(noHits: string | undefined) {
    this.#asked += 1
    const asked = this.#asked
    // Both outcomes become a plain value, so a failure is shown as a message and this promise does
    // not reject for it.
    const answer = await this.#source.search(this.current.text, this.#country).then(
      (hits) => ({ hits, message: hits.length === 0 ? noHits : undefined, failed: false }),
      (error) => ({ hits: [], message: errorText(error), failed: true }),
    )
    // Stands before the comparison of numbers: even an overtaken answer proves that the regions
    // are loaded.
    if (!answer.failed) this.#isLoaded = true
    if (asked === this.#asked) this.#show({ ...answer, busy: false })
  }

  #forgetQuestion() {
    clearTimeout(this.#timer)
    this.#asked += 1
  }

  #show(changes: Partial<RegionSearch>) {
    this.current = { ...this.current, ...changes }
    for (const listener of this.#listeners) listener()
  }
}
