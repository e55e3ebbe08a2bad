import type { StockItem, searchJamendoTracks } from '@/making/stock'
import { isUsable, type MusicRequest, wordsOf } from './types'
import { singleWords } from './words'

/** Tries of a search that fails. One that finds nothing finds nothing the next time either. */
export const SEARCH_TRIES = 4
export const RETRY_MS = 700
const PAGE = 20

export interface SearchDeps {
  searchJamendoTracks: typeof searchJamendoTracks
  sleep: (ms: number) => Promise<unknown>
  signal?: AbortSignal
}

interface Question {
  tags?: string
  text?: string
  speed?: string
}

export type AskLibrary = (question: Question) => Promise<StockItem[]>

/** Asks the library for one page of what is liked most. */
export const askingFor =
  ({ instrumental }: MusicRequest, { searchJamendoTracks: search, sleep, signal }: SearchDeps): AskLibrary =>
  async ({ tags = '', text, speed }) => {
    const options = {
      order: 'popularity_total',
      search: text,
      vocalinstrumental: instrumental ? 'instrumental' : undefined,
      speed,
    }
    for (let attempt = 1; ; attempt++) {
      signal?.throwIfAborted()
      try {
        return (await search(tags, 1, PAGE, options)).tracks
      } catch (error) {
        if (attempt === SEARCH_TRIES) throw error
        await sleep(RETRY_MS)
      }
    }
  }

/** The hits of the first word, and way to ask for it, that finds music. */
export async function plainSearch(request: MusicRequest, ask: AskLibrary) {
  let failure: unknown = null
  const words = wordsOf(request)
  for (const word of [...words, ...singleWords(words)]) {
    const small = word.toLowerCase()
    const ways: Question[] = [{ tags: word }, ...(small === word ? [] : [{ tags: small }]), { text: word }]
    for (const way of ways)
      try {
        const hits = await ask(way)
        if (hits.some(isUsable)) return { hits, failure }
      } catch (error) {
        failure = error
      }
  }
  return { hits: [], failure }
}

/** The first piece that is long enough, else the longest. */
export function pickTrack(hits: readonly StockItem[], length: number): StockItem | null {
  const usable = hits.filter(isUsable)
  const seconds = ({ duration = 0 }: StockItem) => duration
  return (
    usable.find((hit) => seconds(hit) >= length) ??
    usable.reduce<StockItem | null>((best, hit) => (best && seconds(best) >= seconds(hit) ? best : hit), null)
  )
}
