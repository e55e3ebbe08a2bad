import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { startVideoSite } from '@/platform/standins/videosite'
import { startWeb } from '@/platform/standins/web'
import { factsOf, readPage } from '../downloader'
import { findPictures } from './pictures'
import { readStoryboard, storyboardOf } from './storyboard'
import { bestLanguage, readSubtitles } from './subtitles'
import { findVideos } from './youtube'

let folder: string
let site: Awaited<ReturnType<typeof startVideoSite>>
let web: Awaited<ReturnType<typeof startWeb>>
beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'zq-search-'))
  ;[site, web] = await Promise.all([startVideoSite(), startWeb()])
  const env = { ...web.env, ...site.env, ZRQ_USER_DATA: folder }
  for (const [name, value] of Object.entries(env)) vi.stubEnv(name, value)
})
afterAll(async () => {
  vi.unstubAllEnvs()
  await Promise.all([site.close(), web.close()])
  await rm(folder, { recursive: true })
})
const link = () => `${site.url}/watch?v=harbour00001`

test('a search names videos only, and tells what each is', async () => {
  const found = await findVideos(' Lissabon ')
  expect(found.map(({ id, duration, views }) => [id, duration, views])).toEqual([
    ['harbour00001', 40, 1200],
    ['lecture00001', 5400, 90],
    ['nowlive00001', 0, 3],
  ])
  // A query of blanks ends before any server is asked.
  expect(await findVideos('  ')).toEqual([])
})

test('the first front-end server that answers is asked; one that failed rests', async () => {
  const hits = [
    { type: 'video', videoId: 'a', title: 'A', lengthSeconds: 9, videoThumbnails: [{ url: 's', width: 1 }] },
    { type: 'channel', title: 'C' },
  ]
  const { startServer } = await import('@/platform/standins/server')
  const asked: string[] = []
  const serve = (status: number) =>
    startServer((request, response) => {
      asked.push(`${status} ${request.url}`)
      response.writeHead(status).end(JSON.stringify(hits))
    })
  const [broken, good] = await Promise.all([serve(500), serve(200)])
  // The spaces after the comma and the closing slash are deliberate: the list has to be read in
  // spite of them.
  vi.stubEnv('ZQ_VIDEO_FRONTENDS', `${broken.url}, ${good.url}/`)
  for (const words of ['one', 'two'])
    expect(await findVideos(words)).toMatchObject([{ id: 'a', duration: 9 }])
  // The first search meets the 500 and moves on to the 200; the second goes straight to the good
  // server, so three requests serve two searches.
  expect(asked.map((one) => one.slice(0, 3))).toEqual(['500', '200', '200'])
  vi.stubEnv('ZQ_VIDEO_FRONTENDS', 'off')
  await Promise.all([broken.close(), good.close()])
})

test('a video tells its facts, its preview sheets and, elsewhere, what is said', async () => {
  const { page } = await readPage(link())
  expect(factsOf(page)).toMatchObject({
    id: 'harbour00001',
    duration: 40,
    language: 'pt',
    thumbnail: expect.stringContaining('-480.jpg'),
    heatmap: expect.arrayContaining([{ start_time: 20, end_time: 30, value: 1 }]),
  })
  // `toBe` compares identity: the second call has to hand back the very same object, not an equal
  // one.
  expect((await readPage(link())).page, 'the page is read once').toBe(page)
  expect(await readStoryboard(link())).toMatchObject({
    intervalS: 1,
    count: 40,
    cols: 5,
    rows: 4,
    tileW: 160,
  })
  // A link to the searched site yields no subtitles unless the caller says they are needed.
  expect(await readSubtitles(link())).toEqual({ vtt: null, lang: null })
  expect(await readSubtitles(link(), { needed: true })).toMatchObject({ lang: 'pt' })
  // With another host named, the same link no longer counts as the video site: the storyboard is
  // refused, and subtitles are fetched without `needed`.
  vi.stubEnv('ZQ_YOUTUBE_HOST', 'elsewhere')
  await expect(readStoryboard(link())).rejects.toThrow('not a YouTube video link')
  expect(await readSubtitles(link())).toMatchObject({ lang: 'pt', vtt: expect.stringContaining('Boote') })
  vi.stubEnv('ZQ_YOUTUBE_HOST', site.env.ZQ_YOUTUBE_HOST)
})

test('the sheets with the largest pictures are taken, and no more of them than the video has', () => {
  const board = (width: number, sheets: number) => ({
    format_note: 'storyboard',
    width,
    rows: 3,
    columns: 3,
    fps: 0.5,
    fragments: Array.from({ length: sheets }, (_, at) => ({ url: `${width}-${at}` })),
  })
  // Two sheets of 3 × 3 offer 18 places, and 0.5 frames a second means one picture every 2 s. 33 s
  // / 2 s is 16.5, rounded to 17, so the last place stays unused.
  expect(
    storyboardOf({ duration: 33, formats: [board(48, 1), board(320, 2), { width: 1920 }] }),
  ).toMatchObject({
    intervalS: 2,
    count: 17,
    sheets: ['320-0', '320-1'],
  })
})

// In turn: an `-orig` track beats even an exact match, `pt` finds `pt-BR` by its first part, a
// language without a match gets the first in sorted order, and an empty list gives nothing.
test.each([
  [['de', 'en', 'fr-orig'], 'de', 'fr-orig'],
  [['de', 'en', 'pt-BR'], 'pt', 'pt-BR'],
  [['en', 'de'], 'pt', 'de'],
  [[], 'de', undefined],
])('of subtitles in %j for a video in %s, %s are taken', (languages, own, best) => {
  expect(bestLanguage(languages, own)).toBe(best)
})

test('pictures come with their pages; a bot check says so', async () => {
  expect(await findPictures('eiffel tower')).toMatchObject([
    {
      title: 'Eiffel Tower',
      width: 1200,
      image: expect.stringMatching(/\.webp$/),
      page: 'https://photos.example/1',
    },
  ])
  // Only the list request is refused, so the token is still found and the error stems from the
  // second step.
  web.refusals.set('/duckduckgo/i.js', 202)
  await expect(findPictures('eiffel tower')).rejects.toThrow('verlangen gerade eine Bot-Prüfung')
  web.refusals.set('/duckduckgo/i.js', 403)
  await expect(findPictures('eiffel tower')).rejects.toThrow('DuckDuckGo-Bilder HTTP 403')
})
