/*
 * Checks face merging, canvas sizes and clip stretches with small numbers that can be followed by
 * hand.
 */
import { expect, test } from 'vitest'
import { backdropRect, fullSize } from './canvas'
import { shownStretch } from './clip'
import { facesOverThePart } from './faces'

test('a face has the room that it takes while it moves; one far away is another', () => {
  const frame = (...bboxes: number[][]) => ({
    w: 200,
    h: 100,
    faces: bboxes.map((bbox) => ({ bbox, score: 1 })),
  })
  // The middle frame is the base. The first box lies 10 px away and widens it to x 20–50; the
  // third lies 130 px away, beyond the limit of 20 px, and is left out.
  const seen = facesOverThePart([frame([30, 20, 20, 20]), frame([20, 20, 20, 20]), frame([150, 20, 20, 20])])
  expect(seen).toEqual({ w: 200, h: 100, faces: [{ bbox: [0.1, 0.2, 0.15, 0.2], score: 1 }] })
  expect(facesOverThePart([])).toBeNull()
})

test('an insert is as large as a frame that it fills', () => {
  expect([fullSize(9 / 16), fullSize(16 / 9)]).toEqual([
    { width: 1080, height: 1920 },
    { width: 1920, height: 1080 },
  ])
  const { x, y, w, h } = backdropRect(100, 100, 1080, 1920)
  expect(
    [x, y, x + w, y + h].map((edge, at) => (at < 2 ? edge <= -48 : edge >= [1080, 1920][at - 2]! + 48)),
  ).toEqual([true, true, true, true])
})

test('the shown part of a clip ends with it', () => {
  const clip = { id: '', type: 'video' as const, duration: 14, partStartS: 12 }
  // Four seconds from 12 would run past the end at 14, so the start moves back to 10.
  expect(shownStretch(clip, 4)).toEqual({ startS: 10, length: 4 })
  expect(shownStretch({ ...clip, duration: 2, partStartS: 0 }, 5)).toEqual({ startS: 0, length: 2 })
})
