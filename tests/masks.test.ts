/*
 * These tests draw small films in the preview page, take a picture of the result and compare the
 * brightness of single pixels with computed values. The upper clip is a ramp to the right and the
 * lower one a ramp downwards, so a pixel at (x, y) tells how much of either clip is seen there.
 * The function show builds the state, moves to second 1, waits for the picture and hands back a
 * reader for its pixels. The tests change only the clip, the further tracks or the settings, and
 * many run both as an export and as a preview.
 */
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { toLocalMediaUrl } from '@/common/media/address'
import type { BezierMask, Composition, EditorState, TimelineClip, TimelineTrack } from '@/common/project'
import { type RunningApp, startApp } from './app'
import { ffmpeg, testFolder } from './helpers'
import './preview-page'

const folder = testFolder('masks')
let app: RunningApp

beforeAll(async () => {
  app = await startApp({ devPage: 'preview' })
  // The page sets this global itself, and nothing can be shown before it is there.
  await app.page.waitForFunction('globalThis.preview')
})
// If the start failed there is no app to stop, and the first error should stay the one that is
// reported.
afterAll(() => app?.stop())

/**
 * Over 256 pixels a ramp rises by about one grey level per pixel. That is why the tests expect x /
 * 255 of the upper clip and y / 255 of the lower one.
 */
const SIDE = 256
/** From black to white, to the right or down. */
const ramp = (isAcross: boolean) =>
  `data:image/svg+xml,${encodeURIComponent(
    `<svg xmlns="http://www.w3.org/2000/svg" width="${SIDE}" height="${SIDE}"><linearGradient id="g" ${isAcross ? '' : 'x2="0" y2="1"'}><stop stop-color="#000"/><stop offset="1" stop-color="#fff"/></linearGradient><rect width="100%" height="100%" fill="url(#g)"/></svg>`,
  )}`

/** Two ramps over each other; answers the brightness from 0 to 1 at a place in pixels. */
async function show(
  upper: Partial<TimelineClip>,
  isExport = true,
  further: TimelineTrack[] = [],
  compositions: Composition[] = [],
  settings: Partial<EditorState> = {},
) {
  const size = { width: SIDE, height: SIDE }
  // Track and clip share one id. What is passed as extra comes last and so can replace even the
  // type or the start of the clip.
  const track = (id: string, extra: Partial<TimelineClip> = {}) => ({
    id,
    name: id,
    type: 'video' as const,
    clips: [{ id, type: 'image' as const, mediaId: id, start: 0, duration: 2, ...extra }],
  })
  // Tracks that come first lie on top, so the further ones are above both ramps. The settings are
  // spread last and replace whole fields: tracks or media given there leave nothing of the ones
  // built here.
  const state: Partial<EditorState> = {
    fps: 30,
    canvasWidth: SIDE,
    canvasHeight: SIDE,
    tracks: [...further, track('upper', upper), track('lower')],
    compositions,
    media: ['upper', 'lower'].map((id) => ({
      id,
      name: id,
      type: 'image',
      url: ramp(id === 'upper'),
      ...size,
    })),
    ...settings,
  }
  // This function runs in the page and cannot see the variables of the test, so state and flag are
  // handed over as arguments. The screenshot may only follow once the page has settled and drawn
  // second 1.
  await app.page.evaluate(
    async (state, isExport) => {
      preview.show(state, isExport)
      preview.seek(1)
      await preview.api.settle()
      await preview.onScreen()
    },
    state,
    isExport,
  )
  // Every call writes over the same file. The reader keeps the decoded pixels, though, so two
  // pictures can still be compared with each other.
  const file = join(folder, 'picture.png')
  writeFileSync(file, await (await app.page.$('[data-preview-container]'))!.screenshot())
  // Scaled to 256 by 256 with one byte per pixel, the picture can be indexed directly: (20, 128)
  // is byte 128 * 256 + 20 = 32788.
  const pixels = ffmpeg('-i', file, '-vf', `scale=${SIDE}:${SIDE}`, '-f', 'rawvideo', '-pix_fmt', 'gray', '-')
  return (x: number, y: number) => pixels[y * SIDE + x]! / 255
}

/**
 * Corners are percentages of the picture: 50 is pixel 128. The other three sides lie outside it,
 * so that the soft edge is seen only in the middle.
 */
