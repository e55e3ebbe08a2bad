/*
 * Checks crop rectangles, the placing of texts against a cropped main clip, and the limits of the
 * preview's zoom and pan. Fixtures carry just a few fields and are cast to the project's types.
 */
import { describe, expect, it } from 'vitest'
import type { EditorState, TimelineTrack } from '@/common/project'
import { setPreviewPan, setPreviewZoom } from '@/common/view'
import { clipRectToCssInset, normalizeClipRect, responsiveAnchorPoint, responsiveFrameRect } from './index'

it('reads a crop rectangle from a saved clip, also from texts', () => {
  expect(normalizeClipRect({ x: '10', y: 0, w: 50, h: 50, r: 0 })).toEqual({ x: 10, y: 0, w: 50, h: 50 })
  expect(normalizeClipRect({ x: '', y: 0, w: 50, h: 50 })).toBeNull()
})

it('cuts round corners that are circles on the canvas', () => {
  const props = { clipRect: { x: 10, y: 20, w: 50, h: 60, r: 2 } }
  // CSS counts right and bottom from the far edges: 100 - 10 - 50 = 40 and 100 - 20 - 60 = 20. The
  // vertical radius is 2 * 16 / 9 = 3.5556, a circle on a 16:9 canvas.
  expect(clipRectToCssInset(props)).toBe('inset(20% 40% 20% 10% round 2% / 3.5556%)')
  expect(clipRectToCssInset({})).toBeNull()
})

it('places texts in what the crop of the main clip leaves', () => {
  const track = (props: object) =>
    [
      { id: 't1', name: 'Main Track', type: 'video', clips: [{ start: 0, duration: 5, props }] },
    ] as unknown as TimelineTrack[]
  const frame = responsiveFrameRect(track({ cropLeft: 10, cropRight: 10 }), 1, 'clip')
  // The crop leaves 10 to 90 across, so 5 percent of those 80 is 4 and the text stands at 14.
  expect(
    responsiveAnchorPoint({ anchorX: 'left', marginX: 5, anchorY: 'bottom', marginY: 14 }, frame),
  ).toEqual({
    x: 14,
    y: 86,
  })
  // A crop of 10 + 95 leaves less than nothing, so the full frame counts.
  expect(responsiveFrameRect(track({ cropLeft: 10, cropRight: 95 }), 1, 'clip').w).toBe(100)
  // The end of a clip is exclusive: at 5 s the clip from 0 to 5 is over.
  expect(responsiveFrameRect(track({ cropLeft: 10 }), 5, 'clip').w).toBe(100)
})

describe('the preview zoom', () => {
  const state = {} as EditorState
  it.each([
    [1000, 400],
    [-5, 'fit'],
    [66.66, 66.7],
  ])('%s becomes %s', (zoom, kept) =>
    expect(setPreviewZoom({ ...state, previewZoom: 50 }, zoom).previewZoom).toBe(kept),
  )

  it('changes nothing where there is nothing to change', () => {
    expect(setPreviewZoom(state, 'fit')).toBe(state)
    expect(setPreviewPan(state, { x: 5, y: 5 })).toBe(state)
  })
})
