/*
 * Renders one film out of many one-second clips through the desktop export API, then compares the
 * middle of each clip with a screenshot of the preview page at the same moment. The table of clips
 * and the layers over some of them become one project that feeds both sides, so a difference
 * points to the drawing. FFmpeg brings both pictures into the same raw form before their
 * signal-to-noise ratio is measured. The film has to be finished before its frames can be read.
 */
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { toLocalMediaUrl } from '@/common/media/address'
import type { ExportTimelinePayload, TimelineClip } from '@/common/project'
import { type RunningApp, startApp } from './app'
import { ffmpeg, prepareTests, testFolder } from './helpers'
import { psnr } from './measure'
import './preview-page'

const folder = testFolder('film-equal')
const size = { width: 960, height: 540 }
const fps = 30

let app: RunningApp
prepareTests(async () => {
  app = await startApp({ devPage: 'preview' })
  await app.page.waitForFunction('globalThis.preview')
})

/**
 * These tags must agree with the matrix that footage() converts with; otherwise FFmpeg and the
 * page could decode the same file to different colours.
 */
const HD = ['-colorspace', 'bt709', '-color_primaries', 'bt709', '-color_trc', 'bt709', '-color_range', 'tv']

/** Pictures as films store them: what that takes from a page's picture is no difference. */
const FILMED = ['-vf', 'scale=out_color_matrix=bt709:out_range=tv:flags=area']
/**
 * Gives one frame as planar 4:2:0 bytes, so two pictures of the same size yield buffers of equal
 * length.
 */
const stored = (...input: string[]) =>
  ffmpeg(...input, '-frames:v', '1', '-f', 'rawvideo', '-pix_fmt', 'yuv420p', '-')

/**
 * Blurring and halved saturation keep hard edges and strong colours from suffering in the halved
 * chroma resolution. The file name serves as id too, so a clip can name its source by mediaId.
 */
function footage(name: string, width: number, height: number) {
  const path = join(folder, name)
  const picture = `testsrc2=s=${width}x${height}:r=${fps}:d=2,gblur=sigma=4,eq=saturation=0.5`
  const toFilm = 'scale=out_color_matrix=bt709,format=yuv420p'
  ffmpeg('-f', 'lavfi', '-i', picture, '-vf', toFilm, '-crf', '10', ...HD, path)
  return { id: name, name, type: 'video', url: toLocalMediaUrl(path), fps, duration: 2, width, height }
}

const effect = (effectId: string, params: object) => ({
  effectInstances: [{ instanceId: effectId, effectId, name: effectId, enabled: true, params, keyframes: {} }],
})

const LIT = { adjust: { light: { highlightTones: -60, shadowTones: 40 } } }
const STEADY = {
  status: 'applied',
  ...size,
  corrections: [{ time: 0, translateX: 12, translateY: -5, rotation: 1, scaleX: 1, scaleY: 1 }],
  cropRect: { x: 0.05, y: 0.05, width: 0.9, height: 0.9 },
}
const PINNED = {
  cornerPinTLX: 20,
  cornerPinTLY: 10,
  cornerPinTRX: 80,
  cornerPinTRY: 20,
  cornerPinBRX: 90,
  cornerPinBRY: 90,
  cornerPinBLX: 10,
  cornerPinBLY: 80,
}

/** Clips that FFmpeg puts together where a page would only show them, and one that only a page can draw. */
const CLIPS: [name: string, clip: object][] = [
  ['cropped between two pixels', { props: { cropLeft: 12.125, cropRight: 9.4167, cropTop: 10 } }],
  ['upright', { mediaId: 'upright.mp4' }],
  ['graded', effect('liftGammaGain', { lift: [0.05, 0, 0], gamma: [1.2, 1, 1], gain: [1, 1, 0.9] })],
  [
    'its sky brought back',
    { props: { simpleColor: { adjust: { light: { highlightTones: -80, shadowTones: 60, contrast: 10 } } } } },
  ],
  ['blurred', effect('gaussianBlur', { radius: 24 })],
  ['mirrored', { props: { flipH: true }, ...effect('sepia', {}) }],
  ['cut out', { trackMatteSource: 'hole', trackMatteType: 'alpha-inverted' }],
  ['slowed', { speed: { mode: 'standard', rate: 0.4 }, frameBlending: 'frame-mix' }],
  [
    'filling the frame with its upper part',
    { mediaId: 'upright.mp4', props: { fitMode: 'cover', fitY: 10 } },
  ],
  ['steadied', { stabilization: STEADY }],
  ['another format', { props: { quality: { autoReframe: { enabled: true, targetAspect: '4:5' } } } }],
  ['pinned', { props: { cornerPinSize: size, ...PINNED } }],
  ['led', { parentClipId: 'leader' }],
  ['moved by a formula', { props: { scale: 60, expressions: { posX: { type: 'wiggle' } } } }],
  ['liquified', { props: { liquifyMesh: { gridW: 2, gridH: 2, cells: [0, 0, 0.05, 0.02, 0, 0, 0, 0] } } }],
  ['slanting in other light', { props: { rotation: 12, scale: 80, simpleColor: LIT } }],
  ['in space', { enable3D: true, props: { rotationY: 25, scale: 80 } }],
]

