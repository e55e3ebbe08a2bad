import { execFileSync } from 'node:child_process'
import { mkdirSync, readdirSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { WysiwygExportRequest, WysiwygExportResult } from '@/common/export'
import { toLocalMediaUrl } from '@/common/media/address'
import type { ExportTimelinePayload, TimelineClip, TimelineTrack } from '@/common/project'
import { type RunningApp, startApp } from './app'

let app: RunningApp
let folder: string
let numbered: string

const ffmpeg = (...args: string[]) =>
  execFileSync('ffmpeg', ['-v', 'error', '-y', ...args], { maxBuffer: 1024 ** 3 })

beforeAll(async () => {
  app = await startApp()
  folder = join(app.projectsRoot, 'film')
  mkdirSync(folder, { recursive: true })
  numbered = join(folder, 'numbered.mp4')
  const grey = "color=black:s=32x18:r=30:d=24,geq=lum='20+4*mod(N,50)':cb=128:cr=128,scale=640x360"
  ffmpeg('-f', 'lavfi', '-i', grey, '-f', 'lavfi', '-i', 'sine=f=440:d=24', '-pix_fmt', 'yuv420p', numbered)
})
afterAll(() => app.stop())

function payloadOf(
  clips: Partial<TimelineClip>[][],
  size = { width: 640, height: 360 },
): ExportTimelinePayload {
  const tracks = clips.map((clips, t) => ({
    id: `t${t}`,
    name: `t${t}`,
    type: 'video',
    clips: clips.map((clip, c) => ({ id: `c${t}-${c}`, type: 'video', mediaId: 'm', start: 0, ...clip })),
  })) as TimelineTrack[]
  const ends = tracks.flatMap(({ clips }) => clips.map(({ start, duration }) => start + duration))
  const endSec = Math.max(...ends)
  const { width, height } = size
  return {
    version: 2,
    tracks,
    media: [{ id: 'm', name: 'm', type: 'video', fps: 30, duration: 24, url: toLocalMediaUrl(numbered) }],
    unresolvedMedia: [],
    canvasSettings: { ...size, fps: 30, aspectRatio: `${width}:${height}`, backgroundColor: '#000000' },
    editorState: { canvasWidth: width, canvasHeight: height, fps: 30, proxyMode: 'full', duration: endSec },
    startSec: 0,
    endSec,
    durationSec: endSec,
  }
}

let jobs = 0
const requestOf = (
  payload: ExportTimelinePayload,
  changes: Partial<WysiwygExportRequest> = {},
): WysiwygExportRequest => {
  const { width, height, fps } = payload.canvasSettings
  const jobId = `job${++jobs}`
  return { jobId, payload, outputPath: join(folder, `${jobId}.mp4`), width, height, fps, ...changes }
}

const render = (request: WysiwygExportRequest): Promise<WysiwygExportResult> =>
  app.page.evaluate((request) => desktopApi!.exportAPI.wysiwyg(request), request)

/** The number that each frame of a film shows in its upper left corner. */
function numbersIn(path: string): number[] {
  const luma = ffmpeg('-i', path, '-vf', 'crop=16:16:8:8', '-f', 'rawvideo', '-pix_fmt', 'yuv420p', '-')
  const frameBytes = (16 * 16 * 3) / 2
  return Array.from({ length: luma.length / frameBytes }, (_, frame) =>
    Math.round((luma[frame * frameBytes + 8 * 16 + 8]! - 20) / 4),
  )
}

const leftovers = () => [
  ...readdirSync(tmpdir()).filter((name) => name.startsWith('duz-capture-')),
  ...readdirSync('/dev/shm').filter((name) => name.startsWith(`zq-render-${app.host.pid}-`)),
  ...readdirSync(folder).filter((name) => /\.seg|\.partial/.test(name)),
]

test('a film in eight pieces has every frame at its place', async () => {
  const request = requestOf(payloadOf([[{ duration: 20, inPoint: 1 }]]), { shards: 8 })
  const result = await render(request)
  expect(result).toMatchObject({ success: true, shards: 8, staleFrames: 0 })
  expect(numbersIn(request.outputPath)).toEqual(Array.from({ length: 600 }, (_, frame) => (30 + frame) % 50))
  expect(leftovers()).toEqual([])
})
