import { execFileSync } from 'node:child_process'
import { existsSync, mkdtempSync, readdirSync, rmSync, statSync, utimesSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { toLocalMediaUrl } from '@/common/media/address'
import type { ExportTimelinePayload } from '@/common/project'
import { needsIntraProxy, prepareIntraProxies, pruneCache } from './intraProxy'

let folder: string
const path = (name: string) => join(folder, name)
const make = (name: string, ...options: string[]) => {
  const input = ['-f', 'lavfi', '-i', 'testsrc2=s=64x64:r=30:d=1', '-f', 'lavfi', '-i', 'sine=d=1']
  execFileSync('ffmpeg', ['-v', 'error', '-y', ...input, ...options, path(name)])
}
beforeAll(() => {
  folder = mkdtempSync(join(tmpdir(), 'zq-intra-'))
  make('phone.mp4', '-pix_fmt', 'yuv420p')
  make('web.webm', '-c:v', 'libvpx', '-pix_fmt', 'yuv420p')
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
    ...{ cacheDir: path('cache'), ffmpeg: 'ffmpeg' },
    onProgress: (done: number, total: number, name: string) => told.push(`${done}/${total} ${name}`),
  }
  const { payload, proxied } = await prepareIntraProxies(payloadOf(['phone.mp4', 'camera.mov']), options)
  expect(proxied).toEqual([path('camera.mov')])
  expect(told).toEqual(['0/1 camera.mov', '1/1 camera.mov'])
  const [made] = readdirSync(path('cache'))
  const intermediate = join(path('cache'), made!)
  expect(payload.media.map(({ url }) => url)).toEqual([path('phone.mp4'), intermediate].map(toLocalMediaUrl))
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

test('footage that is only heard is not converted', async () => {
  const options = { cacheDir: path('unused'), ffmpeg: 'ffmpeg' }
  expect((await prepareIntraProxies(payloadOf(['wide.mp4'], 'audio'), options)).proxied).toEqual([])
  expect(existsSync(path('unused'))).toBe(false)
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
