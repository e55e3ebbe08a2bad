/*
 * Checks that HDR footage keeps its brightness when it is exported as an HDR film, whether
 * untouched, altered or under other layers. The setup writes two films of three still stripes,
 * equal in their values and tagged as HLG or PQ. payloadOf builds a timeline around one of them,
 * the page's export API renders it, and stripesOf or brightestOf read back 10-bit values to be
 * held against STRIPES, PAPER and MOST. As the stripes never change over time, cuts and dissolves
 * between parts of the footage must leave no trace.
 */
import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { WysiwygExportRequest } from '@/common/export'
import { toLocalMediaUrl } from '@/common/media/address'
import type { ExportTimelinePayload, TimelineClip, TimelineTrack } from '@/common/project'
import { type RunningApp, startApp } from './app'
import { ffmpeg } from './helpers'
import './preview-page'

let app: RunningApp
let folder: string

const FPS = 25
const SIZE = { width: 320, height: 180 }
const LIGHTS = { hlg: 'arib-std-b67', hdr10: 'smpte2084' } as const

/** Luma and both colours of the stripes, in 10 bits: a bright white, a grey, and an orange as no ordinary screen has it. */
const STRIPES = [
  [908, 512, 512],
  [380, 512, 512],
  [520, 330, 700],
]

/** Luma of a white with 203 cd/m². */
const PAPER = { hlg: 721, hdr10: 573 }
/** Luma of 1000 cd/m², which is the most that a page's picture has room for. */
const MOST = { hlg: 940, hdr10: 723 }

beforeAll(async () => {
  app = await startApp({ devPage: 'preview' })
  await app.page.waitForFunction('globalThis.preview')
  folder = join(app.projectsRoot, 'film')
  mkdirSync(folder, { recursive: true })
  // Plane 0 yields 908 in the left third, 380 in the middle and 520 on the right. The quotes keep
  // the commas of the expression from being read as the end of the filter.
  const plane = (i: number) => {
    const [white, grey, orange] = STRIPES.map((stripe) => stripe[i])
    return `'if(lt(X/W,1/3),${white},if(lt(X/W,2/3),${grey},${orange}))'`
  }
  const picture = `geq=lum=${plane(0)}:cb=${plane(1)}:cr=${plane(2)}`
  // Both films hold the same numbers, and only the tagged transfer tells how bright they are meant
  // to be. A key frame comes every 25 frames, so a clip that starts at 0.6 s begins between two of
  // them.
  for (const [name, transfer] of Object.entries(LIGHTS))
    ffmpeg(
      ...['-f', 'lavfi', '-i', `color=black:s=320x180:r=${FPS}:d=4,format=yuv420p10le,${picture}`],
      ...['-c:v', 'libx265', '-crf', '8', '-x265-params', 'log-level=error:keyint=25', '-tag:v', 'hvc1'],
      ...['-color_primaries', 'bt2020', '-color_trc', transfer, '-colorspace', 'bt2020nc'],
      ...['-color_range', 'tv', join(folder, `${name}.mp4`)],
    )
})
afterAll(() => app?.stop())

/** Three seconds of the film: half a second dissolves, and the last one lies under a small title that comes in slowly. */
function payloadOf(source: string, inPlaceOfAll?: object[], canvas = SIZE): ExportTimelinePayload {
  const film = { type: 'video', mediaId: 'm' }
  // The source looks the same at any time, so the dissolve between these two mixes equal pictures
  // and should change nothing.
  const clips = [
    { ...film, id: 'a', start: 0, duration: 1, inPoint: 0.6, outPoint: 1.6 },
    {
      ...film,
      id: 'b',
      start: 1,
      duration: 2,
      inPoint: 1,
      outPoint: 3,
      transitionIn: { type: 'dissolve', duration: 0.5 },
    },
  ]
  // The title comes at picture 50 and is fully there after 10 more. It has to stay clear of row
  // 20, which stripesOf reads.
  const title = {
    id: 't',
    type: 'text',
    start: 2,
    duration: 1,
    transitionIn: { type: 'dissolve', duration: 0.4 },
    props: { text: 'Hallo', fontSize: 12, posY: 35 },
  }
  const track = (id: string, ...clips: object[]) =>
    ({ id, name: id, type: 'video', clips: clips as TimelineClip[] }) as TimelineTrack
  const url = toLocalMediaUrl(join(folder, source))
  // Given clips replace the whole timeline, each on a track of its own with the first in front,
  // and their fields win over the defaults of the footage. The length stays 3 seconds, so callers
  // with a shorter film set the end themselves.
  return {
    version: 2,
    tracks: inPlaceOfAll?.map((clip, i) => track(`${i}`, { ...film, ...clip })) ?? [
      track('titles', title),
      track('films', ...clips),
    ],
    media: [{ id: 'm', name: 'm', type: 'video', fps: FPS, duration: 4, ...SIZE, url }],
    unresolvedMedia: [],
    canvasSettings: { ...canvas, fps: FPS, aspectRatio: '16:9', backgroundColor: '#000000' },
    editorState: {
      canvasWidth: canvas.width,
      canvasHeight: canvas.height,
      fps: FPS,
      proxyMode: 'full',
      duration: 3,
    },
    startSec: 0,
    endSec: 3,
    durationSec: 3,
  }
}

