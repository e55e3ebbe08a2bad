import { withPatience } from '@/common/async'
import { inEnglish } from '@/making/model'
import type { StockItem, searchJamendoTracks } from '@/making/stock'
import { isUsable, type MusicRequest, wordsOf } from './types'

/** Before each further try of a search that fails. One that finds nothing finds nothing the next time either. */
const AGAIN_AFTER_MS = [700, 700, 700]
const PAGE = 20

export interface SearchDeps {
  searchJamendoTracks: typeof searchJamendoTracks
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
  ({ instrumental }: MusicRequest, { searchJamendoTracks: search, signal }: SearchDeps): AskLibrary =>
  async ({ tags = '', text, speed }) => {
    const options = {
      order: 'popularity_total',
      search: text,
      vocalinstrumental: instrumental ? 'instrumental' : undefined,
      speed,
    }
    const ask = async () => {
      signal?.throwIfAborted()
      return search(tags, 1, PAGE, options)
    }
    return (await withPatience(ask, { pauses: AGAIN_AFTER_MS, isPassing: () => true, signal })).tracks
  }

/** The library is English, and its tags are short: for "ruhiges Klavier" these are "quiet piano", "piano" and "quiet". */
async function itsTags(words: readonly string[], signal?: AbortSignal): Promise<Question[]> {
  const phrases = (await inEnglish(words.join(', '), signal)).toLowerCase().split(/,\s*/)
  // The last word of a phrase is what it is about.
  const single = phrases.flatMap((phrase) => phrase.match(/[\p{L}\d-]+/gu)?.reverse() ?? [])
  const asked = words.map((word) => word.toLowerCase())
  return [...new Set([...phrases, ...single])]
    .filter((tags) => !asked.includes(tags))
    .map((tags) => ({ tags }))
}

/** The hits of the first word, and way to ask for it, that finds music. */
export async function plainSearch(request: MusicRequest, ask: AskLibrary, signal?: AbortSignal) {
  let failure: unknown = null
  const firstOf = async (ways: readonly Question[]) => {
    for (const way of ways)
      try {
        const hits = await ask(way)
        if (hits.some(isUsable)) return hits
      } catch (error) {
        failure = error
      }
    return []
  }
  const words = wordsOf(request)
  const ways = words.flatMap((word) => {
    const small = word.toLowerCase()
    return [{ tags: word }, ...(small === word ? [] : [{ tags: small }]), { text: word }]
  })
  const hits = await firstOf(ways)
  return { hits: hits.length || failure ? hits : await firstOf(await itsTags(words, signal)), failure }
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
