import { describe, expect, test } from 'vitest'
import { clipOf, project, run, track } from '@/common/editing/testing'
import { keyframeValueAt } from '@/common/keyframes'
import type { EditorState } from '@/common/project'
import { buildAddShapeActions } from './build'
import { buildAnimateShapeActions, buildUpdateShapeActions, describeShapeClip } from './change'
import { normalizeShapeColor } from './color'
import { placeOf } from './keyframes'
import { validateShapeSpec } from './spec'

const canvas = { width: 1920, height: 1080 }

test.each([
  ['#ABC', '#aabbcc'],
  ['Light Gray', '#d3d3d3'],
  ['ff8800', '#ff8800'],
  ['rgb(300, 0, 12)', '#ff000c'],
  ['transparent', null],
  [7, null],
])('the colour %j is %j', (given, color) => expect(normalizeShapeColor(given)).toBe(color))

test.each<[object, object | string]>([
  [
    { shapeType: 'circle', w: 100 },
    { shapeType: 'ellipse', x: 910, y: 440, w: 100, h: 200, fill: '#00ffd5' },
  ],
  [{ type: 'triangle' }, { shapeType: 'polygon', points: 3 }],
  [{ kind: 'star' }, { points: 5, innerRatio: 0.45 }],
  [
    { shape: 'line', stroke: { color: 'none' } },
    { fill: 'none', stroke: { color: '#ffffff', width: 4 } },
  ],
  [
    { type: 'rect', stroke: { color: 'red' } },
    { fill: 'none', stroke: { color: '#ff0000', width: 4 } },
  ],
  [
    { type: 'circle', fill: 'none', stroke: { color: 'red' }, strokeWidth: 12 },
    { fill: 'none', stroke: { color: '#ff0000', width: 12 } },
  ],
  [
    { type: 'rect', stroke: { color: 'none' } },
    { fill: '#ffffff', stroke: null },
  ],
  [
    { type: 'rect', fill: { colors: ['red', 'blue'] } },
    { gradient: { type: 'linear', gradient: { angle: 90, stops: [{ offset: 0 }, { offset: 1 }] } } },
  ],
  [
    {
      type: 'rect',
      gradient: { stops: ['transparent', 'rgba(0, 0, 255, 80%)', { color: 'red', opacity: 1 }] },
    },
    {
      gradient: {
        gradient: {
          stops: [
            { color: '#0000ff', opacity: 0 },
            { color: '#0000ff', opacity: 80 },
            { color: '#ff0000', opacity: 100 },
          ],
        },
      },
    },
  ],
  [
    { type: 'rect', blend: 'Color Dodge', corner: 9 },
    { blendMode: 'color-dodge', roundness: 9 },
  ],
  [
    { type: 'rect', start: 3 },
    { start: 3, duration: 2 },
  ],
  [
    { type: 'rect', start: 8 },
    { start: 8, duration: 5 },
  ],
  [{ type: 'rect', fill: 'transparent' }, 'ist keine Hex-Farbe'],
  [{ type: 'rect', gradient: { from: '#ff0000', to: '#0000ff' } }, 'gradient braucht "stops"'],
  [{ type: 'heart' }, 'shapeType "heart" is not a shape kind'],
  [{ w: 5 }, 'the field "shapeType" is missing'],
  [{ type: 'path' }, 'braucht "pathData"'],
])('%j is read as %j', (input, expected) => {
  const messages: string[] = []
  const spec = validateShapeSpec(input, { canvas }, 'shape', messages)
  if (typeof expected === 'string')
    expect([spec, messages]).toEqual([null, [expect.stringContaining(expected)]])
  else expect(spec).toMatchObject(expected)
})

