/*
 * Checks looks, compositions and captions by what the preview page shows. under() builds a project
 * whose upper track may hold one effect over a still picture; the page shows it, frameAt() seeks,
 * and the screen is then taken either as a hash, for exact equality, or by pixels() as small
 * averaged bytes, which difference() compares with a tolerance. The tests share one page, so each
 * shows its own project first, and the window keeps the width that seenIn() last gave it.
 */
import { createHash } from 'node:crypto'
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { EditorState, TimelineClip, TimelineTrack } from '@/common/project'
import { type RunningApp, startApp } from './app'
import { ffmpeg, testFolder } from './helpers'
import './preview-page'

const folder = testFolder('film-looks')
let app: RunningApp

beforeAll(async () => {
  app = await startApp({ devPage: 'preview' })
  await app.page.waitForFunction('globalThis.preview')
})
afterAll(() => app?.stop())

const size = { width: 320, height: 180 }
/**
 * Encoding is necessary because a bare # in the colours would start the fragment of the URL and
 * cut the picture off.
 */
const picture = `data:image/svg+xml,${encodeURIComponent(
  '<svg xmlns="http://www.w3.org/2000/svg" width="320" height="180"><rect width="320" height="180" fill="#468"/><circle cx="160" cy="90" r="50" fill="#fc8"/></svg>',
)}`

/**
 * The effect covers 0.5 s to 2.5 s of a still that lasts 4 s, so what changes over time comes from
 * the effect. Without an effectId its track stays but is empty, which keeps both projects alike in
 * structure.
 */
const under = (effectId?: string): Partial<EditorState> => ({
  fps: 30,
  canvasWidth: size.width,
  canvasHeight: size.height,
  tracks: [
    {
      id: 'looks',
      name: 'Effects',
      type: 'overlay',
      clips: effectId ? [{ id: 'look', type: 'effect', effectId, start: 0.5, duration: 2 }] : [],
    },
    {
      id: 't',
      name: 'Main Track',
      type: 'video',
      clips: [{ id: 'c', type: 'image', mediaId: 'm', start: 0, duration: 4 }],
    },
  ],
  media: [{ id: 'm', name: 'm', type: 'image', url: picture, ...size }],
})

/**
 * The seek has to be settled and on screen before the screenshot, or it could catch the moment
 * before. The hash differs as soon as one pixel does; seenIn() ignores it and calls this just to
 * reach a moment.
 */
async function frameAt(time: number) {
  await app.page.evaluate(async (time) => {
    preview.seek(time)
    await preview.api.settle()
    await preview.onScreen()
  }, time)
  const shot = await (await app.page.$('[data-preview-container]'))!.screenshot()
  return createHash('md5').update(shot).digest('hex')
}

// 0.2 lies before the effect, 1.4 within and 2.6 after it. Going back to 1.4 must give the same
// hash again, so noise and movement may depend on the time alone, not on what was drawn before.
test.each(['film-grain', 'particles-snow', 'camera-shake', 'retro-film', 'glitch-burst'])(
  '%s changes the film only while it lasts, and the same moment always alike',
  async (effectId) => {
    await app.page.evaluate((state) => preview.show(state, true), under(effectId))
    const before = await frameAt(0.2)
    const inside = await frameAt(1.4)
    expect(inside).not.toBe(before)
    expect(await frameAt(2.6)).toBe(before)
    expect(await frameAt(1.4)).toBe(inside)
  },
)

/**
 * Shrinks the container to 160x90 whatever the window, so pictures from windows of different
 * widths give 43200 bytes each and can be compared.
 */
async function pixels() {
  const file = join(folder, 'seen.png')
  const canvas = await app.page.$('[data-preview-container]')
  writeFileSync(file, await canvas!.screenshot())
  return ffmpeg('-i', file, '-vf', 'scale=160:90:flags=area', '-f', 'rawvideo', '-pix_fmt', 'rgb24', '-')
}

const SMALL = 480
const large = { width: 1600, height: 900 }

