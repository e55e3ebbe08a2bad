/*
 * Runs the whole slot search against made-up sources, a made-up vision model and a made-up
 * downloader, and checks what is picked, passed over and removed. The number at the end of a
 * picture's name is the fit that the model reports for it, so a test sets the ranking by choosing
 * names. The project path links calls: those that repeat a path within a test are expected to see
 * what earlier ones took or which source refused.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { FoundPicture, FoundVideo } from '@/host/bridge'
import type { WebSearchDeps } from './deps/types'
import { findForSlots } from './find'
import { noteLaid, refusedSources, sourcesLine } from './session'

beforeEach(() => {
  for (const method of ['log', 'warn'] as const) vi.spyOn(console, method).mockImplementation(() => {})
})
afterEach(() => {
  // One test switches to a fake clock, which would otherwise stay in place for the tests after it.
  vi.useRealTimers()
})

const picture = (name: string): FoundPicture => ({
  title: `boat ${name}`,
  image: `https://a.example/${name}.jpg`,
  thumbnail: `https://a.example/${name}.small.jpg`,
  width: 1200,
  height: 800,
  page: `https://a.example/${name}`,
  source: 'Bing',
})

const video = (id: string): FoundVideo => ({
  id,
  title: `boat ${id}`,
  description: '',
  duration: 60,
  url: `https://v.example/${id}`,
  thumbnail: `https://v.example/${id}.jpg`,
  channel: 'Sea',
  views: 1,
})

/** A model that gives each picture the fit that stands in its name. */
const askVision: NonNullable<WebSearchDeps['askVision']> = async (prompt, pictures, { format } = {}) => {
  const { properties } = format as { properties: Record<string, unknown> }
  const included = pictures.map(({ key }) => key)
  // A question whose format asks for marks is a separate one; here it always hears that there are
  // none.
  if ('marks' in properties) return { answer: '{"marks": []}', included }
  // Finds the picture's line in the prompt by its key and takes the digits right before the
  // closing quote. For a title ending in "same-1-9" the match passes over the 1, since no quote
  // follows it, and yields 9.
  const fitOf = (key: string) => Number(new RegExp(`^${key}: .*?(\\d+)"$`, 'm').exec(prompt)?.[1])
  // Apart from the title and the fit, each row holds the same numbers, so nothing else sets the
  // pictures apart.
  const rows = Object.keys(properties).map((key) => [
    key,
    [`boat ${fitOf(key)}`, fitOf(key), 5, 0, 0, 1, 0, 0],
  ])
  return { answer: JSON.stringify(Object.fromEntries(rows)), included }
}

/**
 * Runs on through all tests, so no id comes twice; a test that wants its own ids has to note the
 * count before it starts.
 */
let saved = 0
const downloadPicture = vi.fn(async (_: string, address: string) => ({
  id: `m${++saved}`,
  url: address,
  hash: /same/.test(address) ? 'same' : address,
}))

const slot = { query: 'boat', want: 'picture' }

test('no two inserts get the same picture, also not the same file from two places', async () => {
  const ddgImages = async () => ['same-1-9', 'same-2-9', '8', '2'].map(picture)
  const [one, two] = await findForSlots([slot, slot], '/p', { ddgImages, askVision, downloadPicture })
  // Both copies have fit 9 but the same hash, so the second insert has to move on to 8. The titles
  // are sorted because either insert may get the better picture.
  expect([one!.picked!.title, two!.picked!.title].sort()).toEqual(['boat 8', 'boat same-1-9'])
  const [three] = await findForSlots([slot], '/p', { ddgImages, askVision, downloadPicture })
  expect(three!.decision.twice).toBe(false)
})

test('a run takes no picture that the film has, but what one found that ended before its cut', async () => {
  const deps = { ddgImages: async () => ['9', '8'].map(picture), askVision, downloadPicture }
  const found = async (run: string) => (await findForSlots([slot], '/laid', deps, { run }))[0]!.picked!.title
  // The elements are awaited in order, so the first run is over before the second starts. Nothing
  // was noted as laid between them, which leaves picture 9 free; after noteLaid it belongs to the
  // film and 8 is next.
  expect([await found('stopped'), await found('again')]).toEqual(['boat 9', 'boat 9'])
  noteLaid('/laid')
  expect(await found('next')).toBe('boat 8')
})

test('copies that were loaded in vain leave the project again', async () => {
  const removed: string[] = []
  const ddgImages = async () => ['same-1-9', 'same-2-9', 'same-3-9', '8'].map(picture)
  const removeAsset = async (_: string, id: string) => removed.push(id)
  const first = saved + 1
  const picks = await findForSlots([slot, slot], '/s', { ddgImages, askVision, downloadPicture, removeAsset })
  // Rebuilds the ids of all downloads made in this test from the counter. Together, picks and
  // removals must match them exactly, so no file is left over and none is counted twice.
  const loaded = Array.from({ length: saved + 1 - first }, (_, at) => `m${first + at}`)
  expect([...picks.map(({ media }) => media!.id), ...removed].sort()).toEqual(loaded.sort())
  // Three addresses share one hash: one copy may stay and two have to go.
  expect(removed).toHaveLength(2)
})