const base = project([
  { ...track('t', []), type: 'text' },
  track('v', []),
  { ...track('c', []), type: 'caption' },
])
const add = (shape: object) => {
  const { actions, clipIds, errors } = buildAddShapeActions([shape], { canvas, tracks: base.tracks })
  const state = run(base, ...actions)
  return { state, clip: clipOf(state, clipIds[0]!), errors }
}
const order = (state: EditorState) =>
  state.tracks.map(({ id, name }) => (name.startsWith('Form') ? '*' : id)).join('')

test.each([
  [{ type: 'rect' }, 't*vc'],
  [{ type: 'rect', x: 0, y: 0, w: 1920, h: 1080 }, 'tvc*'],
  [{ type: 'rect', x: 0, y: 0, w: 1920, h: 1080, opacity: 50 }, 't*vc'],
  [{ type: 'rect', x: 0, y: 0, w: 1920, h: 1080, fill: 'none', stroke: '#ffffff' }, 't*vc'],
  [{ type: 'rect', zIndex: 'TOP' }, '*tvc'],
])('%j lies in its place among the tracks', (shape, tracks) => expect(order(add(shape).state)).toBe(tracks))

test.each([
  ['around 0,0', 'M-50 -50L50 -50L50 50Z', 'M-50 -50L50 -50L50 50Z'],
  ['from its corner', 'M0 0L300 0L300 120Z', 'M-150 -60L150 -60L150 60Z'],
  ['as a small icon', 'M2 2L22 2L22 10Z', 'M-150 -60L150 -60L150 60Z'],
])('a path that is written %s stands in its box', (_, pathData, drawn) => {
  const { clip } = add({ type: 'path', w: 300, h: 120, pathData })
  expect(clip.props!.shape).toMatchObject({ pathData: drawn })
})

test('a path grows with its box', () => {
  const { state, clip } = add({ type: 'path', w: 300, h: 300, pathData: 'M0,-150 L150,150 L-150,150 Z' })
  const { actions } = buildUpdateShapeActions(clip, { w: 450, h: 600 }, { canvas })
  const { shape } = clipOf(run(state, ...actions), clip.id).props!
  expect(shape).toMatchObject({ width: 450, height: 600, pathData: 'M0 -300L225 300L-225 300Z' })
})

test('a colour for a line is that of its stroke, which has nothing else to be coloured', () => {
  const { state, clip } = add({ type: 'line', fill: '#ff0000', strokeWidth: 9, w: 400 })
  expect(clip.props).toMatchObject({ fill: { type: 'none' }, stroke: { color: '#ff0000', width: 9 } })
  const { actions } = buildUpdateShapeActions(clip, { fill: 'blue' }, { canvas })
  const { props } = clipOf(run(state, ...actions), clip.id)
  expect(props).toMatchObject({ fill: { type: 'none' }, stroke: { color: '#0000ff', width: 9 } })
})

test('a line has no gradient, and whoever gives it one is told', () => {
  const gradient = { type: 'linear', stops: ['red', 'blue'] }
  const drawn = add({ type: 'line', gradient })
  const changed = buildUpdateShapeActions(drawn.clip, { gradient }, { canvas })
  for (const { errors } of [drawn, changed]) expect(errors).toEqual([expect.stringContaining('has no area')])
  expect(drawn.clip.props!.fill).toMatchObject({ type: 'none' })
})

test('what moves an outline brings one where there is none, and says so', () => {
  const animations = [{ property: 'trimEnd', from: 0, to: 100 }]
  const drawn = add({ type: 'rect', animations })
  const { state, clip } = add({ type: 'rect' })
  const { actions, errors } = buildAnimateShapeActions(clip, animations, { canvas })
  for (const told of [drawn.errors, errors])
    expect(told).toEqual([expect.stringContaining('got a white one')])
  for (const { props } of [drawn.clip, clipOf(run(state, ...actions), clip.id)])
    expect(props!.stroke).toMatchObject({ color: '#ffffff', width: 4 })
})

