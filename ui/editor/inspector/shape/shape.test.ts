/*
 * Checks the pure helpers that turn an inspector's edit of a shape into new props, keyframes or an
 * action, mostly without rendering any controls. Some tests compare the returned change itself;
 * others send it on through `editorReducer`, the SVG builder or the path parser, because only
 * there does it show whether the shape is still seen and keeps its form.
 */
import { renderToStaticMarkup } from 'react-dom/server'
import { expect, test } from 'vitest'
import { editorReducer } from '@/common/editing'
import { clip, clipOf, project, track } from '@/common/editing/testing'
import { graphicDocumentFromTracks, parseSvgPathData, pointInPaths } from '@/common/graphics'
import { propsWith, valueAtPath } from '@/common/project'
import { buildShapeSvg, gradientOf } from '@/ui/render/shapes'
import {
  fillAs,
  kindAction,
  movedTo,
  operatorOrderOf,
  outlined,
  renamedKeyframes,
  sizeFrom,
  withoutEffect,
} from './shapeEdits'

test('a value deep inside of a shape is set without touching its neighbours', () => {
  // The same width is stored twice, nested and under a flat key. `numberAt` reads the flat key
  // first, so a write must clear it or the old 9 would hide the new 5.
  const props = { stroke: { color: '#fff', width: 2 }, 'stroke.width': 9 }
  const change = propsWith(props, 'stroke.width', 5)
  expect(change).toEqual({ stroke: { color: '#fff', width: 5 }, 'stroke.width': undefined })
  expect(propsWith({}, 'repeater.copies', 3)).toEqual({ repeater: { copies: 3 } })
  expect(propsWith(props, 'stroke', null)).toEqual({ stroke: null })
  // A null on the way, as a switched-off outline leaves it, reads as undefined and does not throw.
  expect(valueAtPath({ a: null }, 'a.b')).toBeUndefined()
})

// `outlined` has to clear `strokes` as well as `stroke`, as a list left behind would go on being
// drawn. Switched on without a remembered outline, the shape gets the default one of width 3; with
// one, the drawing equals the untouched shape's, both outlines included.
test('an outline that is switched off and on is drawn, also where a shape had several', () => {
  const moment = { time: 0, frame: { width: 1920, height: 1080 }, at: (_: string, value: number) => value }
  const drawn = (change: object) => {
    const props = { fills: [{ type: 'solid' }], strokes: [{ width: 9 }, { width: 3 }], ...change }
    return renderToStaticMarkup(buildShapeSvg('s', props, moment).content)
  }
  expect(drawn(outlined(false))).not.toContain('stroke-width')
  expect(drawn({ ...outlined(false), ...outlined(true) })).toContain('stroke-width="3"')
  const both = outlined(true, { strokes: [{ width: 9 }, { width: 3 }] })
  expect(drawn({ ...outlined(false), ...both })).toBe(drawn({}))
})

// Switching off leaves `stroke: null` rather than no key, and the conversion must accept that as
// well as the default stroke.
test.each([true, false])('a shape whose outline was switched to %s can become a graphic', (isOn) => {
  const props = { shape: { width: 80, height: 40 }, fill: { type: 'solid' }, ...outlined(isOn) }
  const { tracks } = project([track('v', [clip('s', 0, 4, { type: 'shape', props })])])
  expect(graphicDocumentFromTracks(tracks, { width: 1920, height: 1080 }, 30).skipped).toEqual([])
})

// Unknown names are dropped and absent operators follow in their default order, so a short stored
// list still yields all three. The target's place is taken from the full list: `repeater` is at 0,
// so `mergePaths` lands there.
test('operators take the place of the one they are dropped on', () => {
  const order = operatorOrderOf(['repeater', 'unknown'])
  expect(order).toEqual(['repeater', 'trimPaths', 'mergePaths'])
  expect(movedTo(order, 'mergePaths', 'repeater')).toEqual(['mergePaths', 'repeater', 'trimPaths'])
})

// With effect 1 gone, its radius is dropped, effect 2's width moves to place 1, and names outside
// of `effects.` pass unchanged.
test('keyframes stay with their effect when one before it is removed', () => {
  const keyframes = { 'effects.0.blur': [], 'effects.1.radius': [], 'effects.2.width': [], rotation: [] }
  expect(Object.keys(renamedKeyframes(keyframes, withoutEffect(1)))).toEqual([
    'effects.0.blur',
    'effects.1.width',
    'rotation',
  ])
})