const vertices = [
  [-20, -20],
  [50, -20],
  [50, 120],
  [-20, 120],
].map(([x, y]) => ({ x: x!, y: y! }))
const half: BezierMask = { id: 'm', name: 'Maske', vertices, feather: 20 }

test.each([
  ['the film', true],
  ['the preview', false],
])('in %s a soft mask leaves the clip below whole', async (_, isExport) => {
  // Left of the edge the upper clip is seen, right of it the lower one, and on the edge half of
  // each. At (128, 230) that is (128 + 230) / 2 / 255, about 0.70. If the mask also thinned out
  // the lower clip, the edge would be darker.
  const at = await show({ bezierMasks: [half] }, isExport)
  for (const y of [20, 128, 230]) {
    expect(at(20, y)).toBeCloseTo(20 / 255, 1)
    expect(at(240, y)).toBeCloseTo(y / 255, 1)
    expect(at(128, y)).toBeCloseTo((128 + y) / 2 / 255, 1)
  }
})

/**
 * Moved by 60, the clip shows its own x = 2 at 62, which is about 0.99 once inverted, and its own
 * x = 20 at 80, about 0.08. A mask that moved along would also cover 80 and make it bright.
 */
const shifted = { translateX: 60, translateY: 0, rotation: 0, scaleX: 1, scaleY: 1 }
const shaky = { status: 'applied', width: SIDE, height: SIDE, corrections: [{ time: 0, ...shifted }] }
const closer = { quality: { autoReframe: { enabled: true, targetAspect: '1:1', safeZone: 50 } } }

test.each<[string, Partial<TimelineClip>, dark: number, bright: number[]]>([
  ['a clip', {}, 80, [20, 240]],
  ['a steadied clip', { stabilization: shaky as unknown as TimelineClip['stabilization'] }, 80, [62, 240]],
  ['a clip that is framed anew', { props: closer as TimelineClip['props'] }, 66, [20, 240]],
])('a mask limits an effect to where it lies on %s, which it does not cut', async (_, clip, dark, bright) => {
  const effect = {
    instanceId: 'e',
    effectId: 'invert',
    name: 'Umkehren',
    enabled: true,
    params: {},
    keyframes: {},
  }
  // The right edge goes from 50 to 25 percent, which is pixel 64. The bright place on the left is
  // inverted, while the dark one just right of the edge keeps its own value.
  const quarter = vertices.map(({ x, y }) => ({ x: Math.min(x, 25), y }))
  for (const isExport of [true, false]) {
    const at = await show(
      {
        ...clip,
        bezierMasks: [{ ...half, vertices: quarter, feather: 0 }],
        effectInstances: [{ ...effect, maskIds: ['m'] }],
      },
      isExport,
    )
    expect(at(dark, 128)).toBeLessThan(0.45)
    // At 240 the clip's own light has to be seen. If the mask cut the clip, the lower ramp would
    // show there with 0.5 and fail.
    for (const x of bright) expect(at(x, 128)).toBeGreaterThan(0.6)
  }
})

test.each([
  ['the film', true, false],
  ['the film, by a guide,', true, true],
  ['the preview', false, false],
])('in %s a clip shows where another one is bright', async (_, isExport, guideLayer) => {
  // The matte uses the same ramp as the clip that it cuts out, so one number is both the light of
  // the clip and its share in the picture.
  const clip = { id: 'matte', type: 'image' as const, mediaId: 'upper', start: 0, duration: 2, guideLayer }
  const matte: TimelineTrack = { id: 'm', name: 'm', type: 'video', clips: [clip] }
  const at = await show({ trackMatteSource: 'matte', trackMatteType: 'luma' }, isExport, [matte])
  for (const x of [20, 128, 230])
    for (const y of [20, 128, 230]) {
      // At (230, 20) light is 0.90, which gives 0.81 from the clip and 0.01 from the ramp below,
      // 0.82 together. A matte that was itself visible would show 0.90 there, outside the
      // tolerance.
      const light = x / 255
      expect(Math.abs(at(x, y) - (light * light + (1 - light) * (y / 255)))).toBeLessThan(0.05)
    }
})

