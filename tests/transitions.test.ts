/*
 * Draws the change between two clips and examines the pixels, mostly in the preview page and once
 * in an exported film. timelineOf() puts a red and a blue picture next to each other over a green
 * ground, so that a gap betrays itself by its green. picture() shows such a state at a given time
 * and returns the raw colour bytes of a screenshot, which the tests count, compare or read at
 * single points. One app with the preview page serves the whole run, and films that are needed are
 * made with ffmpeg.
 */
import { spawnSync } from 'node:child_process'
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { EditorState, TimelineClip, Transition } from '@/common/project'
import { TRANSITION_CATALOGUE } from '@/ui/render/transitions'
import { type RunningApp, startApp } from './app'
import { makeFilm, payloadOf, requestOf } from './exports'
import { ffmpeg, testFolder } from './helpers'
import './preview-page'

const folder = testFolder('transitions')
let app: RunningApp

beforeAll(async () => {
  app = await startApp({ devPage: 'preview' })
  await app.page.waitForFunction('globalThis.preview')
})
afterAll(() => app?.stop())

const SIZE = { width: 320, height: 180 }
/**
 * A picture of one colour as a data URL, so no file is needed. The encoding matters for colours
 * such as #409060, whose # would otherwise cut the URL short.
 */
const plain = (colour: string) =>
  `data:image/svg+xml,${encodeURIComponent(
    `<svg xmlns="http://www.w3.org/2000/svg" width="320" height="180"><rect width="320" height="180" fill="${colour}"/></svg>`,
  )}`

/**
 * The cut lies at 2 s and the transition is entered on both sides of it. With a duration of 0.5 it
 * runs from 1.75 to 2.25 s, the times at which the tests look.
 */
const timelineOf = (transition: Transition): Partial<EditorState> => {
  const clip = (id: string, start: number, extra: Partial<TimelineClip>): TimelineClip => ({
    id,
    type: 'image',
    mediaId: id,
    start,
    duration: 2,
    ...extra,
  })
  return {
    fps: 30,
    canvasWidth: SIZE.width,
    canvasHeight: SIZE.height,
    canvasSettings: { backgroundColor: '#00ff00' } as EditorState['canvasSettings'],
    tracks: [
      {
        id: 't',
        name: 'Main Track',
        type: 'video',
        clips: [clip('red', 0, { transitionOut: transition }), clip('blue', 2, { transitionIn: transition })],
      },
    ],
    media: ['red', 'blue'].map((id) => ({ id, name: id, type: 'image', url: plain(id), ...SIZE })),
  }
}

/**
 * Returns three bytes for each pixel, row by row. The usual scale gives 160 x 90 pixels, or 43200
 * bytes, and the tests that compute an index depend on this width. The crop that others pass takes
 * 8 pixels off each side, so the border of the screenshot doesn't count.
 */
async function picture(
  state: Partial<EditorState>,
  time: number,
  isExport: boolean,
  size = 'scale=160:90',
): Promise<Buffer> {
  await app.page.evaluate(
    async (state, time, isExport) => {
      preview.show(state, isExport)
      preview.seek(time)
      await preview.api.settle()
      await preview.onScreen()
    },
    state,
    time,
    isExport,
  )
  const file = join(folder, 'picture.png')
  writeFileSync(file, await (await app.page.$('[data-preview-container]'))!.screenshot())
  return ffmpeg('-i', file, '-vf', size, '-f', 'rawvideo', '-pix_fmt', 'rgb24', '-')
}

/** One of each way to draw them: mixed, cut out, moved, and each clip for itself. */
const KINDS = ['crossfade', 'zoom-out', 'iris', 'whip-pan', 'shake', 'glitch-1']
/**
 * Names that the catalogue doesn't know drop out silently here, so a renamed kind would go
 * untested without a failure.
 */
const entries = TRANSITION_CATALOGUE.filter(({ type }) => KINDS.includes(type))

test.each(entries)('$nameDe never bares the background, and films as it plays', async (entry) => {
  const state = timelineOf({
    type: entry.type,
    params: entry.params as Transition['params'],
    duration: 0.5,
  })
  for (const time of [1.75, 2, 2.25]) {
    const pixels = await picture(state, time, true)
    // Every third byte from the second on is green. Red and blue clips have none, so a value above
    // 30 comes from the ground behind them.
    const isBare = (value: number, i: number) => i % 3 === 1 && value > 30
    // The time is compared along with the count, so that a failure tells at which moment it
    // happened.
    expect([time, pixels.filter(isBare).length]).toEqual([time, 0])
    if (time !== 1.75) continue
    const shown = await picture(state, time, false)
    // Compares the film with the window byte by byte. Differences up to 6 pass as noise, and fewer
    // than 432 of the 43200 bytes may differ by more.
    const different = pixels.reduce((count, code, i) => count + Number(Math.abs(code - shown[i]!) > 6), 0)
    expect(different / pixels.length).toBeLessThan(0.01)
  }
})