/** A moment of a large film under a look, in a window of some width. */
async function seenIn(width: number, effectId?: string, view: Partial<EditorState> = {}) {
  const state = under(effectId)
  const media = state.media!.map((item) => ({ ...item, ...large }))
  await app.page.setViewport({ width, height: (width * 9) / 16 })
  // The fields of view come last, so a test can replace the tracks or add compositions of its own.
  await app.page.evaluate((state) => preview.show(state, false), {
    ...state,
    media,
    canvasWidth: large.width,
    canvasHeight: large.height,
    ...view,
  })
  await frameAt(1.2)
  return pixels()
}
/**
 * Mean distance per colour byte, from 0 to 255. The second buffer must not be shorter than the
 * first: the sum would become NaN, which fails every comparison.
 */
const difference = (one: Buffer, other: Buffer) =>
  one.reduce((sum, code, i) => sum + Math.abs(code - other[i]!), 0) / one.length

// What the effect changes in the small preview's favour is measured against the change it makes at
// all: small and large may differ by less than a third of that.
test.each(['glitch-burst', 'glitch-transition', 'bokeh-blur'])(
  '%s looks in a small preview as in the film',
  async (effectId) => {
    const film = await seenIn(large.width, effectId)
    const plain = await seenIn(SMALL)
    expect(difference(film, await seenIn(SMALL, effectId))).toBeLessThan(difference(film, plain) / 3)
  },
)

const nest = { id: 'nest', type: 'precomp' as const, compositionId: 'inner', start: 0, duration: 4 }
const inner = { id: 'inner', name: 'inner', duration: 4, frameRate: 30, backgroundColor: '#000000' }

// With the comparison view on, the picture must come close to the plain one although the look is
// in the tracks. The second state has the look inside the composition, where it must be left out
// as well.
test('under a look, and in a composition, the film is compared with what was filmed', async () => {
  const plain = await seenIn(SMALL)
  const looking = difference(plain, await seenIn(SMALL, 'retro-film'))
  const film = under('retro-film')
  const nested = {
    tracks: [{ id: 'n', name: 'n', type: 'video' as const, clips: [nest] }],
    compositions: [{ ...inner, tracks: film.tracks!, resolution: large }],
  }
  for (const state of [film, nested]) {
    const { tracks, compositions = [] } = state as typeof nested
    const view = { comparisonMode: 'split', comparisonSplit: 1, tracks, compositions }
    expect(difference(plain, await seenIn(SMALL, undefined, view))).toBeLessThan(looking / 3)
  }
})

test.each<[string, Partial<TimelineClip>]>([
  ['from a file', { id: 'read', captionData: { text: 'Guten Tag' } }],
  ['that were made from speech', { id: 'cap_1', props: { text: 'Guten Tag' } }],
])('captions %s are seen only while they are switched on', async (_, caption) => {
  const plain = await seenIn(SMALL)
  const clip = { type: 'text', start: 0, duration: 4, ...caption } as TimelineClip
  const tracks = [{ id: 'c', name: 'Untertitel', type: 'text' as const, clips: [clip] }, ...under().tracks!]
  expect(difference(plain, await seenIn(SMALL, undefined, { tracks }))).toBeGreaterThan(0.1)
  const hidden = { tracks, captionPreviewVisible: false }
  expect(difference(plain, await seenIn(SMALL, undefined, hidden))).toBeLessThan(0.01)
})

test('edges glow in a small preview too, but not that of the film', async () => {
  const plain = await seenIn(SMALL)
  expect(difference(plain, await seenIn(SMALL, 'edge-glow'))).toBeGreaterThan(0.2)
  const [looks, film] = under('edge-glow').tracks as [TimelineTrack, TimelineTrack]
  const grey = { id: 'grey', type: 'solid' as const, start: 0, duration: 4, props: { solidColor: '#808080' } }
  // #808080 is 128 in each channel. An even surface has no edge but its own border, so a single
  // byte above 128 would mean that the border of the film glows.
  const seen = await seenIn(large.width, undefined, { tracks: [looks, { ...film, clips: [grey] }] })
  expect(Math.max(...seen)).toBe(128)
})