test.each<[string, Partial<TimelineClip>, Partial<TimelineClip>]>([
  ['a matte', { id: 'matte' }, { trackMatteSource: 'matte', trackMatteType: 'luma' }],
  ['a stencil', { blendMode: 'stencil-luma' }, {}],
])('what %s leaves free in a composition shows the film below', async (_, above, below) => {
  const clip: TimelineClip = { id: 'cut', type: 'image', mediaId: 'upper', start: 0, duration: 2 }
  // The cutter comes first and so lies on top. In the first case it is renamed to the id that the
  // lower clip names as its matte; in the second its blend mode alone does the cutting.
  const tracks = [
    { ...clip, id: 'cutter', ...above },
    { ...clip, ...below },
  ].map((own) => {
    return { id: own.id, name: own.id, type: 'video' as const, clips: [own] }
  })
  const composition: Composition = {
    id: 'inner',
    name: 'inner',
    tracks,
    duration: 2,
    resolution: { width: SIDE, height: SIDE },
    frameRate: 30,
    backgroundColor: 'transparent',
  }
  // The composition takes the place of the upper clip. Its transparent background has to let the
  // lower ramp through wherever the cutter is dark, which gives the same sum as for a matte in the
  // film itself.
  const at = await show({ type: 'precomp', compositionId: 'inner' }, true, [], [composition])
  for (const x of [20, 128, 230])
    for (const y of [20, 128, 230]) {
      const light = x / 255
      expect(Math.abs(at(x, y) - (light * light + (1 - light) * (y / 255)))).toBeLessThan(0.08)
    }
})

test('a film that cuts out two clips shows each of them its picture of now', async () => {
  const file = join(folder, 'brighter.mp4')
  // The film starts black and gets brighter by 150 levels per second. At second 1 its luma is 166,
  // or (166 - 16) / 219 = 0.68 of white, so a matte stuck at its first frame would leave both
  // halves black.
  const light = `color=black:s=${SIDE}x${SIDE}:r=30:d=2,geq=lum='min(235,16+T*150)':cb=128:cr=128`
  ffmpeg('-f', 'lavfi', '-i', light, '-pix_fmt', 'yuv420p', file)
  const film = { id: 'film', name: 'film', type: 'video', url: toLocalMediaUrl(file), duration: 2, fps: 30 }
  const white = { type: 'solid' as const, start: 0, duration: 2, trackMatteSource: 'matte' }
  // A white clip cut out by light shows just the brightness of the matte. Moved by 128 pixels to
  // either side, the two clips share the picture without covering each other.
  const half = (id: string, posX: number): TimelineTrack => ({
    id,
    name: id,
    type: 'video',
    clips: [{ ...white, id, trackMatteType: 'luma', props: { solidColor: '#ffffff', posX: posX * SIDE } }],
  })
  const matte: TimelineClip = { id: 'matte', type: 'video', mediaId: 'film', start: 0, duration: 2 }
  const tracks = [
    { id: 'm', name: 'm', type: 'video' as const, clips: [matte] },
    half('left', -0.5),
    half('right', 0.5),
  ]
  const at = await show({}, false, [], [], {
    tracks,
    media: [{ ...film, width: SIDE, height: SIDE }],
    backgroundColor: '#000000',
  } as Partial<EditorState>)
  expect(at(60, 128)).toBeGreaterThan(0.4)
  // One frame makes a difference of five levels, about 0.023. The limit is below that, so both
  // clips have to show the same frame.
  expect(Math.abs(at(60, 128) - at(190, 128))).toBeLessThan(0.02)
})

test('a film is not loaded again when a title begins to cut it out', async () => {
  const matte: TimelineClip = { id: 'matte', type: 'solid', start: 1.5, duration: 0.5 }
  await show({ trackMatteSource: 'matte', trackMatteType: 'alpha' }, false, [
    { id: 'm', name: 'm', type: 'video', clips: [matte] },
  ])
  // The matte starts at 1.5, between the second shown so far and 1.7. The image element has to be
  // the very same one afterwards, for a new element would mean a new load. The null check keeps
  // two missing images from counting as equal, and feComposite shows that the cutting has begun.
  const isTheSame = await app.page.evaluate(async () => {
    const picture = () => document.querySelector('[data-clip-id="upper"] img')
    const before = picture()
    preview.seek(1.7)
    await preview.onScreen()
    return before !== null && before === picture() && document.querySelector('feComposite') !== null
  })
  expect(isTheSame).toBe(true)
})