test('another colour lets through as much as the old one', () => {
  const { state, clip } = add({ type: 'rect', fill: '#ff0000' })
  const fill = { type: 'solid', color: '#ff0000', opacity: 40 }
  const sheer = run(state, { type: 'UPDATE_CLIP_PROPS', payload: { clipId: clip.id, props: { fill } } })
  const { actions } = buildUpdateShapeActions(clipOf(sheer, clip.id), { fill: 'blue' }, { canvas })
  expect(clipOf(run(sheer, ...actions), clip.id).props!.fill).toEqual({ ...fill, color: '#0000ff' })
})

test('a shape with several colours gets the one that is asked for', () => {
  const { state, clip } = add({ type: 'rect' })
  const fills = ['#0000ff', '#00ff00'].map((color) => ({ type: 'solid', color }))
  const striped = run(state, { type: 'UPDATE_CLIP_PROPS', payload: { clipId: clip.id, props: { fills } } })
  expect(describeShapeClip(clipOf(striped, clip.id), canvas).fill).toBe('#00ff00')
  const { actions } = buildUpdateShapeActions(clipOf(striped, clip.id), { fill: 'red' }, { canvas })
  const { props } = clipOf(run(striped, ...actions), clip.id)
  expect(props).toMatchObject({ fill: { color: '#ff0000' } })
  expect(props!.fills).toBeUndefined()
})

test('what moves gets another place or size with its way', () => {
  const moves = [
    { property: 'x', from: -200, to: 300, duration: 1 },
    { property: 'x', from: 300, to: -200, start: 3, duration: 1 },
    { property: 'height', from: 0, to: 100, duration: 1 },
  ]
  const { state, clip } = add({
    type: 'rect',
    y: 0,
    start: 1,
    duration: 4,
    w: 100,
    h: 100,
    animations: moves,
  })
  const { actions } = buildUpdateShapeActions(clip, { x: 400, h: 300 }, { canvas })
  const after = clipOf(run(state, ...actions), clip.id)
  const boxes = [0, 1, 3, 4].map((time) => placeOf(after, canvas, time))
  expect(boxes).toMatchObject([
    { x: -200, y: 0, w: 100, h: 0 },
    { x: 400, y: 0, w: 100, h: 300 },
    { x: 400, y: 0, w: 100, h: 300 },
    { x: -200, y: 0, w: 100, h: 300 },
  ])
})

test.each([-450, 2000])('what comes in late from %d is moved by where it is seen', (from) => {
  const animations = [{ property: 'x', from, to: 200, start: 20, duration: 1 }]
  const { state, clip } = add({ type: 'rect', x: 200, y: 0, duration: 32, w: 400, h: 100, animations })
  expect(describeShapeClip(clip, canvas).x).toBe(200)
  const after = clipOf(run(state, ...buildUpdateShapeActions(clip, { x: 500 }, { canvas }).actions), clip.id)
  expect(placeOf(after, canvas, 30).x).toBe(500)
  expect(Math.abs(placeOf(after, canvas, 10).x - 500)).toBeGreaterThan(900)
})

test('a bar as wide as the picture that trembles does so at its new place', () => {
  const animations = [{ property: 'x', from: 0, to: -20, start: 1, duration: 1 }]
  const { state, clip } = add({ type: 'rect', x: 0, y: 900, duration: 5, w: 1920, h: 100, animations })
  const after = clipOf(run(state, ...buildUpdateShapeActions(clip, { x: 100 }, { canvas }).actions), clip.id)
  expect([0, 4].map((time) => placeOf(after, canvas, time).x).toSorted()).toEqual([100, 120])
})

test('a bar that comes from just below the picture, and leaves there, still does when it lies higher', () => {
  const animations = [
    { property: 'y', from: 1080, to: 900, start: 0, duration: 1 },
    { property: 'y', from: 900, to: 1080, start: 4, duration: 1 },
  ]
  const { state, clip } = add({ type: 'rect', y: 900, duration: 5, w: 400, h: 100, animations })
  const after = clipOf(run(state, ...buildUpdateShapeActions(clip, { y: 700 }, { canvas }).actions), clip.id)
  expect([0, 1, 4, 5].map((time) => placeOf(after, canvas, time).y)).toEqual([1080, 700, 700, 1080])
})