/** What lies over some of them for as long. */
const OVER: Readonly<Record<string, object>> = {
  'cut out': { id: 'hole', props: { scale: 50, rotation: 10 } },
  led: { id: 'leader', props: { scale: 40, rotation: 20, posX: 60, solidColor: '#203040', opacity: 50 } },
  'in space': { id: 'beside', enable3D: true, props: { rotationX: 30, scale: 30, posX: 200 } },
}

test('a film has the colours and edges of the preview', async () => {
  // A clip's place in the table is its start in seconds, so the third one, graded, runs from 2 to
  // 3. The defaults come before the clip's own fields, which is how some swap wide.mp4 for the
  // upright source.
  const clips = CLIPS.map(([id, clip], start) => ({
    id,
    type: 'video',
    mediaId: 'wide.mp4',
    start,
    duration: 1,
    ...clip,
  })) as unknown as TimelineClip[]
  const duration = clips.length
  // A layer takes the start of the clip it belongs to; clips without one add an empty list that
  // flatMap drops. The entry's own id has to survive, since trackMatteSource and parentClipId
  // refer to it.
  const over = clips.flatMap(({ id, start }) =>
    OVER[id] ? [{ type: 'solid', start, duration: 1, ...OVER[id] }] : [],
  )
  const project = {
    tracks: [
      { id: 'u', name: 'u', type: 'video', clips: over },
      { id: 't', name: 't', type: 'video', clips },
    ],
    media: [footage('wide.mp4', size.width, size.height), footage('upright.mp4', 540, 962)],
    canvasSettings: { ...size, fps, aspectRatio: '16:9', backgroundColor: '#000000' },
  }
  const editorState = { canvasWidth: size.width, canvasHeight: size.height, fps, duration }
  const times = { startSec: 0, endSec: duration, durationSec: duration }
  const payload = { ...project, ...times, version: 2, unresolvedMedia: [], editorState }
  const outputPath = join(folder, 'film.mp4')
  // The encoder runs at crf 0, the finest H.264 setting, so that compression adds as little as
  // possible to the measured difference.
  const request = {
    jobId: 'equal',
    payload: payload as unknown as ExportTimelinePayload,
    outputPath,
    ...size,
    fps,
    encoder: { codecWord: 'h264', preset: 'veryfast', crf: 0 },
  }
  const result = await app.page.evaluate((request) => desktopApi!.exportAPI.wysiwyg(request), request)
  expect(result).toMatchObject({ success: true })

  // The window gets the size of the film, so that a screenshot has as many pixels as a frame and
  // the two can be compared byte by byte.
  await app.page.setViewport(size)
  const state = { ...project, ...editorState } as unknown as Parameters<typeof preview.show>[0]
  await app.page.evaluate((state) => preview.show(state, true), state)
  const alike: Record<string, number> = {}
  for (const { id, start } of clips) {
    const time = start + 0.5
    // The order matters: a screenshot taken before settle() and onScreen() have resolved could
    // still show the clip before.
    await app.page.evaluate(async (time) => {
      preview.seek(time)
      await preview.api.settle()
      await preview.onScreen()
    }, time)
    const picture = join(folder, 'page.png')
    await app.page.screenshot({ path: picture as `${string}.png` })
    // The middle of a clip falls on a whole frame: 2.5 s at 30 fps is frame 75, counted from 0.
    // The backslash keeps FFmpeg from reading the comma as the start of another filter.
    const film = stored('-i', outputPath, '-vf', `select=eq(n\\,${time * fps})`)
    alike[id] = Math.round(10 * psnr(stored('-i', picture, ...FILMED), film)) / 10
  }
  // Filtering here instead of asserting inside the loop lets one failure list every clip under 48
  // dB with its value.
  expect(Object.entries(alike).filter(([, decibels]) => decibels < 48)).toEqual([])
})