test.each(['linear-gradient', 'radial-gradient'])(
  'a shape that is filled with a %s is still seen',
  (type) => {
    // The fill has no gradient yet, so its own red becomes the first stop.
    const fill = fillAs({ type: 'solid', color: '#ff0000', opacity: 100 }, type)
    expect([fill.type, gradientOf(fill)?.stops?.[0]?.color]).toEqual([type, '#ff0000'])
  },
)

// Half sizes are compared: 400 by 200 gives 200 and 100, the smaller is the outer radius, and the
// inner one is 0.4 of it, 40. An empty result means the new kind has its size already, or nothing
// was there to measure. A rectangle's radii are passed over, as they may be left from when it was
// a circle; an ellipse may mix a width with a radius.
test.each([
  [{ width: 400, height: 200 }, 'star', { 'shape.outerRadius': 100, 'shape.innerRadius': 40 }],
  [{ radiusX: 80, radiusY: 120 }, 'polygon', { 'shape.outerRadius': 80, 'shape.innerRadius': 32 }],
  [{ width: 400, height: 200, outerRadius: 30 }, 'star', {}],
  [{ radiusX: 80, radiusY: 120 }, 'rectangle', { 'shape.width': 160, 'shape.height': 240 }],
  [
    { shapeType: 'rectangle', radiusX: 100, radiusY: 100, width: 800, height: 400 },
    'star',
    { 'shape.outerRadius': 200, 'shape.innerRadius': 80 },
  ],
  [
    { shapeType: 'ellipse', width: 300, radiusY: 80 },
    'rectangle',
    { 'shape.width': 300, 'shape.height': 160 },
  ],
  [{ outerRadius: 80 }, 'ellipse', { 'shape.width': 160, 'shape.height': 160 }],
  [{ width: 400, height: 200 }, 'ellipse', {}],
  [{}, 'star', {}],
])('a shape of %j that becomes a %s keeps its size', (shape, kind, size) => {
  expect(sizeFrom(shape, kind)).toEqual(size)
})

test('a rectangle whose corners are round keeps them as a free outline', () => {
  const bar = clip('s', 0, 4, { type: 'shape', props: { shape: { width: 400, height: 80, roundness: 40 } } })
  const after = editorReducer(project([track('t', [bar])]), kindAction(bar, 'path'))
  const { pathData } = clipOf(after, 's').props!.shape as { pathData: string }
  // Two units in from the corner of a 400 by 80 box around the origin: a sharp corner would
  // contain this point, a round one leaves it out.
  expect(pointInPaths(parseSvgPathData(pathData)!, [-198, -38], 'nonzero')).toBe(false)
})

// Becoming a line adds a stroke of width 3 where there is none. On the way back it goes only if it
// is unchanged and the fill has a colour; otherwise the shape would lose its own outline or
// vanish.
test.each([
  ['is no longer outlined', { fill: { color: '#cc2244' } }, null],
  ['keeps its own outline', { fill: { color: '#cc2244' }, stroke: { color: '#00ff00', width: 8 } }, 8],
  ['stays seen without a filling', { fill: { type: 'none' } }, 3],
])('a bar that was tried as a line %s', (_, paint, width) => {
  const bar = clip('s', 0, 4, { type: 'shape', props: { shape: { width: 400, height: 80 }, ...paint } })
  const film = project([track('t', [bar])])
  // Each step reads the clip anew from the state, because `kindAction` must see that it is a line
  // by then to take the stroke back.
  const tried = ['line', 'rectangle'].reduce(
    (state, kind) => editorReducer(state, kindAction(clipOf(state, 's'), kind)),
    film,
  )
  const stroke = clipOf(tried, 's').props!.stroke as { width: number } | null
  expect(stroke?.width ?? null).toBe(width)
})

test('shapes that become one kind together keep their own sizes', () => {
  const shapes = [
    { shapeType: 'ellipse', radiusX: 80, radiusY: 80 },
    { shapeType: 'rectangle', width: 400, height: 200 },
  ].map((shape, i) => clip(`${i}`, 4 * i, 4, { type: 'shape', props: { shape } }))
  // Each action is worked out from its own clip before any is applied, so the circle's 160 by 160
  // can't spread to the rectangle.
  const after = shapes
    .map((one) => kindAction(one, 'rectangle'))
    .reduce(editorReducer, project([track('t', shapes)]))
  // Compared loosely, since the change sets width and height but doesn't remove the circle's
  // radii.
  expect(shapes.map(({ id }) => clipOf(after, id).props?.shape)).toMatchObject([
    { shapeType: 'rectangle', width: 160, height: 160 },
    { shapeType: 'rectangle', width: 400, height: 200 },
  ])
})