test('dashes keep their gaps in an outline that gets wider', () => {
  const { state, clip } = add({ type: 'star' })
  const props = { ...clip.props, stroke: { color: '#ff0000', width: 3, dashArray: [12, 9] } }
  const { actions } = buildUpdateShapeActions({ ...clip, props }, { stroke: { width: 10 } }, { canvas })
  expect(clipOf(run(state, ...actions), clip.id).props!.stroke).toMatchObject({ dashArray: [40, 30] })
})

test.each([{ width: 0 }, { color: 'none' }, 'none', null])('the outline %j is none', (stroke) => {
  const { state, clip } = add({ type: 'ellipse', stroke: { color: '#ff0000', width: 7 } })
  const { actions } = buildUpdateShapeActions(clip, { stroke }, { canvas })
  expect(clipOf(run(state, ...actions), clip.id).props!.stroke).toBeUndefined()
})

test.each([
  ['rect', { scale: 150 }, { w: 600 }, { x: 660, y: 465, w: 600, h: 150 }],
  ['rect', { scaleX: 50 }, { x: 0 }, { x: 0, y: 490, w: 100, h: 100 }],
  ['star', {}, { w: 400 }, { x: 760, y: 340, w: 400, h: 400 }],
])('a %s with %j that gets %j lies there as it is seen', (type, props, patch, expected) => {
  const { state, clip } = add({ type, w: 200, h: 100 })
  const drawn = run(state, { type: 'UPDATE_CLIP_PROPS', payload: { clipId: clip.id, props } })
  const { actions } = buildUpdateShapeActions(clipOf(drawn, clip.id), patch, { canvas })
  expect(describeShapeClip(clipOf(run(drawn, ...actions), clip.id), canvas)).toMatchObject(expected)
})

test('a circle is as large as its radius says, and a rectangle has no corners to count', () => {
  const { state, clip } = add({ type: 'circle', x: 900, y: 400, radius: 50 })
  expect(describeShapeClip(clip, canvas)).toMatchObject({ x: 900, w: 100, h: 100 })
  const { actions } = buildUpdateShapeActions(clip, { radius: 80 }, { canvas })
  expect(describeShapeClip(clipOf(run(state, ...actions), clip.id), canvas)).toMatchObject({ x: 870, w: 160 })
  const star = add({ type: 'star', w: 300, h: 300 })
  const rounder = buildUpdateShapeActions(star.clip, { cornerRadius: 20 }, { canvas }).actions
  const rounded = clipOf(run(star.state, ...rounder), star.clip.id)
  expect(describeShapeClip(rounded, canvas)).toMatchObject({ w: 300 })
  const square = add({ type: 'rect' }).clip
  expect(buildUpdateShapeActions(square, { points: 6 }, { canvas })).toMatchObject({
    actions: [],
    errors: ['a rectangle has no points of its own', expect.stringContaining('nothing to change')],
  })
})

