/*
 * Runs the link downloads against a local video site, with the store in a temporary folder. The
 * tests share that store and run in order: later ones find the folder and the films that earlier
 * ones left. Where a test needs a fresh download, it asks for a language or section not used
 * before, which gives a new key. `frameNumber` tells which frame of the source is seen at a time,
 * at 25 frames a second.
 */
import { mkdir, mkdtemp, readdir, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import type { LinkOptions, LinkProgress } from '@/host/bridge'
import { ffmpegHandler } from '@/host/media'
import { frameNumber, startVideoSite } from '@/platform/standins/videosite'
import { downloadLink } from './download'
import { keepFor, leavers, originOf, removeLeftovers, type StoredLink } from './store'

let folder: string
let site: Awaited<ReturnType<typeof startVideoSite>>
beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'zq-links-'))
  site = await startVideoSite()
  // Has to happen before the first load, so that the store lies in the temporary folder.
  for (const [name, value] of Object.entries({ ...site.env, ZRQ_USER_DATA: folder })) vi.stubEnv(name, value)
  await ffmpegHandler.initialize()
})
afterAll(async () => {
  vi.unstubAllEnvs()
  await site.close()
  await rm(folder, { recursive: true })
})

const load = (link: string, options: LinkOptions = {}, signal?: AbortSignal) => {
  const told: Omit<LinkProgress, 'jobId'>[] = []
  return downloadLink(link, options, { signal, onProgress: (progress) => told.push(progress) }).then(
    (loaded) => ({ ...loaded, told }),
  )
}
const page = () => `${site.url}/watch?v=harbour00001`

test('a page gives the asked stretch, under its title, and keeps its link', async () => {
  const loaded = await load(page(), { section: { startS: 10.4, endS: 13 } })
  expect(loaded).toMatchObject({ title: site.videos.harbour00001.title, reused: false })
  expect(loaded.fileName).toBe('Der Hafen von Lissabon ein Morgen.mp4')
  // The cut starts at 10.4 s, and 10.4 × 25 = 260. Two seconds later it is 12.4 × 25 = 310.
  expect(await frameNumber(loaded.path, 0)).toBe(260)
  expect(await frameNumber(loaded.path, 2)).toBe(310)
  expect(loaded.told.map(({ phase, percent }) => [phase, percent])).toEqual([
    ['download', 0],
    ['download', 50],
    ['download', 100],
    ['done', 100],
  ])
  expect(await originOf(loaded.path)).toEqual({ url: page() })
  // The downloader's `facts.json` must be gone by now.
  expect(await readdir(dirname(loaded.path))).toEqual([loaded.fileName])
  expect(await load(page(), { section: { startS: 10.4, endS: 13 } })).toMatchObject({
    path: loaded.path,
    reused: true,
  })
})

test('a link to a film itself needs no downloader, and its stretches are cut from one file', async () => {
  const film = `${site.url}/films/M%C3%B6we.mp4`
  const piece = await load(film, { section: { startS: 3, endS: 5 } })
  expect(piece.fileName).toBe('Möwe.mp4')
  // One second into a piece that starts at 3 s is second 4 of the film, so frame 100.
  expect(await frameNumber(piece.path, 1)).toBe(100)
  // Counted after the piece: cutting it has already stored the whole film, so loading that must
  // not add a request.
  const requests = site.asked.length
  const whole = await load(film)
  expect(whole.reused).toBe(true)
  expect(await frameNumber(whole.path, 7)).toBe(175)
  expect(site.asked).toHaveLength(requests)
})

test('a search takes a short film, and only its beginning', async () => {
  const loaded = await load('', { search: 'lissabon' })
  expect(await originOf(loaded.path)).toEqual({ url: page() })
  // 29.96 × 25 = 749 is the last frame of the 30 seconds that a search takes without a section;
  // second 31 lies behind the end.
  expect(await frameNumber(loaded.path, 29.96)).toBe(749)
  await expect(frameNumber(loaded.path, 31)).resolves.toBe(0)
  await expect(load('', { search: 'die ganze geschichte' })).rejects.toThrow('kein kurzes Video')
})