test('other sources are tried unless everything was irrelevant', async () => {
  const outcome = async (names: string[], load: WebSearchDeps['downloadPicture'] = downloadPicture) => {
    const deps = { ddgImages: async () => names.map(picture), askVision, downloadPicture: load }
    const [pick] = await findForSlots([slot], '/q', deps)
    return [pick!.media, pick!.decision.reject_fallback]
  }
  const failing = async () => {
    throw new Error('HTTP 403')
  }
  // Only a list in which every picture was judged a poor fit blocks the fallback. A fitting
  // picture that fails to load, or an empty list, leaves it open.
  expect(await outcome(['1', '2'])).toEqual([null, true])
  expect(await outcome(['1', '9'], failing)).toEqual([null, false])
  expect(await outcome([])).toEqual([null, false])
})

test('where nobody can look, only what is free of marks by its source is taken', async () => {
  const commons = async () => [
    {
      title: 'boat',
      url: 'https://c.example/1.jpg',
      thumbnail: '',
      page: '',
      width: 9,
      height: 9,
      credit: 'Ada',
    },
  ]
  const blind = vi.fn(async () => {
    throw new Error('Ollama HTTP 404')
  })
  // Covers a missing vision model and one that fails at each question. Both times the picture with
  // fit 9 must lose to the archive's, because nobody could check it for marks.
  for (const askAnyone of [undefined, blind]) {
    const deps = { ddgImages: async () => ['9'].map(picture), commons, downloadPicture, askVision: askAnyone }
    const [pick] = await findForSlots([slot], '/r', deps)
    expect(pick!.media).toMatchObject({ webSource: 'Wikimedia', attribution: 'Ada' })
    expect(pick!.log).toContain('nicht angesehen')
  }
  expect(blind.mock.calls.length).toBeLessThanOrEqual(3)
})

test('a site that refuses is left alone for this run, and asked again in the next', async () => {
  const downloadSection = vi.fn(async () => {
    throw new Error("Sign in to confirm you're not a bot")
  })
  const deps = {
    youtube: vi.fn(async () => ['a', 'b', 'c'].map(video)),
    frameAt: async () => null,
    askVision,
    downloadSection,
  }
  const clip = { query: 'boat', want: 'video' }
  await findForSlots([clip], '/s', deps, { run: 'first' })
  const asked = deps.youtube.mock.calls.length
  expect(sourcesLine(refusedSources('/s'))).toMatch(/^Quellen: YouTube verweigert Downloads \(\d×: „Sign in/)
  await findForSlots([{ ...clip, query: 'ship' }], '/s', deps, { run: 'first' })
  // The phrase is new, so earlier results can't explain the unchanged count: the source was not
  // asked at all.
  expect(deps.youtube).toHaveBeenCalledTimes(asked)
  await findForSlots([clip], '/s', deps, { run: 'second' })
  expect(deps.youtube.mock.calls.length).toBeGreaterThan(asked)
})

test('a source with too many questions gets one again; one that can’t be reached is left out', async () => {
  vi.useFakeTimers({ shouldAdvanceTime: true })
  const busy = vi.fn(async () => {
    throw new Error('HTTP 429')
  })
  const gone = vi.fn(async () => {
    throw new Error('connect ECONNREFUSED')
  })
  const deps = { ddgImages: busy, openverse: gone, wikipedia: gone }
  // Not awaited yet, because the clock has to be moved on while the search is waiting to ask
  // again.
  const search = findForSlots([{ ...slot, queries: ['ship', 'ferry'] }], '/t', deps)
  await vi.advanceTimersByTimeAsync(10_000)
  const [pick] = await search
  expect(pick!.media).toBeNull()
  // Three phrases, "boat", "ship" and "ferry", each asked once and once more: 3 × 2 = 6.
  expect(busy).toHaveBeenCalledTimes(6)
  // This function stands for two sources, so the limit of four leaves two calls for each.
  expect(gone.mock.calls.length).toBeLessThanOrEqual(4)
})

test('a stop ends downloads that are under way', async () => {
  const stop = new AbortController()
  let ended = false
  const downloadSection = (_: string, __: unknown, signal?: AbortSignal) =>
    new Promise<never>((_resolve, reject) => {
      signal!.addEventListener('abort', () => {
        ended = true
        reject(signal!.reason)
      })
      // Stops from inside the download, after the listener is in place, so one is certainly under
      // way.
      stop.abort()
    })
  const deps = { youtube: async () => [video('a')], frameAt: async () => null, askVision, downloadSection }
  await expect(findForSlots([{ query: 'boat' }], '/u', deps, { signal: stop.signal })).rejects.toThrow(
    expect.objectContaining({ name: 'AbortError' }),
  )
  // The rejection alone could come from the search giving up its wait; this shows that the
  // download itself heard the stop.
  expect(ended).toBe(true)
})
