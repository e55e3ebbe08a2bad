import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { WysiwygExportRequest, WysiwygExportResult } from '@/common/export'
import { toLocalMediaUrl } from '@/common/media/address'
import type { ExportTimelinePayload, TimelineClip, TimelineTrack } from '@/common/project'
import { type RunningApp, startApp } from './app'
import { ffmpeg } from './helpers'
import { lengthOf, numbersIn, psnr, rgbOf, sizeOf, soundEdges } from './measure'
import './preview-page'

let app: RunningApp
let folder: string
let numbered: string

beforeAll(async () => {
  app = await startApp({ devPage: 'preview' })
  await app.page.waitForFunction('globalThis.preview')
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
    media: [
      {
        id: 'm',
        name: 'm',
        type: 'video',
        fps: 30,
        duration: 24,
        width: 640,
        height: 360,
        url: toLocalMediaUrl(numbered),
      },
    ],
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

const leftovers = (host = app.host.pid) => [
  ...readdirSync(app.userData).filter((name) => name.startsWith(`duz-capture-${host}-`)),
  ...readdirSync('/dev/shm').filter((name) => name.startsWith(`zq-render-${host}-`)),
  ...readdirSync(folder).filter((name) => /\.seg|\.partial/.test(name)),
]

test('a film in eight pieces has every frame at its place', async () => {
  const request = requestOf(payloadOf([[{ duration: 20, inPoint: 1 }]]), { shards: 8 })
  const result = await render(request)
  expect(result).toMatchObject({ success: true, shards: 8, staleFrames: 0 })
  expect(numbersIn(request.outputPath)).toEqual(Array.from({ length: 600 }, (_, frame) => (30 + frame) % 50))
  await expect.poll(() => leftovers()).toEqual([])
})

const title: Partial<TimelineClip> = {
  type: 'text',
  mediaId: undefined,
  duration: 4,
  props: { text: 'Zerquill', fontSize: 60, color: '#ffffff' },
}
const inset: Partial<TimelineClip> = {
  duration: 10,
  inPoint: 5.5,
  props: { scale: 30, posX: 180, posY: 90, rotation: 10 },
}

test('a film that is made again draws only what has changed', async () => {
  const filmWith = (text: string) =>
    requestOf(
      payloadOf([
        [{ ...title, start: 19, duration: 1, props: { text, posX: 200 } }],
        [{ duration: 20, inPoint: 1 }],
      ]),
      { smartRender: true },
    )
  const [first, second] = [filmWith('Ende'), filmWith('Fin')]
  expect(await render(first)).toMatchObject({ success: true, reusedFrames: 0 })
  const result = await render(second)
  expect(result).toMatchObject({ success: true, staleFrames: 0 })
  expect(result.success && result.reusedFrames).toBeGreaterThan(150)
  const numbers = Array.from({ length: 600 }, (_, frame) => (30 + frame) % 50)
  expect(numbersIn(second.outputPath)).toEqual(numbers)
  const [one, other] = [first, second].map(({ outputPath }) => rgbOf('-ss', '19.5', '-i', outputPath))
  expect(psnr(one!, other!)).toBeLessThan(40)
})

test("windows that stood ready for a longer film don't cover the one that draws", async () => {
  const { width, height } = requestOf(payloadOf([]))
  await app.page.evaluate((size) => desktopApi!.exportAPI.prepareWysiwyg(size), { width, height })
  await new Promise((opened) => setTimeout(opened, 5000))
  const request = requestOf(payloadOf([[{ ...title, duration: 1 }]]), { shards: 1 })
  expect(await render(request)).toMatchObject({ success: true, shards: 1 })
})

/** A film of footage that says which colours it has, as cameras do. */
function taggedFilm(clips: Partial<TimelineClip>[][]) {
  const tagged = join(folder, 'tagged.mp4')
  const tags = [
    '-colorspace',
    'bt709',
    '-color_primaries',
    'bt709',
    '-color_trc',
    'bt709',
    '-color_range',
    'tv',
  ]
  if (!existsSync(tagged)) ffmpeg('-i', numbered, '-an', ...tags, '-g', '60', '-pix_fmt', 'yuv420p', tagged)
  const payload = payloadOf(clips)
  Object.assign(payload.media[0]!, { url: toLocalMediaUrl(tagged) })
  return requestOf(payload)
}

test('untouched pictures of a source come into the film as they are, beside drawn ones', async () => {
  const request = taggedFilm([
    [{ ...title, start: 3, duration: 1 }],
    [
      { duration: 7, inPoint: 0.5, outPoint: 7.5 },
      { start: 7, duration: 3, inPoint: 12, outPoint: 15 },
    ],
  ])
  expect(await render(request)).toMatchObject({ success: true, staleFrames: 0 })
  expect(app.output()).toContain('300 frames at 30 fps, 640x360, 270 of them as they are')
  const [first, second] = [
    Array.from({ length: 210 }, (_, i) => 15 + i),
    Array.from({ length: 90 }, (_, i) => 360 + i),
  ]
  expect(numbersIn(request.outputPath)).toEqual([...first, ...second].map((frame) => frame % 50))
  await expect.poll(() => leftovers()).toEqual([])
})

test('a film is made as it is asked for, whatever was expected before', async () => {
  const filmWith = (text: string) =>
    taggedFilm([[{ ...title, props: { ...title.props, text } }], [{ duration: 4, inPoint: 1 }]])
  const pictureOf = async (request: WysiwygExportRequest, expected: WysiwygExportRequest | null) => {
    await app.page.evaluate((film) => desktopApi!.exportAPI.prepareWysiwyg(film), expected)
    await new Promise((chosen) => setTimeout(chosen, expected ? 4000 : 0))
    expect(await render(request)).toMatchObject({ success: true, staleFrames: 0 })
    expect(numbersIn(request.outputPath)).toEqual(Array.from({ length: 120 }, (_, i) => (30 + i) % 50))
    return rgbOf('-ss', '2', '-i', request.outputPath, '-frames:v', '1')
  }
  const alone = await pictureOf(filmWith('Ende'), null)
  expect(psnr(await pictureOf(filmWith('Ende'), filmWith('Ende')), alone)).toBeGreaterThan(45)
  expect(psnr(await pictureOf(filmWith('Fin'), filmWith('Ende')), alone)).toBeLessThan(40)
})

test('the film looks like the preview', async () => {
  const payload = payloadOf([[title], [inset], [{ duration: 10 }]])
  const request = requestOf(payload)
  expect(await render(request)).toMatchObject({ success: true })
  expect(numbersIn(request.outputPath)).toEqual(Array.from({ length: 300 }, (_, frame) => frame % 50))

  const state = { ...payload.editorState, tracks: payload.tracks, media: payload.media, previewZoom: 100 }
  for (const frame of [0, 77, 299]) {
    await app.page.evaluate(
      async (state, time) => {
        preview.show(state as Parameters<typeof preview.show>[0])
        preview.seek(time)
        await preview.api.settle()
        await preview.onScreen()
      },
      state,
      frame / 30,
    )
    const shown = join(folder, 'preview.png')
    const canvas = (await app.page.$('[data-preview-container]'))!
    await canvas.screenshot({ path: shown as `${string}.png` })
    const inFilm = rgbOf('-i', request.outputPath, '-vf', `select=eq(n\\,${frame})`)
    expect(psnr(inFilm, rgbOf('-i', shown))).toBeGreaterThan(35)
  }
})

/** Starts an export and resolves once it has got so far. */
async function begin(request: WysiwygExportRequest, percent: number) {
  const result = render(request)
  await app.page.evaluate(
    (jobId, percent) =>
      new Promise<void>((resolve) => {
        const stop = desktopApi!.exportAPI.onProgress((progress) => {
          if (progress.jobId !== jobId || progress.percent < percent) return
          stop()
          resolve()
        })
      }),
    request.jobId,
    percent,
  )
  return { result }
}
const abort = (jobId: string) => app.page.evaluate((id) => desktopApi!.exportAPI.abortWysiwyg(id), jobId)

test('sound begins and ends with its clips, and is as long as the picture', async () => {
  const clips = [
    { start: 1, duration: 2 },
    { start: 17.5, duration: 2, inPoint: 3 },
    { start: 20, duration: 1, audio: { muted: true } },
  ]
  const request = requestOf(payloadOf([clips]))
  const result = await render(request)
  expect(result).toMatchObject({ success: true, audioMissing: false, audioSkipped: [] })
  const edges = soundEdges(request.outputPath)
  expect(edges).toHaveLength(4)
  for (const [i, expected] of [1, 3, 17.5, 19.5].entries())
    expect(Math.abs(edges[i]! - expected)).toBeLessThan(0.011)
  expect(Math.abs(lengthOf(request.outputPath, 'a') - lengthOf(request.outputPath, 'v'))).toBeLessThan(0.03)
})

test('clips whose sound can not be read and effects that nobody draws are told', async () => {
  const gone = { instanceId: 'e', effectId: 'gone', name: 'gone', enabled: true, params: {}, keyframes: {} }
  const payload = payloadOf([
    [{ duration: 1, effectInstances: [gone] }],
    [{ title: 'Sprecher', mediaId: 'voice', duration: 1, type: 'audio' }],
  ])
  payload.tracks[1]!.type = 'audio'
  const url = toLocalMediaUrl(join(folder, 'gone.wav'))
  payload.media.push({ id: 'voice', name: 'voice', type: 'audio', duration: 5, url })
  expect(await render(requestOf(payload))).toMatchObject({
    success: true,
    audioSkipped: ['Sprecher'],
    undrawnEffects: ['gone'],
  })
  payload.tracks[0]!.muted = true
  expect(await render(requestOf(payload))).toMatchObject({ success: true, audioMissing: true })
})

/** Long enough to be stopped before it ends. */
const minutes = Array.from({ length: 10 }, (_, i) => ({ start: i * 20, duration: 20 }))

test.each([
  ['while windows open', 1],
  ['in the middle', 15],
])(
  'stopped %s, an export ends soon, leaves nothing and spares the film that stood there',
  async (_, percent) => {
    const request = requestOf(payloadOf([minutes]))
    writeFileSync(request.outputPath, 'earlier film')
    const { result } = await begin(request, percent)
    const waiting = requestOf(payloadOf([minutes]))
    const waitingResult = render(waiting)
    expect(await render(waiting)).toMatchObject({ success: false, code: 'BUSY' })
    await abort(waiting.jobId)
    expect(await waitingResult).toMatchObject({ success: false, code: 'ABORTED' })

    const started = performance.now()
    expect(await abort(request.jobId)).toEqual({ success: true })
    expect(await result).toMatchObject({ success: false, code: 'ABORTED' })
    expect(performance.now() - started).toBeLessThan(60_000)
    await expect.poll(() => leftovers()).toEqual([])
    expect(readFileSync(request.outputPath, 'utf8')).toBe('earlier film')
    expect(existsSync(waiting.outputPath)).toBe(false)
    expect(await abort(request.jobId)).toMatchObject({ success: false })
  },
)

test('footage that pages can not play comes into the film frame by frame', async () => {
  const camera = join(folder, 'camera.mov')
  ffmpeg('-i', numbered, '-t', '3', '-c:v', 'prores_ks', '-c:a', 'pcm_s16le', camera)
  const payload = payloadOf([[{ duration: 2, inPoint: 0.5 }]])
  payload.media[0]!.url = toLocalMediaUrl(camera)
  const request = requestOf(payload)
  expect(await render(request)).toMatchObject({ success: true, staleFrames: 0 })
  expect(numbersIn(request.outputPath)).toEqual(Array.from({ length: 60 }, (_, frame) => (15 + frame) % 50))
})

/** Ends the first process of these that draws a film, as a crash would. */
function killDrawing(isWanted: (command: string) => boolean) {
  for (const entry of readdirSync('/proc').filter((name) => /^\d+$/.test(name))) {
    const path = `/proc/${entry}/cmdline`
    const command = existsSync(path) ? readFileSync(path, 'utf8') : ''
    if (!command.includes(`zq-render-${app.host.pid}-`) || !isWanted(command)) continue
    process.kill(Number(entry), 'SIGKILL')
    return
  }
  throw new Error('nothing draws')
}

test.each([
  ['a page', (command: string) => command.includes('--type=renderer')],
  ['the browser', (command: string) => command.includes('--user-data-dir') && !command.includes('--type=')],
])('a film is whole although %s died', async (_name, isWanted) => {
  // What nobody knows the size of is drawn by the pages.
  const payload = payloadOf([[{ duration: 24 }]])
  const media = payload.media.map((medium) => ({ ...medium, width: undefined, height: undefined }))
  const request = requestOf({ ...payload, media }, { shards: 3 })
  const { result } = await begin(request, 30)
  killDrawing(isWanted)
  expect(await result).toMatchObject({ success: true, shards: 3 })
  expect(numbersIn(request.outputPath)).toEqual(Array.from({ length: 720 }, (_, frame) => frame % 50))
  await expect.poll(() => leftovers()).toEqual([])
})

test('what an export of a killed application left goes with the next start', async () => {
  const folders = {
    userData: join(folder, 'killed-user-data'),
    projectsRoot: app.projectsRoot,
  }
  const killed = await startApp(folders)
  const request = requestOf(payloadOf([minutes]))
  await killed.page.evaluate(
    (request) =>
      new Promise<void>((resolve) => {
        desktopApi!.exportAPI.onProgress(({ frame }) => frame && resolve())
        void desktopApi!.exportAPI.wysiwyg(request)
      }),
    request,
  )
  await killed.crash()
  expect(leftovers(killed.host.pid)).not.toEqual([])
  const next = await startApp(folders)
  await expect.poll(() => leftovers(killed.host.pid)).toEqual([])
  await next.stop()
})

test('quitting in the middle of an export ends it and leaves nothing', async () => {
  const other = await startApp({ env: { ZRQ_PROJECTS_ROOT: app.projectsRoot } })
  const request = requestOf(payloadOf([minutes]))
  const drawing = other.page.evaluate(
    (request) =>
      new Promise<void>((resolve) => {
        desktopApi!.exportAPI.onProgress(({ frame }) => frame && resolve())
        void desktopApi!.exportAPI.wysiwyg(request)
      }),
    request,
  )
  await drawing
  await other.stop()
  await expect.poll(() => leftovers(other.host.pid)).toEqual([])
})

test('a film that would miss a clip is not made, and the clip is named', async () => {
  const payload = payloadOf([[{ duration: 2, title: 'Interview' }]])
  payload.media[0]!.url = toLocalMediaUrl(join(folder, 'gone.mp4'))
  const request = requestOf(payload)
  expect(await render(request)).toMatchObject({
    success: false,
    code: 'ENCODE_FAILED',
    error: expect.stringContaining('Interview'),
  })
  await expect.poll(() => leftovers()).toEqual([])
  expect(existsSync(request.outputPath)).toBe(false)
})

test.each([
  ['an odd canvas', { width: 643, height: 361 }, {}, '642x360'],
  ['a small canvas', { width: 180, height: 320 }, {}, '180x320'],
  [
    'another size than the canvas',
    { width: 640, height: 360 },
    { scaleTo: { width: 1280, height: 720 } },
    '1280x720',
  ],
])('%s', async (_name, size, changes, expected) => {
  const request = requestOf(payloadOf([[{ duration: 1 }]], size), changes)
  expect(await render(request)).toMatchObject({ success: true })
  expect(sizeOf(request.outputPath)).toBe(expected)
})

test.each([
  ['a relative path', { outputPath: 'film.mp4' }, 'BAD_PATH'],
  ['another kind of file', { outputPath: '/tmp/film.avi' }, 'BAD_PATH'],
  ['no job', { jobId: '' }, 'BAD_PATH'],
  ['ProRes in an MP4 file', { encoder: { codecWord: 'prores' } }, 'ENCODE_FAILED'],
])('%s is refused', async (_name, changes, code) => {
  const request = requestOf(payloadOf([[{ duration: 1 }]]), changes)
  expect(await render(request)).toMatchObject({ success: false, code })
})

test.each([
  ['without virtual screens', { ZRQ_RENDER_SCREENS: '0' }],
  // The browser would look for its screen there.
  ['beside a screen of Wayland', { WAYLAND_DISPLAY: 'wayland-of-a-test', XDG_SESSION_TYPE: 'wayland' }],
])('%s a film has the same frames', async (_, env) => {
  const other = await startApp({ env })
  try {
    const request = requestOf(payloadOf([[title], [{ duration: 4 }]]), { shards: 3 })
    const result = await other.page.evaluate((request) => desktopApi!.exportAPI.wysiwyg(request), request)
    expect(result).toMatchObject({ success: true, shards: 3 })
    expect(numbersIn(request.outputPath)).toEqual(Array.from({ length: 120 }, (_, frame) => frame % 50))
    expect(sizeOf(request.outputPath)).toBe('640x360')
  } finally {
    await other.stop()
  }
})
