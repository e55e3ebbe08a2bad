/*
 * Pins the framing down with hand-made numbers, so no picture or film is read. Boxes go in as
 * shares of the frame and windows come out in whole pixels, so most expected values can be worked
 * out by hand from the margins and limits in the code. Some tests chain the steps: a chosen
 * subject goes into the crop, and a finished crop is moved off the bars.
 */
import { expect, test, vi } from 'vitest'
import { cancelError } from '@/making/model'
import { blackBars, chooseSubjectBox, cropWindow, steadySection, windowInsideBars } from '.'

const UPRIGHT = 9 / 16

test('without a subject the middle stays; what is too wide for the window is shown whole', () => {
  // The full height allows 1080 × 9/16 = 607.5 pixels of width, centred from 656.25; rounding
  // comes last and gives 656 and 608.
  expect(cropWindow(1920, 1080, UPRIGHT)).toMatchObject({
    x: 656,
    y: 0,
    w: 608,
    h: 1080,
    clear: true,
    keep: 1,
  })
  // This needs all 1920 pixels of width where the window has 607.5, so the full height is shown
  // with borders. With fill, a window of the usual size is centred on it instead.
  const chart = { keep: [0, 0.2, 1, 0.6] }
  expect(cropWindow(1920, 1080, UPRIGHT, [], chart)).toMatchObject({
    x: 0,
    y: 0,
    w: 1920,
    h: 1080,
    fit: 'contain',
  })
  expect(cropWindow(1920, 1080, UPRIGHT, [], { ...chart, fill: true })).toMatchObject({ x: 656, w: 608 })
  expect(cropWindow(0, 1080, UPRIGHT)).toMatchObject({ w: 0, clear: true })
})

test('the window shrinks until a logo is outside, and says how much is left', () => {
  // With its margin of 0.01 the logo covers 0.89 to 0.99 across and 0.01 to 0.13 down. Shrinking
  // in steps of 0.02, the first window that fits beside it has scale 0.88, which leaves 0.88² =
  // 0.774 of the area.
  const logo = [0.9, 0.02, 0.08, 0.1]
  const window = cropWindow(1920, 1080, 16 / 9, [logo])
  expect(window.clear).toBe(true)
  expect(window.y >= 0.13 * 1080 - 1 || window.x + window.w <= 0.89 * 1920 + 1).toBe(true)
  expect(window.keep).toBeCloseTo((window.w / 1920) ** 2, 2)
  expect(window.keep).toBeGreaterThan(0.7)
  // What has to stay lies under it.
  expect(cropWindow(1920, 1080, 16 / 9, [logo], { keep: [0.5, 0, 0.5, 0.9] })).toMatchObject({
    clear: false,
    keep: 1,
  })
})

test('a face has air above it and stays in the picture down to its chin', () => {
  const subject = chooseSubjectBox({ faces: [{ bbox: [0.5, 0.3, 0.1, 0.2], score: 1 }] })
  const window = cropWindow(1920, 1080, 1, [], { subject, zoomPct: 0 })
  expect(window.x + window.w / 2).toBeCloseTo(0.55 * 1920, 0)
  // The window is only 607.5 high and the face 384. Full air above the head would start it at
  // 368.7, but room below the chin needs 410.1, and the larger value wins. That still leaves about
  // 166 pixels above the face.
  const small = cropWindow(1080, 1920, 16 / 9, [], { subject })
  const top = 0.3 * 1920 - small.y
  expect(top).toBeGreaterThan(0.35 * 0.2 * 1920)
  expect(small.y + small.h).toBeGreaterThan(0.5 * 1920)
})

test('of several faces the large, sharp one in the subject is chosen', () => {
  // The blurred face is larger, but weighs 0.06 × 10/100 = 0.006 against 0.0375 for the sharp one.
  // The third has its middle at 0.9, outside the subject box that ends at 0.6.
  const [blurred, sharp, outside] = [
    { bbox: [0.1, 0.1, 0.2, 0.3], sharp: 10 },
    { bbox: [0.4, 0.1, 0.15, 0.25], sharp: 100 },
    { bbox: [0.8, 0.1, 0.2, 0.5], sharp: 100 },
  ]
  const choice = chooseSubjectBox({ faces: [blurred!, sharp!, outside!], visionBox: [0, 0, 0.6, 1] })
  expect(choice).toMatchObject({
    head: true,
    face: sharp!.bbox,
    important: [0, 0, 0.6, 1],
    why: 'face 2 of 3: inside the subject box, largest × sharpest of 2 inside',
  })
  expect(choice?.faces?.map(({ inside }) => inside)).toEqual([true, true, false])
  expect(chooseSubjectBox({ faces: [outside!], keep: [0, 0, 0.5, 1] })).toMatchObject({
    box: [0, 0, 0.5, 1],
    head: false,
    why: 'no face inside the keep box: centred on that box',
    near: [0.78, expect.closeTo(-0.075), expect.closeTo(0.24), 0.75],
  })
  // On a graphic the heads of both faces are joined, each cut off at the edge of the frame: from
  // 0.04 on the left to 1 on the right.
  const poster = chooseSubjectBox({ faces: [blurred!, outside!], graphic: true })
  expect(poster).toMatchObject({
    head: false,
    box: [expect.closeTo(0.04), 0, expect.closeTo(0.96), expect.closeTo(1)],
  })
  expect(chooseSubjectBox({ faces: [null, [1, 2]] })).toBeNull()
})