test.each(['wipe-left', 'slide-left', 'slide-down', 'iris', 'clock'])(
  'no edge shows between two videos of one colour: %s',
  async (type) => {
    const films = join(app.projectsRoot, 'film')
    mkdirSync(films, { recursive: true })
    const path = join(films, 'grey.mp4')
    ffmpeg('-f', 'lavfi', '-i', 'color=0x777777:s=1280x720:r=30:d=5', '-pix_fmt', 'yuv420p', path)
    const { tracks } = timelineOf({ type, duration: 0.5 })
    // Each clip begins one second into a film of five and lasts two, so there are pictures to
    // spare on both sides of the cut for the time in which the clips overlap.
    const clips = tracks![0]!.clips.map((clip) => ({
      ...clip,
      type: 'video' as const,
      mediaId: 'grey',
      sourceIn: 1,
    }))
    const media = { id: 'grey', name: 'grey', type: 'video' as const, path, fps: 30, duration: 5 }
    const state = {
      fps: 30,
      tracks: [{ ...tracks![0]!, clips }],
      media: [{ ...media, width: 1280, height: 720 }],
    }
    for (const time of [1.7, 1.9, 2.1]) {
      const pixels = await picture(state, time, false, 'crop=iw-16:ih-16')
      // The first byte serves as the reference for the others. That works because grey has equal
      // parts of red, green and blue, so an edge in any of them would stand out.
      expect([time, pixels.filter((code) => Math.abs(code - pixels[0]!) > 8).length]).toEqual([time, 0])
    }
  },
)

test('nothing shines through between two pictures that push each other away', async () => {
  const state = timelineOf({ type: 'push-left', duration: 0.5 })
  // These times don't fall on whole pictures at 30 per second: 1.77 s is picture 53.1. They show
  // the two clips at odd places along their way.
  for (const time of [1.77, 1.93, 2.11]) {
    const pixels = await picture(state, time, false, 'crop=iw-16:ih-16')
    expect([time, pixels.some((code, i) => i % 3 === 1 && code > 30)]).toEqual([time, false])
  }
})

test.each(['slide-down', 'push-left', 'whip-pan'])(
  'a clip larger than the frame comes into it from its edge: %s',
  async (type) => {
    const film = timelineOf({ type, duration: 0.5 })
    const [track] = film.tracks!
    // A picture of one colour looks the same at 250 percent, so both versions should match. If the
    // way depended on the size of the clip, the large one would be elsewhere during the change.
    const clips = track!.clips.map((clip) => ({ ...clip, props: { scale: 250 } }))
    for (const time of [1.75, 2, 2.25]) {
      const [fitting, filling] = [
        await picture(film, time, true),
        await picture({ ...film, tracks: [{ ...track!, clips }] }, time, true),
      ]
      const different = fitting!.filter((code, i) => Math.abs(code - filling![i]!) > 40).length
      expect([time, different / fitting!.length < 0.05]).toEqual([time, true])
    }
  },
)

test('clips of a composition that dip to black leave the film around them as it is', async () => {
  const { tracks, ...film } = timelineOf({ type: 'dip-black', duration: 0.5 })
  // At half size the clips cover x from 40 to 120 in the small picture of 160 x 90, with the
  // transparent ground of the composition around them.
  const clips = tracks![0]!.clips.map((clip) => ({ ...clip, props: { scale: 50 } }))
  const composition = {
    id: 'inner',
    name: 'inner',
    tracks: [{ ...tracks![0]!, clips }],
    duration: 4,
    resolution: SIZE,
    frameRate: 30,
    backgroundColor: 'transparent',
  }
  const nest: TimelineClip = { id: 'nest', type: 'precomp', compositionId: 'inner', start: 0, duration: 4 }
  const pixels = await picture(
    { ...film, tracks: [{ ...tracks![0]!, clips: [nest] }], compositions: [composition] },
    2,
    true,
  )
  // The three colour bytes at a point. For 80, 45 they begin at 3 * (160 * 45 + 80) = 21840.
  const at = (x: number, y: number) => [...pixels.subarray(3 * (160 * y + x), 3 * (160 * y + x) + 3)]
  // At 2 s the dip is at its darkest. The point near the corner must keep the green of the outer
  // film, while the middle, where the clips are, is black.
  expect([at(5, 5), at(80, 45)]).toEqual([
    [0, 255, 0],
    [0, 0, 0],
  ])
})

