/*
 * Tests the stock module against a fake desktop host, from the addresses it asks for to the assets
 * it hands back. A test sets the next answer, calls a search or an import, and checks the result
 * or the request that the fake recorded. The host's answer, the last request, the streamed
 * downloads and the keys are shared by all tests, so a test that depends on one of them sets or
 * clears it first. The modules are loaded only after the fake is in place.
 */
import { beforeAll, beforeEach, expect, test, vi } from 'vitest'
import type { ApiProxyRequest } from '@/host/bridge'
import type * as ShellProxy from '@/making/world/proxy'
import type * as Stock from '.'

/**
 * Each test sets this before it searches; the fake host gives it back for any request.
 */
let answer: { status: number; body: unknown }
let asked: ApiProxyRequest
const streamed: unknown[][] = []
/**
 * Keys that the code under test stored with the host. The key status reads it for GIPHY, so a
 * stored key shows up there.
 */
const keys: Record<string, string> = {}
const api = {
  apiProxy: {
    request: async (request: ApiProxyRequest) => {
      asked = request
      return { headers: {}, ...answer }
    },
    // Pixabay is left out, so its key has to come from the account and travel in the address.
    getKeyStatus: async () => ({ pexels: true, freesound: true, jamendo: true, giphy: 'giphy' in keys }),
    setKey: async (service: string, key: string) => {
      keys[service] = key
      return { success: true }
    },
  },
  download: {
    // Nine bytes of a type that says nothing, as the memory download test expects.
    url: async () => ({ success: true, data: new Uint8Array(9), contentType: 'binary/octet-stream' }),
    urlToFile: async (...given: unknown[]) => {
      streamed.push(given)
      return { success: true, path: given[1] }
    },
  },
  assetAPI: {
    // The duration differs from the whole seconds of a hit, which shows which of the two is kept.
    import: async () => ({ success: true, uuid: 'u1', metadata: { duration: 7.6 } }),
    resolve: async () => ({ success: true, path: '/p/assets/media/audio/a b.mp3' }),
  },
}
// Has to come before the dynamic imports below, so that a module reading the host while it loads
// finds the fake. The imports at the top are types alone and load nothing.
vi.stubGlobal('desktopApi', api)

let stock: typeof Stock
let proxy: typeof ShellProxy
beforeAll(async () => {
  stock = await import('.')
  proxy = await import('@/making/world/proxy')
  await proxy.initKeyStatus()
})
beforeEach(() => {
  // Set anew before each test, because the sign-out test clears it. The blank in the key shows
  // whether it gets encoded.
  proxy.setServerApiKeys({ pixabayApiKey: 'pix key' })
  vi.spyOn(console, 'log').mockImplementation(() => {})
})

test('a Pexels video is previewed small and imported large', async () => {
  // Neither file has dimensions, so the import falls back to the first one while the preview still
  // finds "sd".
  const files = [
    { quality: 'uhd', link: 'u' },
    { quality: 'sd', link: 's' },
  ]
  const hit = { id: 7, url: 'https://pexels.com/video/waves-at-dawn-123/', video_files: files }
  answer = { status: 200, body: { page: 2, total_results: 31, videos: [hit] } }
  const page = await stock.searchPexelsVideos('Meer & Wind', 2)
  expect(asked).toMatchObject({
    service: 'pexels',
    url: 'https://api.pexels.com/videos/search?query=Meer%20%26%20Wind&page=2&per_page=15',
  })
  expect(page).toMatchObject({ hasMore: true, totalResults: 31 })
  expect(page.videos[0]).toMatchObject({
    id: 'pexels_video_7',
    title: 'waves at dawn',
    preview: 's',
    downloadUrl: 'u',
  })
})