/** The stripes of each picture of a film, near its upper edge. */
function stripesOf(path: string): number[][][] {
  // Nearest-neighbour scaling keeps colours from blending at the borders of the stripes. In
  // yuv444p10le all three planes are equally wide, so one row is 3 × 320 = 960 values.
  const bytes = ffmpeg(
    '-i',
    path,
    '-vf',
    'scale=320:180:flags=neighbor,format=yuv444p10le,crop=320:1:0:20',
    '-f',
    'rawvideo',
    '-',
  )
  // The copy starts at the beginning of a buffer of its own. The bytes as they come may be a slice
  // of a larger one, whose buffer would hold foreign data or start at an odd place.
  const words = new Uint16Array(new Uint8Array(bytes).buffer)
  // The three places are the middles of the stripes. For picture 1, plane 2 and x = 50 the index
  // is 960 + 640 + 50 = 1650.
  return Array.from({ length: words.length / 960 }, (_, frame) =>
    [50, 160, 270].map((x) => [0, 1, 2].map((plane) => words[frame * 960 + plane * 320 + x]!)),
  )
}

/** The luma of what is brightest in the middle stripe of a picture. */
function brightestOf(path: string) {
  // The crop from 120 to 199 stays inside the middle stripe, which runs from about 107 to 213. One
  // picture is 80 × 180 = 14,400 values.
  const bytes = ffmpeg('-i', path, '-vf', 'crop=80:180:120:0,extractplanes=y', '-f', 'rawvideo', '-')
  const lumas = new Uint16Array(new Uint8Array(bytes).buffer)
  // The film is decoded once, and the returned function then looks up single pictures.
  return (frame: number) =>
    lumas.subarray(frame * 14400, (frame + 1) * 14400).reduce((a, b) => Math.max(a, b))
}

const effect = (effectId: string) => ({
  instanceId: effectId,
  effectId,
  name: effectId,
  enabled: true,
  params: {},
})

/**
 * The largest distance over all pictures, the given stripes and all three planes, so a single
 * wrong value is enough to fail.
 */
const worst = (pictures: number[][][], stripes: number[]) =>
  Math.max(
    ...pictures.flatMap((picture) =>
      stripes.flatMap((i) => picture[i]!.map((value, plane) => Math.abs(value - STRIPES[i]![plane]!))),
    ),
  )

test.each(['hlg', 'hdr10'] as const)(
  'untouched %s footage keeps its light in such a film',
  async (hdrMode) => {
    const outputPath = join(folder, `${hdrMode}-film.mp4`)
    const request: WysiwygExportRequest = {
      jobId: hdrMode,
      payload: payloadOf(`${hdrMode}.mp4`),
      outputPath,
      ...SIZE,
      fps: FPS,
      encoder: { codecWord: 'h265', hdrMode, crf: 14 },
    }
    const result = await app.page.evaluate((request) => desktopApi!.exportAPI.wysiwyg(request), request)
    expect(result).toMatchObject({ success: true })
    const pictures = stripesOf(outputPath)
    expect(pictures).toHaveLength(75)
    expect(worst(pictures, [0, 1, 2])).toBeLessThanOrEqual(8)
    // Between the greys of the middle stripe only the title is brighter: as white as paper, not as a lamp.
    const brightest = brightestOf(outputPath)
    // Picture 49 is the last one before the title, so nothing but the grey of 380 may be found. At
    // 54 the title is still coming in and must be clearly darker than at the end.
    expect(brightest(49)).toBeLessThan(390)
    expect(brightest(54)).toBeLessThan(brightest(74) - 30)
    expect(Math.abs(brightest(74) - PAPER[hdrMode])).toBeLessThan(12)
  },
)