test('a composition looks in a film as it does by itself, and changes nothing around its pictures', async () => {
  const { tracks, ...film } = under('retro-film')
  const caption = {
    id: 'spoken',
    type: 'text' as const,
    start: 1,
    duration: 2,
    captionData: { text: 'Guten Tag', startTime: 1, endTime: 3 },
  }
  const layers = [
    ...tracks!,
    { id: 'captions', name: 'Captions', type: 'caption' as const, clips: [caption] },
  ]
  // 25 frames a second in a film of 30 give preserveFrameRate and frame-mix something to act on.
  const composition = { ...inner, tracks: layers, resolution: size, frameRate: 25 }
  const mixed = { ...nest, preserveFrameRate: true, frameBlending: 'frame-mix' as const }
  const white = {
    id: 'white',
    type: 'solid' as const,
    start: 0,
    duration: 4,
    props: { solidColor: '#ffffff' },
  }
  const track = (clip: TimelineClip) => ({
    id: clip.id,
    name: clip.id,
    type: 'video' as const,
    clips: [clip],
  })
  const small = { ...composition, id: 'small', backgroundColor: 'transparent' }
  small.tracks = layers.map((own) => ({
    ...own,
    clips: own.clips.map((clip) => (clip.type === 'image' ? { ...clip, props: { scale: 50 } } : clip)),
  }))
  const seen: Buffer[] = []
  const films = [[nest], [mixed], [{ ...nest, compositionId: 'small' }]].map(([clip]) => [
    track(clip!),
    track(white),
  ])
  // The order sets the indexes used below: 0 the bare layers, 1 the composition, 2 the mixed
  // frames, 3 the small composition.
  for (const shown of [layers, ...films]) {
    await app.page.evaluate((state) => preview.show(state, true), {
      ...film,
      tracks: shown,
      compositions: [composition, small],
    })
    // 1.45 s lies within both effect and caption, and between two frames at either rate: 43.5 at
    // 30 fps and 36.25 at 25 fps.
    await frameAt(1.45)
    seen.push(await pixels())
  }
  expect(difference(seen[0]!, seen[1]!)).toBeLessThan(0.1)
  // Grain of two moments; what lies behind would change it by far more.
  expect(difference(seen[0]!, seen[2]!)).toBeLessThan(3)
  // These are the three bytes of the top left pixel. The picture at half size leaves the corner
  // free, so pure white shows that the look inside has not touched the layer behind.
  expect([...seen[3]!.subarray(0, 3)]).toEqual([255, 255, 255])
})

test('what moves leaves its trail also from within a composition', async () => {
  const path = join(folder, 'moving.mp4')
  ffmpeg('-f', 'lavfi', '-i', 'testsrc2=s=320x180:r=30:d=4', '-pix_fmt', 'yuv420p', path)
  const [looks, main] = under('motion-blur').tracks as [TimelineTrack, TimelineTrack]
  const moving = { id: 'moving', type: 'video' as const, mediaId: 'v', start: 0, duration: 4 }
  const media = [{ id: 'v', name: 'v', type: 'video' as const, path, fps: 30, duration: 4, ...size }]
  const compositions = [{ ...inner, resolution: size, tracks: [{ ...main, clips: [moving] }] }]
  const seen: Buffer[] = []
  for (const [clip, over] of [[moving], [moving, looks], [nest, looks]] as [TimelineClip, TimelineTrack?][]) {
    const tracks = [...(over ? [over] : []), { ...main, clips: [clip] }]
    await app.page.evaluate((state) => preview.show(state, true), { ...under(), tracks, media, compositions })
    await frameAt(1.5)
    seen.push(await pixels())
  }
  // Bare, under the look, and in a composition under the look. The last two must be alike, so the
  // look has to notice movement that happens inside the composition.
  const [plain, trailing, nested] = seen as [Buffer, Buffer, Buffer]
  expect(difference(trailing, nested)).toBeLessThan(difference(trailing, plain) / 3)
})