// For the upright project, 1920 by 1080 is too low for a height of 1920, so the choice moves on to
// 3840 by 2160, which covers both sides.
test.each([
  [{ width: 1920, height: 1080 }, [1920, 1080]],
  [{ width: 1280, height: 720 }, [1280, 720]],
  [{ width: 3840, height: 2160 }, [3840, 2160]],
  [{ width: 1080, height: 1920 }, [3840, 2160]],
])('a video for a project of %o comes in %j', async (canvasSettings, size) => {
  const { currentProject } = await import('@/making/world/projects')
  vi.spyOn(currentProject, 'get').mockReturnValue({ state: () => ({ canvasSettings }) } as never)
  // Out of order on purpose of the sorting, with one entry that has no size and must be passed
  // over.
  const sizes = [
    ['hd', 1280, 720],
    ['sd', 640, 360],
    ['hls', null, null],
    ['uhd', 3840, 2160],
    ['hd', 1920, 1080],
  ] as const
  // The link repeats the width, so the last expectation proves that size and address belong to the
  // same file.
  const video_files = sizes.map(([quality, width, height]) => ({ quality, width, height, link: `${width}` }))
  answer = { status: 200, body: { videos: [{ id: 7, url: '', width: 3840, height: 2160, video_files }] } }
  const [video] = (await stock.searchPexelsVideos('Meer')).videos
  expect([video!.width, video!.height, video!.downloadUrl]).toEqual([...size, `${size[0]}`])
})

test.each([
  [
    { videos: { tiny: { thumbnail: 'https://cdn.pixabay.com/1_tiny.jpg' } } },
    'https://cdn.pixabay.com/1_tiny.jpg',
  ],
  [{ videos: {}, picture_id: '55-9' }, 'https://i.vimeocdn.com/video/55-9_640x360.jpg'],
])('a Pixabay video is shown by its still: %j', async (hit, thumbnail) => {
  answer = { status: 200, body: { totalHits: 1, hits: [hit] } }
  expect((await stock.searchPixabayVideos('Meer')).videos[0]).toMatchObject({ thumbnail })
})

test('a key of the account goes into the request itself, and is gone after the sign-out', async () => {
  answer = { status: 200, body: { totalHits: 0, hits: [] } }
  await stock.searchPixabayImages('x')
  // No service is named, since the host would otherwise be asked to use a key of its own.
  expect(asked.service).toBeUndefined()
  expect(asked.url).toBe('https://pixabay.com/api/?q=x&page=1&per_page=15&image_type=photo&key=pix%20key')
  proxy.clearServerApiKeys()
  await expect(stock.searchPixabayImages('x')).rejects.toThrow('Pixabay API key not configured')
})

// The search asks for page 3 of 20, so its window ends at 60: a count of 60 is the end, 61 is not.
// Without a count, the number of tracks on the page decides.
test.each([
  [{ results_fullcount: 60 }, 20, false, 60],
  [{ results_fullcount: 61 }, 20, true, 61],
  [{}, 20, true, 20],
  [{}, 19, false, 19],
])('Jamendo with %j and %i tracks', async (headers, count, hasMore, totalResults) => {
  answer = { status: 200, body: { headers, results: Array.from({ length: count }, () => ({ id: '1' })) } }
  // The unknown speed must vanish while the valid option stays. The pattern below ends right after
  // the latter, and the empty tags add no parameter either.
  const page = await stock.searchJamendoTracks('', 3, 20, { speed: 'rasant', vocalinstrumental: 'vocal' })
  expect(page).toMatchObject({ hasMore, totalResults })
  expect(asked.url).toMatch(
    /limit=20&offset=40&include=musicinfo&order=popularity_total&fullcount=1&vocalinstrumental=vocal$/,
  )
})

