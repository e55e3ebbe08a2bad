import { execFileSync } from 'node:child_process'
import { existsSync, mkdtempSync, readdirSync, rmSync, statSync, utimesSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { toLocalMediaUrl } from '@/common/media/address'
import type { AssetRecord, ExportTimelinePayload } from '@/common/project'
import { ffmpeg } from '@/tests/fixtures/keptMedia'
import {
  ensureIntraProxy,
  learnFromRecord,
  needsIntraProxy,
  prepareIntraProxies,
  pruneCache,
} from './intraProxy'
import { expectedBytes, hasRoomFor } from './room'

let folder: string
const path = (name: string) => join(folder, name)
const make = (name: string, ...options: string[]) => {
  const input = ['-f', 'lavfi', '-i', 'testsrc2=s=64x64:r=30:d=1', '-f', 'lavfi', '-i', 'sine=d=1']
  ffmpeg(...input, ...options, path(name))
}
beforeAll(() => {
  folder = mkdtempSync(join(tmpdir(), 'zq-intra-'))
  make('phone.mp4', '-pix_fmt', 'yuv420p')
  make('web.webm', '-c:v', 'libvpx', '-threads', '1', '-pix_fmt', 'yuv420p')
  make('camera.mov', '-c:v', 'prores_ks', '-c:a', 'pcm_s24le')
  make('old.avi', '-pix_fmt', 'yuv420p')
  make('wide.mp4', '-pix_fmt', 'yuv422p')
})
afterAll(() => rmSync(folder, { recursive: true, force: true }))

test.each([
  ['phone.mp4', false],
  ['web.webm', false],
  ['camera.mov', true],
  ['old.avi', true],
  ['wide.mp4', true],
  ['gone.mp4', true],
])('the page needs another file for %s: %s', async (name, expected) => {
  expect(await needsIntraProxy(path(name))).toBe(expected)
})

test.each([
  ['as it was imported', {}, false],
  ['changed since', { size: 4 }, true],
  ['replaced by another', { container: null }, true],
  ['of a codec that the page can not draw', { codec: 'hevc' }, true],
])('a film %s needs another file, by what the project knows of it: %s', async (name, facts, expected) => {
  const film = path(`${name}.mp4`)
  writeFileSync(film, 'known')
  const traits = { fields: null, hdr: null, isRgb: false, isStretched: false, startsLate: false }
  const record = { container: 'mov,mp4', codec: 'h264', pixelFormat: 'yuv420p', size: 5, traits, ...facts }
  await learnFromRecord(film, record as unknown as AssetRecord)
  expect(await needsIntraProxy(film)).toBe(expected)
})

const payloadOf = (files: string[], trackType = 'video') =>
  ({
    tracks: [
      {
        id: 't',
        type: trackType,
        clips: files.map((name) => ({ id: name, type: 'video', mediaId: name, path: path(name) })),
      },
    ],
    media: files.map((name) => ({ id: name, name, type: 'video', url: toLocalMediaUrl(path(name)) })),
    editorState: {},
  }) as unknown as ExportTimelinePayload

test('a film is drawn from files whose every frame stands alone, made once', async () => {
  const told: string[] = []
  const options = {
    cacheDir: path('cache'),
    ffmpeg: 'ffmpeg',
    onProgress: (done: number, total: number, name: string) => told.push(`${done}/${total} ${name}`),
  }
  const { payload, proxied } = await prepareIntraProxies(payloadOf(['phone.mp4', 'camera.mov']), options)
  expect(proxied).toEqual([path('camera.mov')])
  expect(told).toEqual(['0/1 camera.mov', '1/1 camera.mov'])
  const [made] = readdirSync(path('cache'))
  const intermediate = join(path('cache'), made!)
  const urls = [path('phone.mp4'), intermediate].map((file) => toLocalMediaUrl(file))
  expect(payload.media.map(({ url }) => url)).toEqual(urls)
  expect(payload.tracks[0]!.clips.map((clip) => clip.path)).toEqual([path('phone.mp4'), intermediate])
  const flags = execFileSync('ffprobe', [
    ...[
      '-v',
      'error',
      '-select_streams',
      'v',
      '-show_entries',
      'packet=flags',
      '-of',
      'csv=p=0',
      intermediate,
    ],
  ])
  expect(
    `${flags}`
      .trim()
      .split('\n')
      .filter((line) => line.startsWith('K')),
  ).toHaveLength(30)

  const { mtimeMs } = statSync(intermediate)
  await prepareIntraProxies(payloadOf(['camera.mov']), options)
  expect(readdirSync(path('cache'))).toEqual([made])
  expect(statSync(intermediate).mtimeMs).toBeGreaterThan(mtimeMs)
})

const nested = (isShown: boolean) => {
  const { tracks, ...payload } = payloadOf(['wide.mp4'])
  const clips = isShown ? [{ id: 'n', type: 'precomp', compositionId: 'inner' }] : []
  const compositions = [{ id: 'inner', tracks }]
  return { ...payload, tracks: [{ ...tracks[0]!, clips }], editorState: { compositions } }
}
const part = (startSec: number) => {
  const { tracks, ...payload } = payloadOf(['wide.mp4'])
  const clips = tracks[0]!.clips.map((clip) => ({ ...clip, start: 0, duration: 1 }))
  return { ...payload, tracks: [{ ...tracks[0]!, clips }], startSec, endSec: startSec + 1 }
}

test.each([
  ['only heard', false, () => payloadOf(['wide.mp4'], 'audio')],
  ['in another part of the timeline', false, () => part(100)],
  ['in the part that is exported', true, () => part(0)],
  ['in a composition that nobody shows', false, () => nested(false)],
  ['in a nested composition', true, () => nested(true)],
])('footage %s is converted: %s', async (_name, isConverted, payload) => {
  const cacheDir = mkdtempSync(path('shown-'))
  const { proxied } = await prepareIntraProxies(payload() as unknown as ExportTimelinePayload, {
    cacheDir,
    ffmpeg: 'ffmpeg',
  })
  expect(proxied).toHaveLength(isConverted ? 1 : 0)
})

test('a conversion that another film has given up is done for the one that still waits', async () => {
  const [slow, begun] = [path('slow.sh'), path('begun')]
  writeFileSync(slow, `#!/bin/sh\ntouch '${begun}'\nexec sleep 600\n`, { mode: 0o755 })
  const cacheDir = path('given-up')
  const other = new AbortController()
  const first = ensureIntraProxy(path('old.avi'), { cacheDir, ffmpeg: slow, signal: other.signal })
  await vi.waitUntil(() => existsSync(begun), { timeout: 60_000 })
  const second = ensureIntraProxy(path('old.avi'), { cacheDir, ffmpeg: 'ffmpeg' })
  setTimeout(() => other.abort(), 500)
  await expect(first).rejects.toMatchObject({ code: 'ABORTED' })
  expect(existsSync((await second)!)).toBe(true)
})

test('a file for exports is made again when the system ends its encoder', async () => {
  const [killed, begun] = [path('killed.sh'), path('killed')]
  const once = `#!/bin/sh\n[ -e '${begun}' ] || { touch '${begun}'; kill -9 $$; }\nexec ffmpeg "$@"\n`
  writeFileSync(killed, once, { mode: 0o755 })
  const made = await ensureIntraProxy(path('old.avi'), { cacheDir: path('again'), ffmpeg: killed })
  expect(existsSync(made!)).toBe(true)
})

test('a full cache loses what was not used for longest, and what a crash has left', async () => {
  const cache = mkdtempSync(path('full-'))
  const names = ['old.mp4', 'spared.mp4', 'new.mp4', 'lost.mp4.part']
  for (const [i, name] of names.entries()) {
    writeFileSync(join(cache, name), Buffer.alloc(100))
    utimesSync(join(cache, name), i + 1, i + 1)
  }
  await pruneCache(cache, 200, new Set([join(cache, 'spared.mp4')]))
  expect(readdirSync(cache)).toEqual(['new.mp4', 'spared.mp4'])
})

test('files made ahead of their time replace old ones only, and never fill the disk', async () => {
  const cache = mkdtempSync(path('ahead-'))
  for (const name of ['old.mp4', 'new.mp4']) writeFileSync(join(cache, name), Buffer.alloc(100))
  utimesSync(join(cache, 'old.mp4'), 1, 1)
  expect(await hasRoomFor(150, cache, 200)).toBe(false)
  expect(readdirSync(cache)).toEqual(['new.mp4'])
  expect(await hasRoomFor(1e18, cache, 2e18)).toBe(false)
  const hour = { duration: 3600, width: 3840, height: 2160, fps: 30 }
  expect(expectedBytes(hour) / 1e9).toBeGreaterThan(50)
})
