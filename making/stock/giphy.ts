import { apiRequest, hasKey, removeApiKey, setApiKey } from '@/making/world/proxy'
import { explainFailure, ServiceError } from '@/making/world/services'

/** `ZQ_GIPHY_BASE` leads the host to another server with the same paths. */
const GIPHY_BASE_URL = 'https://api.giphy.com/v1'
/** Where older versions kept the user's key in the clear. */
const GIPHY_CUSTOM_KEY_STORAGE = 'giphy_api_key_custom'

type GifSize =
  'fixed_width_small' | 'fixed_width' | 'fixed_height' | 'original' | 'fixed_height_still' | 'original_still'

export interface Gif {
  id: string
  title: string
  images: Partial<Record<GifSize, { url: string; width?: string; height?: string }>>
}

interface GiphyAnswer {
  data?: Gif[]
  meta?: { status?: number; msg?: string }
}

const PLACEHOLDERS = [
  'your_giphy_sdk_key_here',
  'your_giphy_api_key',
  'your_key_here',
  'api_key',
  'undefined',
  'null',
]

export const isUsableGiphyKey = (key: unknown): key is string =>
  typeof key === 'string' &&
  key.length >= 10 &&
  !key.includes(' ') &&
  !PLACEHOLDERS.some((text) => key.toLowerCase().includes(text))

/** Whether there is a key to ask with. One that an older version left in the page's storage moves to the host. */
export async function findGiphyKey(): Promise<boolean> {
  const stored = localStorage.getItem(GIPHY_CUSTOM_KEY_STORAGE)
  if (stored !== null) {
    if (isUsableGiphyKey(stored) && !hasKey('giphy')) await setApiKey('giphy', stored)
    localStorage.removeItem(GIPHY_CUSTOM_KEY_STORAGE)
  }
  return hasKey('giphy')
}

/** The service doesn't take the key. */
export class GiphyKeyError extends Error {}

async function ask(path: string, query: Record<string, string | number>): Promise<GiphyAnswer> {
  const values = Object.entries(query).map(([name, value]) => `${name}=${encodeURIComponent(value)}`)
  const url = `${GIPHY_BASE_URL}${path}?${values.join('&')}`
  const { status, body } = await apiRequest<GiphyAnswer>({ service: 'giphy', url })
  const refusal = [401, 403].find((code) => code === status || code === body?.meta?.status)
  if (refusal) throw new GiphyKeyError(body?.meta?.msg || 'Ungültiger API Key')
  if (status < 200 || status >= 300)
    throw new Error(explainFailure(new ServiceError('GIPHY', `GIPHY API error: ${status}`, status, body)))
  return body
}

export interface GifSearch {
  kind: 'gifs' | 'stickers'
  /** Empty for what is liked most at the moment. */
  query: string
}

const PAGE_SIZES = { gifs: 25, stickers: 30 }
const RATINGS = { gifs: 'pg', stickers: 'g' }

export async function searchGiphy({ kind, query }: GifSearch, page = 1) {
  const limit = PAGE_SIZES[kind]
  const wanted = query.trim()
  const { data = [] } = await ask(`/${kind}/${wanted ? 'search' : 'trending'}`, {
    ...(wanted && { q: wanted }),
    limit,
    offset: (page - 1) * limit,
    rating: RATINGS[kind],
  })
  return { items: data, hasMore: data.length === limit }
}

/** Keeps a key that the service accepts; fails with its words for any other. */
export async function saveGiphyKey(key: string): Promise<void> {
  await setApiKey('giphy', key)
  await ask('/gifs/trending', { limit: 1, rating: 'pg' }).catch(async (error) => {
    await removeApiKey('giphy')
    throw error
  })
}