// Two kinds of refusal arrive with status 200: a page that is no record is treated as 502, and
// Jamendo's own code 5 as 401. Its failure without a code becomes 400 and is told in the service's
// words.
test.each([
  [() => stock.searchFreesound('x'), 429, {}, 'Freesound bekommt zu viele Anfragen'],
  [
    () => stock.searchFreesound('x'),
    500,
    { error: 'getaddrinfo ENOTFOUND freesound.org' },
    'Keine Verbindung zum Internet.',
  ],
  [() => stock.searchPexelsImages('Meer'), 200, '<html>Anmelden</html>', 'Pexels antwortet gerade nicht'],
  [
    () => stock.searchJamendoTracks('x'),
    200,
    {
      headers: { status: 'failed', code: 5, error_message: 'Your credential is not authorized.' },
      results: [],
    },
    'Jamendo nimmt den Schlüssel nicht an',
  ],
  [
    () => stock.searchJamendoTracks('x'),
    200,
    { headers: { status: 'error', error_message: 'Bad order' } },
    'Jamendo hat die Anfrage abgelehnt: „Bad order“',
  ],
])('a refusal is told %#', async (search, status, body, message) => {
  answer = { status, body }
  await expect(search()).rejects.toThrow(message)
})

// A known ending in the path decides the type, even in capitals and before a query. Without one,
// the type that came with the bytes stays.
test.each([
  ['https://a.de/track.MP3?x=1', 'audio/mpeg'],
  ['https://a.de/track', 'binary/octet-stream'],
])('%s in the memory is %s', async (address, type) => {
  expect(await stock.downloadStockAsset(address, 'a')).toMatchObject({ type, size: 9, blob: { type } })
})

test('a hit is written into the project by the host, under a name of its own', async () => {
  const item = {
    id: 'jamendo_1',
    source: 'jamendo',
    type: 'audio',
    title: `Sunset & Sea! ${'x'.repeat(60)}`,
    preview: '',
    downloadUrl: 'https://a.de/track.MP3?x=1',
  } as const
  const asset = await stock.importStockAsset(item, '/p')
  // The cleaned title is cut at 40 characters: 14 from "Sunset & Sea! " and 26 of the 60 x.
  expect(streamed[0]![1]).toMatch(/^\/p\/assets\/media\/audio\/stock_Sunset___Sea__x{26}_\d+_\w+\.mp3$/)
  expect(stock.mediaItemOfStock(asset)).toMatchObject({
    id: 'u1',
    url: `local-media://${encodeURIComponent('/p/assets/media/audio/a b.mp3')}`,
    attribution: { license: 'Creative Commons (Jamendo)' },
  })
  // Emptied so that the set below counts just the next three imports. They run at once with the
  // same title and must still get three different targets.
  streamed.length = 0
  await Promise.all([1, 2, 3].map(() => stock.importStockAsset(item, '/p')))
  expect(new Set(streamed.map(([, target]) => target)).size).toBe(3)
  expect(await stock.importStockAsset({ ...item, type: 'video', duration: 8 }, '/p')).toMatchObject({
    duration: 7.6,
  })
  await expect(stock.importStockAsset(item, null)).rejects.toThrow('Speichere das Projekt zuerst')
})

test.each([
  ['a-real-key-4711', true],
  ['YOUR_GIPHY_API_KEY', false],
  ['too short', false],
])('the GIPHY key %s of an older version leaves the open storage', async (key, isKept) => {
  // An earlier case may have stored a key, and findGiphyKey doesn't overwrite one that the host
  // has. The status is read again so that the proxy notices the removal.
  delete keys.giphy
  await proxy.initKeyStatus()
  const stored = new Map([['giphy_api_key_custom', key]])
  vi.stubGlobal('localStorage', {
    getItem: (name: string) => stored.get(name) ?? null,
    removeItem: (name: string) => stored.delete(name),
  })
  expect(await stock.findGiphyKey()).toBe(isKept)
  // The old entry goes in every case, but just the usable key reaches the host. The second is
  // refused as a placeholder whatever its case, the third for its blank and its length of 9.
  expect([stored.size, keys.giphy]).toEqual([0, isKept ? key : undefined])
})