/**
 * Row by row, as the bars are read; 4 lies below the limit for dark and 120 well above it.
 */
const grid = (isDark: (row: number, column: number) => boolean, size = 64) =>
  Array.from({ length: size * size }, (_, at) => (isDark(Math.floor(at / size), at % size) ? 4 : 120))

test('bars are what is dark in every picture', () => {
  const barred = grid((row) => row < 5 || row > 58)
  expect(blackBars([barred])).toEqual({ top: 0.078125, bottom: 0.078125, left: 0, right: 0 })
  const night = grid(() => true)
  // Each line counts with its brightest cell in all pictures, so a night scene can't widen the
  // bars that the other picture shows.
  expect(blackBars([night, barred])).toMatchObject({ top: 0.078125 })
  // In turn: all dark, one row of 64 and so below the least share of 0.03, a grid of the wrong
  // length, and no picture at all.
  for (const none of [[night], [grid((row) => row < 1)], [[1, 2]], []])
    expect(blackBars(none)).toEqual({ top: 0, bottom: 0, left: 0, right: 0 })
})

test('a window leaves the bars and keeps its shape and place', () => {
  const bars = { top: 0.1, bottom: 0.1, left: 0, right: 0 }
  const window = cropWindow(1920, 1080, UPRIGHT, [], { subject: [0.7, 0.4, 0.1, 0.1] })
  // Between the bars 864 rows are left, and 864 × 9/16 = 486. The focus is dropped, as its shares
  // belong to the former window.
  const inside = windowInsideBars(window, bars, 1920, 1080, UPRIGHT)
  expect(inside).toMatchObject({ y: 108, h: 864, w: 486 })
  expect(inside.x + inside.w / 2).toBeCloseTo(0.75 * 1920, -1)
  expect(inside.focus).toBeUndefined()
  // A window that already fits comes back as the same object, focus included.
  expect(windowInsideBars(window, { ...bars, top: 0, bottom: 0 }, 1920, 1080, UPRIGHT)).toBe(window)
})

/** A film that changes its brightness at each of these times, and a little all the time. */
const filmWith = (cuts: readonly number[]) => ({
  // The time itself serves as the address, so that the signature can be worked out from it.
  frameAt: async (_: string, seconds: number) => String(seconds),
  signatureOf: async (address: string) => {
    const shot = cuts.filter((cut) => cut <= Number(address)).length
    // Each cut flips the level between 40 and 100, a change of about 0.24 where 0.09 makes a cut.
    // Two cuts between neighbouring samples would cancel out.
    return Array.from({ length: 256 }, () => 40 + 60 * (shot % 2) + Math.sin(Number(address)))
  },
})

// Samples are 0.25 s apart, so a cut at 3.2 is seen between 3 and 3.25, and the next shot starts
// at 3.25. In the second case both shots are long enough, and 1 is nearer to 2 than 3.25 is. In
// the third no shot lasts 5 s, so the longest is given whole and not clean.
test.each([
  [[3.2], { from: 0, to: 10, seconds: 4, prefer: 2 }, { startS: 3.25, endS: 7.25, clean: true, cuts: 1 }],
  [[3.2], { from: 0, to: 10, seconds: 2, prefer: 2 }, { startS: 1, endS: 3, clean: true }],
  [[3, 6], { from: 0, to: 9, seconds: 5 }, { startS: 6, endS: 9, clean: false, cuts: 2 }],
  [[], { from: 5, to: 9, seconds: 3, prefer: 8 }, { startS: 6, endS: 9, clean: true, cuts: 0 }],
])('with cuts at %j, %o is laid on %o', async (cuts, wanted, stretch) => {
  expect(await steadySection('f', wanted, filmWith(cuts))).toMatchObject(stretch)
})

test('all frames at once are preferred, a cancel passes, and nothing to see is no answer', async () => {
  const { frameAt, signatureOf } = filmWith([3])
  const signatures = vi.fn(async () =>
    Promise.all([0, 2, 4].map(async (atS) => ({ atS, signature: await signatureOf(String(atS)) }))),
  )
  const wanted = { from: 0, to: 6, seconds: 1 }
  expect(await steadySection('f', wanted, { signatures, frameAt, signatureOf })).toMatchObject({ frames: 3 })
  // Only this one call fails; the frames are then read one by one, 24 of them in 6 s.
  signatures.mockRejectedValueOnce(new Error('no host'))
  expect((await steadySection('f', wanted, { signatures, frameAt, signatureOf }))!.frames).toBeGreaterThan(20)
  const stop = cancelError()
  await expect(steadySection('f', wanted, { frameAt: () => Promise.reject(stop), signatureOf })).rejects.toBe(
    stop,
  )
  // Without a way to read frames there are none to compare; an empty stretch ends before any is
  // asked for.
  expect(await steadySection('f', wanted, {})).toBeNull()
  expect(await steadySection('f', { ...wanted, to: 0 }, { frameAt, signatureOf })).toBeNull()
})
