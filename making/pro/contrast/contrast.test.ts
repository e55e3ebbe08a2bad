/*
 * Checks the way from a text and the frames behind it to the edits that make it readable. Most
 * tests build a small film, hand in a pixel reader that returns plain frames, and count the edits
 * that come back. Since those frames are black, white or half of each, the expected share of bad
 * ground can be worked out by hand. The last test checks the real reader against a fake host.
 */
import { expect, test } from 'vitest'
import { clip, clipOf, project, run, track } from '@/common/editing/testing'
import type { ClipProps } from '@/common/project'
import { contrastRatio, luminance } from './colours'
import { readableLook } from './look'
import { FRAME, type PixelReader, realPixelReader } from './pixels'
import { readableTextActions } from './readable'

/** A frame whose brightness depends on where one looks, 0 to 1 across. */
const frame = (isWhite: (across: number) => boolean) => {
  const pixels = new Uint8Array(FRAME.width * FRAME.height * 3).fill(255)
  // Each pixel has three bytes: at / 3 is its number, the remainder its column, and the division
  // by the width brings that to 0 to 1.
  for (let at = 0; at < pixels.length; at += 3)
    if (!isWhite(((at / 3) % FRAME.width) / FRAME.width)) pixels.fill(0, at, at + 3)
  return pixels
}
const [white, black, halves] = [frame(() => true), frame(() => false), frame((across) => across < 0.5)]

/**
 * What a test passes in comes after the defaults and replaces them, even runId when it is given as
 * undefined.
 */
const film = (text: ClipProps, more = {}) =>
  project(
    [
      track('texts', [
        clip('T', 0, 10, {
          type: 'text',
          runId: 'r1',
          props: { text: 'Guten  Tag', fontSize: 100, color: '#fff', ...text },
          ...more,
        }),
      ]),
      track('t1', [clip('V', 0, 10, { mediaId: 'm', inPoint: 0, outPoint: 10, path: '/film.mp4' })]),
    ],
    { media: [{ id: 'm', name: 'film', type: 'video', duration: 10, width: 1920, height: 1080, fps: 25 }] },
  )

/**
 * Ignores the clip and answers by source time, so the result tells which moment of the film was
 * asked for.
 */
const until =
  (seconds: number, first = white, then = black): PixelReader =>
  async (_, __, time) =>
    time < seconds ? first : then

/** One ground for the first seconds, another after them: two pieces of a film. */
const cutAt = (seconds: number, text: ClipProps = {}) => {
  // The split matters: a text's time is cut where clips behind it begin or end, and each piece is
  // read once, in its middle. Uncut, the ten seconds would be judged by second 5 alone.
  const state = film(text)
  return run(state, { type: 'SPLIT_CLIP', payload: { clipId: 'V', splitTime: seconds } })
}

// The last row is no hex colour and therefore counts as white.
test.each([
  ['#fff', 1],
  ['000000', 0],
  ['#777777', 0.184],
  ['rot', 1],
])('%s is as bright as %f', (colour, light) => expect(luminance(colour)).toBeCloseTo(light, 2))

test('black on white has the greatest contrast', () => expect(contrastRatio(0, 1)).toBeCloseTo(21))

// At font size 100 the outline is 4 wide, the shadow's blur 12 and the box's padding 20 by 8. On
// halves both white and its black edge are too close to about half of the ground, so an outline
// can't do alone.
test.each<[string, number, ClipProps]>([
  [
    'half white, half black: a box',
    0,
    { bgBoxEnabled: true, bgBoxColor: '#000000', bgBoxOpacity: 70, bgBoxPaddingX: 20, bgBoxPaddingY: 8 },
  ],
  [
    'white everywhere: an outline, since black stands out',
    1,
    { outlineWidth: 4, outlineColor: '#000000', shadowBlur: 12 },
  ],
])('white text over %s', async (_, isWhite, props) => {
  const state = film({})
  const { actions, notes } = await readableTextActions({
    state,
    runId: 'r1',
    readPixels: async () => (isWhite ? white : halves),
  })
  const after = clipOf(run(state, ...actions), 'T').props!
  expect(after).toMatchObject(props)
  expect(Boolean(after.bgBoxEnabled)).toBe(!isWhite)
  // Both levels begin their note with the same word, and the double space in the text has become
  // one.
  expect(notes[0]).toMatch(/^Text „Guten Tag“: Kontur/)
})

// Half a second is 5% of the text's time and stays below the 10% that are let pass; two seconds
// are 20%.
test.each([
  [0.5, 0],
  [2, 1],
])('over a film that is white for %f of 10 seconds, %i text changes', async (seconds, changes) => {
  const { actions } = await readableTextActions({
    state: cutAt(seconds),
    runId: 'r1',
    readPixels: until(seconds),
  })
  expect(actions).toHaveLength(changes)
})