test('upright footage of a phone, which stores it lying down, keeps its light, also while it slowly grows', async () => {
  const [lying, upright] = [join(folder, 'lying.mp4'), join(folder, 'upright.mp4')]
  // The picture is stored turned anticlockwise, and the rotation in the metadata brings it back
  // up. So the stripes stand where they always do and can be measured as before. Encoding anew is
  // why the colour tags are given again.
  const turned = ['-vf', 'transpose=cclock', '-c:v', 'libx265', '-crf', '8', '-tag:v', 'hvc1']
  const light = ['-color_primaries', 'bt2020', '-color_trc', LIGHTS.hlg, '-colorspace', 'bt2020nc']
  ffmpeg('-i', join(folder, 'hlg.mp4'), ...turned, ...light, '-color_range', 'tv', lying)
  ffmpeg('-i', lying, '-c', 'copy', '-metadata:s:v:0', 'rotate=270', upright)
  const outputPath = join(folder, 'phone.mp4')
  // Growth by 8 percent moves the borders of the stripes by about 4 pixels, so the measured places
  // at 50, 160 and 270 stay well inside their stripes.
  const growing = {
    scale: [100, 108].map((value, time) => ({ id: `${time}`, time, value, easing: 'linear' })),
  }
  const payload = payloadOf('upright.mp4', [
    { id: 'still', start: 0, duration: 1.5, inPoint: 0, outPoint: 1.5 },
    { id: 'growing', start: 1.5, duration: 1.5, inPoint: 1.5, outPoint: 3, keyframes: growing },
  ])
  const encoder = { codecWord: 'h265', hdrMode: 'hlg', crf: 14 } as const
  const request = { jobId: 'phone', payload, outputPath, ...SIZE, fps: FPS, encoder }
  const result = await app.page.evaluate((request) => desktopApi!.exportAPI.wysiwyg(request), request)
  expect(result).toMatchObject({ success: true })
  expect(worst(stripesOf(outputPath), [0, 1, 2])).toBeLessThanOrEqual(8)
})

test('footage without its colours, with a small cropped one over it, is as bright as before', async () => {
  const outputPath = join(folder, 'graded.mp4')
  const large = { width: 960, height: 540 }
  const clip = { start: 0, duration: 3, inPoint: 0, outPoint: 3 }
  // The small clip lies in front and keeps its colours, but it does not reach the measured row.
  // What is read there is only the grey one behind it.
  const small = { ...clip, id: 'small', props: { scale: 50, posY: 60, cropLeft: 20 } }
  const grey = { ...clip, id: 'grey', props: { saturation: 0 } }
  const request: WysiwygExportRequest = {
    jobId: 'graded',
    payload: payloadOf('hlg.mp4', [small, grey], large),
    outputPath,
    ...large,
    fps: FPS,
    encoder: { codecWord: 'h265', hdrMode: 'hlg', crf: 14 },
  }
  const result = await app.page.evaluate((request) => desktopApi!.exportAPI.wysiwyg(request), request)
  expect(result).toMatchObject({ success: true })
  for (const [white, grey, orange] of stripesOf(outputPath)) {
    expect(Math.abs(white![0]! - 908)).toBeLessThan(12)
    expect(Math.abs(grey![0]! - 380)).toBeLessThan(12)
    // Without saturation the orange must lose its colour: its first colour plane goes from 330 to
    // the neutral 512. White and grey had none, so their luma has to stay.
    expect(Math.abs(orange![1]! - 512)).toBeLessThan(12)
  }
})

test.each(['hlg', 'hdr10'] as const)(
  '%s footage that is mirrored, runs backwards, or that only a page can draw, is as bright as all else, under a white title',
  async (hdrMode) => {
    const outputPath = join(folder, `${hdrMode}-drawn.mp4`)
    // The reversed film has to exist before the timeline can name it. The range of seconds 1 to 2
    // is the same that the clip below gives as its reversed source.
    const { outputPath: reversedMediaPath } = await app.page.evaluate(
      (source, project) => desktopApi!.reverseClip.process('back', source, { inSec: 1, outSec: 2 }, project),
      join(folder, `${hdrMode}.mp4`),
      folder,
    )
    const backwards = { isReversed: true, reversedMediaPath, reversedSourceIn: 1, reversedSourceOut: 2 }
    const clip = { type: 'video', mediaId: 'm', duration: 1, inPoint: 1, outPoint: 2 }
    const payload = payloadOf(`${hdrMode}.mp4`)
    const [titles, films] = payload.tracks
    // Without its dissolve the title is fully white from its first picture on.
    titles!.clips[0]!.transitionIn = null
    // Mirroring and sliding both go up and down here, which leaves upright stripes as they are. So
    // the first two seconds can be held to the same strict limit as untouched footage.
    films!.clips = [
      { ...clip, id: 'mirrored', start: 0, props: { flipV: true } },
      { ...clip, id: 'pushed', start: 1, transitionIn: { type: 'slide-up', duration: 0.5 } },
      { ...clip, id: 'sharpened', start: 2, duration: 0.5, effectInstances: [effect('sharpen')] },
      { ...clip, ...backwards, id: 'backwards', start: 2.5, duration: 0.5 },
    ] as TimelineClip[]
    const encoder = { codecWord: 'h265', hdrMode, crf: 14 } as const
    const request = { jobId: 'drawn', payload, outputPath, ...SIZE, fps: FPS, encoder }
    const result = await app.page.evaluate((request) => desktopApi!.exportAPI.wysiwyg(request), request)
    expect(result).toMatchObject({ success: true })
    const pictures = stripesOf(outputPath)
    expect(pictures).toHaveLength(75)
    expect(worst(pictures.slice(0, 50), [0, 1, 2])).toBeLessThanOrEqual(8)
    // From picture 50 on, sharpened and reversed footage follow. A page's picture ends at 1000
    // cd/m², so the white may be cut there: for HDR10 the least is min(908, 723) − 12 = 711, for
    // HLG 908 − 12 = 896.
    for (const [white, grey] of pictures.slice(50)) {
      expect(white![0]!).toBeGreaterThan(Math.min(908, MOST[hdrMode]) - 12)
      expect(Math.abs(grey![0]! - 380)).toBeLessThan(8)
    }
    expect(Math.abs(brightestOf(outputPath)(74) - PAPER[hdrMode])).toBeLessThan(12)
  },
)

