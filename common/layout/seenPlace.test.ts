import { expect, test } from 'vitest'
import type { ClipProps, MediaItem, TimelineClip } from '@/common/project'
import { croppedByItself, type Fit, savedPictureAt, seenFit, seenPlace, throughMatrix } from '.'

const frame = { width: 1920, height: 1080 }
const scan = { id: 'm', name: 'Albumseite', type: 'image', width: 2000, height: 1500 } as MediaItem
const clipOf = (props: ClipProps) =>
  ({ id: 'c', type: 'image', mediaId: 'm', start: 0, duration: 5, props }) as TimelineClip

/** What is seen of the page, and the corners of that on the canvas. */
function seen(props: ClipProps) {
  const { matrix, seen } = savedPictureAt(clipOf(props), scan, frame)!
  const { x0, y0, x1, y1 } = seen
  const corners = [x0, x1].flatMap((x) => [y0, y1].map((y) => throughMatrix(matrix, { x, y })))
  const reach = (at: 'x' | 'y') => {
    const places = corners.map((corner) => corner[at])
    return [Math.min(...places), Math.max(...places)].map(Math.round)
  }
  const part = [x0, y0, x1, y1].map((share) => Math.round(100 * share))
  return { part, across: reach('x'), down: reach('y') }
}

const PRINT = { cropRight: 50, cropBottom: 50 }

test.each<[string, ClipProps, Fit, number, number]>([
  ['a print out of a page', PRINT, 'contain', 1440, 1080],
  ['a print out of a page', PRINT, 'cover', 1920, 1440],
  ['a mirrored print', { ...PRINT, flipH: true }, 'cover', 1920, 1440],
  ['a page on its side', { rotation: 90 }, 'contain', 810, 1080],
  ['a page on its side that filled the frame', { rotation: 90, fitMode: 'cover' }, 'cover', 1920, 2560],
  ['a print on its side', { ...PRINT, rotation: -90, scale: 130, posX: 77 }, 'contain', 810, 1080],
])('%s is fitted as it is seen: %j, %s', (_, props, fit, width, height) => {
  const there = { ...props, ...seenPlace(clipOf(props), scan, frame, fit) }
  const { part } = seen({ ...props, fitMode: 'contain' })
  const [x, y] = [width / 2, height / 2].map((half) => [-half, half])
  expect(seen(there)).toEqual({ part, across: x, down: y })
  expect(seenFit(clipOf(there), scan, frame)).toBe(fit)
})

test('a page that was straightened a little fills the frame up to its corners', () => {
  const props = { rotation: 3 }
  const { matrix } = savedPictureAt(
    clipOf({ ...props, ...seenPlace(clipOf(props), scan, frame, 'cover') }),
    scan,
    frame,
  )!
  const [corner, next] = [0, 1].map((x) => throughMatrix(matrix, { x, y: 0 }))
  // The frame's upper right corner lies below the page's upper edge.
  const edge = corner!.y + ((960 - corner!.x) * (next!.y - corner!.y)) / (next!.x - corner!.x)
  expect(edge).toBeLessThanOrEqual(-540)
})

test('what was cropped while it filled the frame is the same picture cropped by its own sides', () => {
  const props = { fitMode: 'cover', fitY: 20, cropLeft: 30, cropTop: 10, scale: 120, posX: 40, flipH: true }
  const there = { ...props, ...croppedByItself(clipOf(props), scan, frame) }
  expect(there.fitMode).toBe('contain')
  expect(seen(there)).toEqual(seen(props))
})