test('a guide is seen until the clip begins that it cuts out', async () => {
  const guide: TimelineClip = { id: 'matte', type: 'image', mediaId: 'upper', start: 0, duration: 2 }
  const cutOut = { start: 1.5, duration: 0.5, trackMatteSource: 'matte', trackMatteType: 'luma' as const }
  const at = await show(cutOut, false, [
    { id: 'm', name: 'm', type: 'video', clips: [{ ...guide, guideLayer: true }] },
  ])
  // At second 1 the clip to be cut out has not begun, so the guide's own ramp is expected. The
  // lower ramp would give about 0.24 in this row at every x.
  for (const x of [40, 128, 210]) expect(at(x, 60)).toBeCloseTo(x / 255, 1)
})

test('a clip that another one cuts out stays cut out while it is mixed with its neighbour', async () => {
  const image = { type: 'image' as const, mediaId: 'upper' }
  const cutOut = { ...image, duration: 1, trackMatteSource: 'matte', trackMatteType: 'luma' as const }
  // Second 1 is the cut between the two clips, where the fade is at work. Both have the same
  // picture and the same matte, so the expected sum holds for any share of either.
  const tracks = {
    m: [{ ...image, id: 'matte', start: 0, duration: 2 }],
    pair: [
      { ...cutOut, id: 'a', start: 0 },
      { ...cutOut, id: 'b', start: 1, transition: { type: 'fade', duration: 1 } },
    ],
  }
  const further = Object.entries(tracks).map(([id, clips]) => ({
    id,
    name: id,
    type: 'video' as const,
    clips,
  }))
  // The upper clip is switched off, so that only the pair and the lower ramp are left to be seen.
  const at = await show({ disabled: true }, true, further)
  for (const x of [20, 128, 230])
    for (const y of [20, 128, 230]) {
      const light = x / 255
      expect(Math.abs(at(x, y) - (light * light + (1 - light) * (y / 255)))).toBeLessThan(0.08)
    }
})

/** Of the clip's brightness and the one below it. */
const BLENDS: Record<string, (s: number, d: number) => number> = {
  'soft-light': (s, d) => (s < 0.5 ? d - (1 - 2 * s) * d * (1 - d) : d + (2 * s - 1) * (Math.sqrt(d) - d)),
  'vivid-light': (s, d) =>
    s < 0.5 ? Math.max(0, 1 - (1 - d) / (2 * s)) : Math.min(1, d / Math.max(0.001, 2 - 2 * s)),
  'linear-light': (s, d) => Math.min(1, Math.max(0, d + 2 * s - 1)),
  'pin-light': (s, d) => (s < 0.5 ? Math.min(d, 2 * s) : Math.max(d, 2 * s - 1)),
  'linear-burn': (s, d) => Math.max(0, s + d - 1),
  'hard-mix': (s, d) => (s + d >= 1 ? 1 : 0),
}

test.each(Object.entries(BLENDS))('%s mixes two clips', async (blendMode, mixed) => {
  const at = await show({ blendMode })
  // The sums of x and y nearest to 255 are 232 and 280, so no place lies on the jump of hard-mix.
  for (const x of [16, 64, 112, 160, 208])
    for (const y of [24, 72, 120, 168, 216])
      expect(Math.abs(at(x, y) - mixed(x / 255, y / 255))).toBeLessThan(0.1)
})

test.each(Object.entries(BLENDS))(
  '%s of a half transparent clip is mixed with the ground by half',
  async (blendMode, mixed) => {
    const at = await show({ blendMode, props: { opacity: 50 } })
    const places = [16, 64, 112, 160, 208].flatMap((x) => [24, 72, 120, 168, 216].map((y) => [x, y] as const))
    // Half opacity means the average of the mixed light and the ground. For linear-burn at (208,
    // 168) that is (0.47 + 0.66) / 2, about 0.57.
    const off = places.map(([x, y]) => Math.abs(at(x, y) - (mixed(x / 255, y / 255) + y / 255) / 2))
    const mean = off.reduce((sum, one) => sum + one, 0) / off.length
    // Where that one jumps from black to white, a translucent clip leaves a soft step.
    expect(mean).toBeLessThan(blendMode === 'hard-mix' ? 0.08 : 0.02)
  },
)

test('light that a half transparent clip adds is as bright on the graphics card as in the film', async () => {
  const upper = { blendMode: 'add', props: { opacity: 50 } }
  const film = await show(upper)
  // Here the two ways of drawing are compared with each other and not with a formula, so that only
  // a difference between them fails.
  const onCard = await show(upper, false, [], [], { gpuCompositor: true })
  for (const x of [20, 128, 230])
    for (const y of [20, 128, 230]) expect(Math.abs(film(x, y) - onCard(x, y))).toBeLessThan(0.03)
})