test.each(['crossfade', 'rgb-split'])('beside a title, what lies behind shines through: %s', async (type) => {
  const state = timelineOf({ type, duration: 0.5 })
  // The first clip becomes invisible, as the space around the letters of a title is. The change
  // then has the green ground on one side and blue on the other.
  state.tracks![0]!.clips[0]!.props = { opacity: 0 }
  const pixels = await picture(state, 2, true)
  const middle = (45 * 160 + 80) * 3
  // Reads green and blue and skips red. Halfway through, half of the ground and half of the blue
  // clip remain, so both should be near 255 / 2, or 128.
  for (const code of pixels.subarray(middle + 1, middle + 3)) expect(Math.abs(code - 128)).toBeLessThan(6)
})

test('a film that dips to black is black in the middle of it', async () => {
  const films = join(app.projectsRoot, 'film')
  mkdirSync(films, { recursive: true })
  const state = timelineOf({ type: 'dip-black', duration: 0.5 })
  const media = ['red', 'blue'].map((id) => {
    const path = join(films, `${id}.mp4`)
    ffmpeg('-f', 'lavfi', '-i', `color=${id}:s=320x180:r=30:d=2`, '-pix_fmt', 'yuv420p', path)
    const url = `local-media://${encodeURIComponent(path)}`
    return { id, name: id, type: 'video' as const, path, url, fps: 30, duration: 2, ...SIZE }
  })
  // payloadOf() takes each track as a plain list of clips, so the tracks lose their other fields
  // here.
  const tracks = state.tracks!.map(({ clips }) => clips.map((clip) => ({ ...clip, type: 'video' })))
  const outputPath = join(films, 'dip.mp4')
  // The ground is green, so a hole between the clips can't be mistaken for the black of the dip.
  const payload = payloadOf({ tracks, media: media!, ...SIZE, seconds: 4, background: '#00ff00' })
  const encoder = { codecWord: 'h264', preset: 'veryfast', crf: 20 }
  const result = await makeFilm(app, requestOf(payload, outputPath, { encoder }))
  expect(result).toMatchObject({ success: true })
  // blackdetect writes what it finds to stderr, which spawnSync hands over. A picture at 30 per
  // second lasts 0.033 s, so with d=0.03 even a single black one is reported.
  const { stderr } = spawnSync(
    'ffmpeg',
    ['-i', outputPath, '-vf', 'blackdetect=d=0.03:pix_th=0.1', '-f', 'null', '-'],
    { encoding: 'utf8' },
  )
  const black = [...stderr.matchAll(/black_start:([\d.]+) black_end:([\d.]+)/g)].map((found) =>
    found.slice(1).map(Number),
  )
  expect(black).toHaveLength(1)
  // The middle of the black stretch must be near the cut at 2 s. One from 1.9 to 2.2 has its
  // middle at 2.05 and passes.
  expect(Math.abs((black[0]![0]! + black[0]![1]!) / 2 - 2)).toBeLessThan(0.15)
})

test.each(['linear-burn', 'vivid-light', 'pin-light'])(
  '%s goes on while two clips change',
  async (blendMode) => {
    const cut: Transition = { type: 'crossfade', duration: 1 }
    const state = timelineOf(cut)
    const [track] = state.tracks!
    const clips = track!.clips.map((clip) => ({ ...clip, blendMode }))
    const ground: TimelineClip = { id: 'g', type: 'image', mediaId: 'ground', start: 0, duration: 4 }
    // The first track lies on top, so the two clips are mixed with the ground on the second one,
    // which lasts as long as both together.
    state.tracks = [
      { ...track!, clips },
      { id: 'below', name: 'Video 2', type: 'video', clips: [ground] },
    ]
    // Both clips look alike, so that only the way they are mixed could change.
    state.media = ['red', 'blue', 'ground'].map((id) => {
      const url = plain(id === 'ground' ? '#409060' : '#b07040')
      return { id, name: id, type: 'image', url, ...SIZE }
    })
    // The transition runs from 1.5 to 2.5 s. At 0.5 s one clip stands alone and gives the expected
    // mixture, and 2 s is halfway through the change.
    const [before, during] = [await picture(state, 0.5, true), await picture(state, 2, true)]
    const middle = (45 * 160 + 80) * 3
    const [expected, found] = [before, during].map((pixels) => [...pixels.subarray(middle, middle + 3)])
    for (const [i, value] of expected!.entries()) expect(Math.abs(found![i]! - value)).toBeLessThan(6)
    // It is neither the clip's own colour nor that of what lies below.
    expect([
      [176, 112, 64],
      [64, 144, 96],
    ]).not.toContainEqual(expected)
  },
)
