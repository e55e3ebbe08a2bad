import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { cacheManager } from '@/host/media'
import { getFilmstrip, getWaveform, resolveBestInputPath } from './assetDecodes'

let project: string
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
  expect(await resolveBestInputPath(project, 'a', '/source.mov')).toBe('/source.mov')
  await writeFile(join(project, 'assets/proxies/a.mp4'), '')
  expect(await resolveBestInputPath(project, 'a', '/source.mov')).toBe(join(project, 'assets/proxies/a.mp4'))
  expect(await resolveBestInputPath(project, 'b', '/source.mov')).toBe('/source.mov')
})

test('everybody who asks for a waveform shares one decode, and one asset is decoded once at a time', async () => {
  const log: string[] = []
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
  await new Promise((done) => setTimeout(done, 5))
  const [first, ...others] = await Promise.all([...waves, getFilmstrip(project, 'a', '/a.mov', 5)])
  expect(others[0]).toBe(first)
  expect(log).toEqual(['wave a begins', 'wave a ends', 'strip a begins', 'strip a ends'])
})