test.each<[string, ClipProps, object]>([
  ['of the user', {}, { runId: undefined }],
  ['of another run', {}, { runId: 'r2' }],
  ['with a look from a reference', { lookMeasured: true }, {}],
  ['with a box', { bgBoxEnabled: true }, {}],
])('a text %s stays as it is', async (_, props, more) => {
  const state = film(props, more)
  expect(await readableTextActions({ state, runId: 'r1', readPixels: async () => white })).toEqual({
    actions: [],
    notes: [],
  })
})

// Width 1 grows to 4, which is 4% of the font size. The colour is missing from the props because
// an outline that is there keeps its own.
test('an outline is made wider and keeps its colour', () => {
  const look = readableLook({ color: '#fff', fontSize: 100, outlineWidth: 1, outlineColor: '#112233' }, [
    { lum: 1, weight: 1 },
  ])
  expect(look).toMatchObject({ level: 'stated', props: { outlineWidth: 4, outlineOpacity: 100 } })
  expect(look.props).not.toHaveProperty('outlineColor')
  // What was strengthened once needs nothing more.
  const again = { color: '#fff', fontSize: 100, ...look.props }
  expect(readableLook(again, [{ lum: 1, weight: 1 }]).level).toBe('clear')
})

test('beside a narrow picture the clip behind it counts', async () => {
  // Far enough to the right to stand beside the upright picture, where that clip shows nothing.
  const state = film({ text: 'i', posX: 800, fontSize: 40 })
  const plate = (scale: number, more = {}) =>
    track('plate', [clip('P', 0, 10, { type: 'solid', props: { solidColor: '#ffffff', scale }, ...more })])
  const narrow = { ...state.media[0]!, width: 1080, height: 1920 }
  const seen = (tracks = state.tracks) =>
    readableTextActions({
      state: { ...state, tracks, media: [narrow] },
      runId: 'r1',
      // The film itself is black, so a change can come only from the white plate.
      readPixels: async () => black,
    })
  expect((await seen()).actions).toEqual([])
  // Tracks that come later lie lower: the plate is seen just where the narrow picture leaves room.
  // At scale 20 it no longer reaches the text.
  expect((await seen([...state.tracks, plate(100)])).actions).toHaveLength(1)
  expect((await seen([...state.tracks, plate(20)])).actions).toEqual([])
  // What is only mixed in hides nothing.
  expect((await seen([plate(100, { blendMode: 'multiply' }), ...state.tracks])).actions).toEqual([])
})

// The left half is white and the right one black, so white text needs a change only on the left.
// Keyframes put it at -600, and so does the leader: 600 - 1200.
test.each<[string, object, number]>([
  ['at its own place', {}, 0],
  ['where its keyframes have it', { keyframes: { posX: [{ time: 0, value: -600 }] } }, 1],
  ['where another clip leads it', { parentClipId: 'leader' }, 1],
])('a text is read %s', async (_, more, changes) => {
  const state = film({ text: 'i', posX: 600, fontSize: 40 }, more)
  const leader = track('t0', [clip('leader', 0, 10, { type: 'text', props: { posX: -1200 } })])
  const { actions } = await readableTextActions({
    state: { ...state, tracks: [leader, ...state.tracks] },
    runId: 'r1',
    readPixels: async () => halves,
  })
  expect(actions).toHaveLength(changes)
})

// The film is black before second 7 and white after it. Reading the standing picture at time 0, as
// is done for photos, would find black and change nothing.
test('over a picture that stands, that one counts and not the first of its film', async () => {
  const state = run(film({}, { start: 8, duration: 2 }), {
    type: 'FREEZE_FRAME',
    payload: { clipId: 'V', freezeTime: 8, duration: 2 },
  })
  const { actions } = await readableTextActions({ state, runId: 'r1', readPixels: until(7, black, white) })
  expect(actions).toHaveLength(1)
})

test('frames that follow each other are read at once', async () => {
  const asked: number[] = []
  const size = FRAME.width * FRAME.height * 3
  const frameStrip = async (_: string, { fromS }: { fromS: number }) => {
    asked.push(fromS)
    const data = new Uint8Array(size * 3)
    // Each frame is filled with its own number, 10, 11 or 12, to show which one was cut out of the
    // strip.
    for (let frame = 0; frame < 3; frame++) data.fill(10 + frame, frame * size, (frame + 1) * size)
    return { success: true as const, data, times: [0, 1, 2].map((at) => fromS + at / 10) }
  }
  const read = realPixelReader({ ffmpegEncodeAPI: { frameStrip } })
  const film = clip('V', 0, 10, { path: '/film.mp4' })
  const first = await read(film, undefined, 4)
  expect([first!.length, ...first!.slice(0, 3)]).toEqual([size, 10, 10, 10])
  // 4.25 falls into the step that begins at 4.2, the third frame of the strip.
  expect((await read(film, undefined, 4.25))![0]).toBe(12)
  expect(asked).toEqual([4])
  // The strip brought three frames, 4.0 to 4.2, so 4.3 needs a new one: what came back counts, not
  // what was asked for.
  await read(film, undefined, 4.3)
  expect(asked).toHaveLength(2)
})