test.each([
  ['a colour', { backgroundLayers: [{ id: 'white', color: '#ffffff' }] }, {}],
  ['a blurred picture', {}, { backgroundBlur: 4 }],
])('%s behind footage is as white as paper', async (name, state, canvas) => {
  const picture = join(folder, 'white.png')
  ffmpeg('-f', 'lavfi', '-i', 'color=white:s=320x180', '-frames:v', '1', picture)
  const outputPath = join(folder, 'behind.mp4')
  // At 40 percent the clip covers only rows 54 to 126 in the middle. Row 20 is pure background, so
  // all three measured places must be white.
  const clip = { id: 'small', start: 0, duration: 1, inPoint: 0, outPoint: 1, props: { scale: 40 } }
  const payload = payloadOf('hlg.mp4', [clip])
  Object.assign(payload, { endSec: 1, durationSec: 1 })
  Object.assign(payload.editorState, { duration: 1 }, state)
  // The picture is only set for the case that blurs it; the other one has null and takes its white
  // from the layer.
  const backgroundImage = 'backgroundBlur' in canvas ? toLocalMediaUrl(picture) : null
  Object.assign(payload.canvasSettings, { backgroundImage }, canvas)
  const encoder = { codecWord: 'h265', hdrMode: 'hlg', crf: 14 } as const
  const request = { jobId: name, payload, outputPath, ...SIZE, fps: FPS, encoder }
  const result = await app.page.evaluate((request) => desktopApi!.exportAPI.wysiwyg(request), request)
  expect(result).toMatchObject({ success: true })
  for (const colours of stripesOf(outputPath).flat())
    expect(Math.abs(colours[0]! - PAPER.hlg)).toBeLessThan(12)
})

test('a white clip is as bright as paper in whatever way it is mixed, and leaves footage its light where it darkens', async () => {
  const outputPath = join(folder, 'mixed-in.mp4')
  // The undefined mediaId overrides the footage that payloadOf gives to each clip.
  const white = { type: 'solid', mediaId: undefined, duration: 0.4, props: { solidColor: '#ffffff' } }
  const footage = { start: 0, duration: 0.8, inPoint: 0, outPoint: 0.8, effectInstances: [effect('sharpen')] }
  const payload = payloadOf('hlg.mp4', [
    { ...white, id: 'dots', start: 0, blendMode: 'dissolve' },
    { ...white, id: 'darker', start: 0.4, blendMode: 'multiply' },
    { ...footage, id: 'footage' },
  ])
  Object.assign(payload, { endSec: 0.8, durationSec: 0.8 })
  const encoder = { codecWord: 'h265', hdrMode: 'hlg', crf: 14 } as const
  const request = { jobId: 'mixed-in', payload, outputPath, ...SIZE, fps: FPS, encoder }
  const result = await app.page.evaluate((request) => desktopApi!.exportAPI.wysiwyg(request), request)
  expect(result).toMatchObject({ success: true })
  const pictures = stripesOf(outputPath)
  // The first 0.4 s are 10 pictures, in which the white covers the footage entirely.
  for (const colours of pictures.slice(0, 10).flat())
    expect(Math.abs(colours[0]! - PAPER.hlg)).toBeLessThan(12)
  // Multiplying by white changes nothing, so the footage below must keep even the light that is
  // brighter than paper: 908 and not 721.
  for (const [white, grey] of pictures.slice(10)) {
    expect(white![0]!).toBeGreaterThan(908 - 12)
    expect(Math.abs(grey![0]! - 380)).toBeLessThan(8)
  }
})
