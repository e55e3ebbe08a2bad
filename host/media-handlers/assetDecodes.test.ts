/*
 * Checks how decodes of one asset are chosen, shared and kept apart, in a temporary project with
 * an asset index. The cache manager's generators are replaced by slow ones that only log or write
 * a small file, so the order of work can be seen without decoding a film.
 */
import { mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { cacheManager } from '@/host/media'
import { removeMade } from '@/host/projects'
import { getFilmstrip, getWaveform, resolveBestInputPath } from './assetDecodes'

let project: string
// Every test begins with an empty index and an empty proxy folder.
beforeEach(async () => {
  project = await mkdtemp(join(tmpdir(), 'zq-decode-'))
  await mkdir(join(project, 'assets/proxies'), { recursive: true })
  await writeFile(join(project, 'assets/index.json'), '{"assets":{}}')
})
afterEach(async () => {
  vi.restoreAllMocks()
  await rm(project, { recursive: true })
})

test('a proxy is read instead of its source while it is there', async () => {
  const record = { proxy_available: true, proxy_path: 'assets/proxies/a.mp4' }
  await writeFile(join(project, 'assets/index.json'), JSON.stringify({ assets: { a: record } }))
  // The index promises a proxy, but its file isn't there yet, so the source is taken. Only after
  // the next write does the proxy win.
  expect(await resolveBestInputPath(project, 'a', '/source.mov')).toBe('/source.mov')
  await writeFile(join(project, 'assets/proxies/a.mp4'), '')
  expect(await resolveBestInputPath(project, 'a', '/source.mov')).toBe(join(project, 'assets/proxies/a.mp4'))
  // An asset the index doesn't know falls back to its source.
  expect(await resolveBestInputPath(project, 'b', '/source.mov')).toBe('/source.mov')
})

test('everybody who asks for a waveform shares one decode, and one asset is decoded once at a time', async () => {
  const log: string[] = []
  // The 20 ms between the two log entries leave room for another decode to slip in, which the
  // order of the log would then show.
  const decode = (name: string, answer: object) => async (_project: string, uuid: string) => {
    log.push(`${name} ${uuid} begins`)
    await new Promise((done) => setTimeout(done, 20))
    log.push(`${name} ${uuid} ends`)
    return answer as never
  }
  vi.spyOn(cacheManager, 'generateWaveform').mockImplementation(decode('wave', { success: true, peaks: [1] }))
  vi.spyOn(cacheManager, 'generateFilmstrip').mockImplementation(
    decode('strip', { success: true, frames: [] }),
  )
  const waves = [1, 2, 3].map(() => getWaveform(project, 'a', '/a.mov'))
  // Lets the waveform reach the queue of the asset first, while its decode is still running, so
  // the filmstrip has to wait behind it.
  await new Promise((done) => setTimeout(done, 5))
  const [first, ...others] = await Promise.all([...waves, getFilmstrip(project, 'a', '/a.mov', 5)])
  // The very same object, not just an equal one: the second caller got the result of the first
  // decode.
  expect(others[0]).toBe(first)
  // Three requests for a waveform leave one pair of entries, and the filmstrip begins only after
  // that pair has ended.
  expect(log).toEqual(['wave a begins', 'wave a ends', 'strip a begins', 'strip a ends'])
})

test('a medium that gets another file, and the former one back at once, is drawn as it is', async () => {
  const film = {
    strip: join(project, 'cache/filmstrips/a/strip_000.jpg'),
    wave: join(project, 'cache/waveforms/a.json'),
  }
  // Writes the path it was asked to read into the result, so the content of the file tells which
  // film it was made from.
  const read = (place: string, answer: object) => async (_project: string, _uuid: string, path: string) => {
    await new Promise((done) => setTimeout(done, 20))
    await mkdir(dirname(place), { recursive: true })
    // What is there already is not made anew.
    await writeFile(place, path, { flag: 'wx' }).catch(() => {})
    return answer as never
  }
  vi.spyOn(cacheManager, 'generateWaveform').mockImplementation(read(film.wave, { success: true }))
  vi.spyOn(cacheManager, 'generateFilmstrip').mockImplementation(read(film.strip, { success: true }))
  const ask = (path: string) => [getWaveform(project, 'a', path), getFilmstrip(project, 'a', path, 5)]
  // Not awaited, so these reads are still under way when the removal is called.
  const other = ask('/other.mov')
  await removeMade(project, 'a')
  // The late results of the former file have to be removed again. If they stayed, the wx flag
  // would refuse the new write and /other.mov would remain.
  await Promise.all([...other, ...ask('/own.mov')])
  for (const place of Object.values(film)) expect(await readFile(place, 'utf8')).toBe('/own.mov')
})