describe('a drawn rectangle', () => {
  const box = { type: 'rect', x: 860, y: 490, w: 200, h: 100 }

  test('is described as it was drawn, and keeps its centre when it grows', () => {
    const { state, clip } = add(box)
    expect(describeShapeClip(clip, canvas)).toMatchObject({ x: 860, y: 490, w: 200, h: 100, fill: '#ffffff' })
    const { actions } = buildUpdateShapeActions(clip, { w: 400 }, { canvas })
    expect(describeShapeClip(clipOf(run(state, ...actions), clip.id), canvas)).toMatchObject({
      x: 760,
      w: 400,
    })
    expect(buildUpdateShapeActions(clip, {}, { canvas }).errors).toEqual([
      expect.stringContaining('nothing to change'),
    ])
  })

  test('grows from its left edge while only its width moves', () => {
    const { clip } = add({
      ...box,
      animations: [{ property: 'w', from: 0, to: 200, duration: 1, easing: 'linear' }],
    })
    expect(clip.keyframes!.posX!.map(({ time, value }) => [time, value])).toEqual([
      [0, -100],
      [1, 0],
    ])
  })

  test('that was scaled is as wide as it is told, also when that moves', () => {
    const { state, clip } = add(box)
    const scaled = { ...clip, props: { ...clip.props, scale: 200 } }
    const move = { property: 'w', to: 800, duration: 1 }
    const { actions } = buildAnimateShapeActions(scaled, [move], { canvas })
    const moving = { ...clipOf(run(state, ...actions), clip.id), props: scaled.props }
    expect(moving.keyframes!['shape.width']!.map(({ value }) => value)).toEqual([200, 400])
    expect(describeShapeClip(moving, canvas)).toMatchObject({ w: 800, moves: [{ from: 400, to: 800 }] })
    const { actions: wider } = buildUpdateShapeActions(moving, { w: 1000 }, { canvas })
    const wide = { ...clipOf(run(state, ...wider), clip.id), props: scaled.props }
    expect(describeShapeClip(wide, canvas).w).toBe(1000)
  })

  test('turns as often as it is told', () => {
    const turn = { property: 'rotation', from: 0, to: 360, duration: 1, easing: 'linear' }
    const { keyframes } = add({ ...box, animations: [turn, { ...turn, start: 1 }] }).clip
    const at = (seconds: number) => keyframeValueAt(keyframes, 'rotation', seconds, 0)
    expect([0.5, 1, 1.5, 2].map(at)).toEqual([180, 0, 180, 360])
  })

  test.each([
    [[3], [100, 100, 100, 0]],
    [
      [2, 3],
      [100, 0, 0, 0],
    ],
  ])('that fades at 1 s fades anew at %j s, once for each', (starts, seen) => {
    const fade = (start: number) => ({ property: 'opacity', from: 100, to: 0, start, duration: 0.5 })
    const { state, clip } = add({ ...box, duration: 5, animations: [fade(1)] })
    const { actions } = buildAnimateShapeActions(clip, starts.map(fade), { canvas })
    const { keyframes } = clipOf(run(state, ...actions), clip.id)
    expect([1.7, 2.7, 2.9, 4].map((time) => keyframeValueAt(keyframes, 'opacity', time, 0))).toEqual(seen)
  })

  test('moves on from where the last move ended, at least for a frame', () => {
    const shape = add({ ...box, stroke: '#ff0000' })
    // As a trim that was switched off leaves it.
    const props = { trimPaths: null, trimPathsArray: [] }
    const clipId = shape.clip.id
    const state = run(shape.state, { type: 'UPDATE_CLIP_PROPS', payload: { clipId, props } })
    const clip = clipOf(state, clipId)
    const moves = [
      { property: 'x', to: 100, duration: 1 },
      { property: 'x', to: 200, start: 2, duration: 0.001 },
      { property: 'trimEnd', from: 0, to: 100 },
    ]
    const { actions, errors } = buildAnimateShapeActions(clip, moves, { canvas })
    expect(errors).toEqual([])
    const after = clipOf(run(state, ...actions), clip.id)
    expect(after.keyframes!.posX!.map(({ time, value }) => [Math.round(time * 30), value])).toEqual([
      [0, 0],
      [30, -760],
      [60, -760],
      [61, -660],
    ])
    const whole = { start: 0, end: 100, offset: 0 }
    expect(after.props).toMatchObject({ trimPaths: whole, trimPathsArray: [whole] })
  })
})

test('an ellipse has no width to animate, and says what to use', () => {
  const { clip, errors } = add({ type: 'circle', animations: [{ property: 'w', to: 300 }] })
  expect(errors).toEqual([expect.stringContaining('nur bei Rechtecken animieren — nutze "scale"')])
  expect(clip.keyframes).toEqual({})
})