test('what is asked for twice at once is loaded once, and goes on while one of both still waits', async () => {
  const stop = new AbortController()
  const options = { quality: 'analysis', language: 'de-DE' } as const
  const asked = site.asked.length
  const given = load(page(), options, stop.signal)
  const kept = load(page(), options)
  // Stops one of the two callers while both still wait; the other must get its file from the same
  // single request.
  setTimeout(() => stop.abort(new Error('stopped')), 100)
  await expect(given).rejects.toThrow('stopped')
  const { path } = await kept
  expect(await frameNumber(path, 30)).toBe(750)
  expect(site.asked.length - asked).toBe(1)
  expect(await originOf(path)).toEqual({ url: page(), language: 'de' })
})

test('a cancelled download leaves nothing behind', async () => {
  // The store already holds films from the tests above, so the folder is compared with this state
  // and not with an empty one.
  const before = await readdir(join(folder, 'link-downloads'))
  const stop = new AbortController()
  const given = downloadLink(
    page(),
    { language: 'fr' },
    {
      signal: stop.signal,
      onProgress: () => stop.abort(new Error('stopped')),
    },
  )
  await expect(given).rejects.toThrow('stopped')
  // The caller may hear of the stop before the half-made folder is removed, so this looks
  // repeatedly.
  await expect.poll(() => readdir(join(folder, 'link-downloads'))).toEqual(before)
})

// The rows fail at different steps: what isn't a web link in `linked`, addresses of the own
// network before a request goes out, the others once the page is read. `SITE` stands in the table
// because the site's address isn't known until `beforeAll` has run.
test.each([
  ['file:///etc/passwd', 'kein Link'],
  ['--exec=ls', 'kein Link'],
  ['http://127.0.0.1:9/a.mp4', 'eigenen Netz'],
  ['http://[::ffff:10.0.0.1]/a.mp4', 'eigenen Netz'],
  ['http://localhost/a.mp4', 'eigenen Netz'],
  ['SITE/@Reisezeit', 'not one video'],
  ['SITE/watch?v=robot0000001', "Sign in to confirm you're not a bot."],
  ['SITE/watch?v=nowlive00001', 'laufende Übertragung'],
  ['SITE/inside', 'Video unavailable'],
])('%s is refused: %s', async (link, reason) => {
  await expect(load(link.replace('SITE', site.url))).rejects.toThrow(reason)
})

test('old files make room, but none that a project plays or that was used today', async () => {
  const entry = (usedAt: number, isKept = false): StoredLink => ({
    url: '',
    title: '',
    fileName: '',
    bytes: 10,
    usedAt,
    isKept,
  })
  const day = 24 * 60 * 60 * 1000
  const index = { kept: entry(0, true), b: entry(2), a: entry(1), c: entry(3), today: entry(9 * day) }
  // Five entries of 10 bytes make 50. Without `a` it is 40, without `b` 30, which fits, so `c`
  // stays. `today` was used 5 ms ago.
  expect(leavers(index, 30, 9 * day + 5)).toEqual(['a', 'b'])
  // Even a limit of 0 leaves the kept entry and today's, 20 bytes in all.
  expect(leavers(index, 0, 9 * day + 5)).toEqual(['a', 'b', 'c'])
})

test('a start clears up after a host that was killed', async () => {
  const { path } = await load(page(), { section: { startS: 1, endS: 2 } })
  await keepFor(path)
  // A dot in the name marks a half-made folder, as `fillFolder` names them.
  await mkdir(join(folder, 'link-downloads/half.1234'))
  await removeLeftovers()
  const left = await readdir(join(folder, 'link-downloads'))
  expect(left).not.toContain('half.1234')
  expect(await originOf(path)).toEqual({ url: page() })

  // Without list and backup the index reads as empty. The films must stay all the same, since the
  // clearing goes by folder names.
  for (const name of ['link-downloads.json', 'link-downloads.json.bak'])
    await rm(join(folder, name), { force: true })
  await removeLeftovers()
  expect(await readdir(join(folder, 'link-downloads')), 'also without the list').toEqual(left)
})
