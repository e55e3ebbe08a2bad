/*
 * Looks up pictures on DuckDuckGo in two requests: the ordinary result page yields a vqd token,
 * and the JSON list is then asked for with that token and the same encoded words. Both requests
 * share one helper, which turns a bot check or a failed status into an error, so a blank query is
 * the quiet way to an empty result.
 */
import type { FoundPicture } from '@/host/bridge'
import { type HttpAnswer, placeOf, readText, send } from '@/host/ground/http'

const SITE = 'https://duckduckgo.com'

const WITHIN_MS = 15_000
const USER_AGENT = 'Mozilla/5.0 (compatible; Zerquill/1.0)'
const MOST_BYTES = 8 * 1024 ** 2

interface Hit {
  title?: string
  image?: string
  thumbnail?: string
  width?: number
  height?: number
  url?: string
  source?: string
}

const isBotCheck = ({ status }: HttpAnswer, text: string) =>
  status === 202 || /anomaly-modal|challenge-form|bots use duckduckgo/i.test(text)

async function ask(path: string): Promise<string> {
  const headers = { 'User-Agent': USER_AGENT, Referer: `${SITE}/` }
  const answer = await send({ url: placeOf(SITE + path), headers, within: WITHIN_MS })
  const text = await readText(answer, MOST_BYTES)
  // Tested ahead of the status, because a bot check can arrive as a 202, which lies in the success
  // range.
  if (isBotCheck(answer, text)) throw new Error('DuckDuckGo-Bilder verlangen gerade eine Bot-Prüfung')
  if (!answer.isOk) throw new Error(`DuckDuckGo-Bilder HTTP ${answer.status}`)
  return text
}

const pictureOf = (hit: Hit): FoundPicture => ({
  title: hit.title ?? '',
  image: hit.image!,
  thumbnail: hit.thumbnail || hit.image!,
  width: hit.width ?? null,
  height: hit.height ?? null,
  page: hit.url ?? '',
  source: hit.source ?? '',
})

export async function findPictures(query: string): Promise<FoundPicture[]> {
  const words = query.trim()
  if (!words) return []
  const q = encodeURIComponent(words)
  const token = /vqd=["']?([\d-]+)/.exec(await ask(`/?q=${q}&iax=images&ia=images`))?.[1]
  if (!token) throw new Error('DuckDuckGo gab kein vqd-Token')
  const list = await ask(`/i.js?l=wt-wt&o=json&q=${q}&vqd=${token}&f=,,,&p=1`)
  const { results = [] } = JSON.parse(list) as { results?: Hit[] }
  // Dropping hits without an image address first is what makes `hit.image!` in the mapping hold.
  return results.filter(({ image }) => image).map(pictureOf)
}
