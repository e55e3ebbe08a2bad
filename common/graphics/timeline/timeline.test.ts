/*
 * Checks what becomes of timeline clips when they are converted into a graphic document: timing,
 * easing, stacking order, opacity, scale, shape items, and the warnings for what gets lost. Small
 * builders make clips of 4 seconds with few props, convert puts them on one track of a 1920 by
 * 1080 canvas at 30 frames a second, and sample reads a property of a layer at a given second.
 * Most expectations are therefore plain numbers that can be worked out by hand.
 */
import { describe, expect, test } from 'vitest'
import type { Keyframe, TimelineClip, TimelineTrack } from '@/common/project'
import { TICKS_PER_SECOND } from '@/common/time'
import { graphicAsClips } from '../clips'
import { evaluateShapeContents } from '../evaluate'
import { propertyValueAt } from '../keys/value'
import { findComp, findProperty, type GraphicLayer } from '../model'
import { contentsOf, shapeContentsOutline } from '../shapes'
import { channelOf, channelsToGraphicKeys } from './channels'
import { fpsToRational, graphicDocumentFromTracks, hasGraphicConvertibleClips } from './document'

const CANVAS = { width: 1920, height: 1080 }
const FPS = { num: 30, den: 1 }

const clip = (type: TimelineClip['type'], extra: Partial<TimelineClip> = {}): TimelineClip => ({
  id: 'c',
  type,
  start: 0,
  duration: 4,
  keyframes: {},
  ...extra,
})
/**
 * A shape among the props replaces the default one whole, shapeType included, since the spread
 * doesn't merge nested objects.
 */
const shape = (shapeType: string, props: object = {}, extra: Partial<TimelineClip> = {}) =>
  clip('shape', { props: { shape: { shapeType, width: 100, height: 100 }, ...props }, ...extra })

/**
 * The track's fields can be overridden, gauge for instance. layer is undefined when nothing could
 * be converted, so tests of that case look at layers.
 */
function convert(clips: TimelineClip[], track: Partial<TimelineTrack> = {}) {
  const tracks: TimelineTrack[] = [{ id: 't', name: 'V1', type: 'video', clips, ...track }]
  const { doc, skipped, warnings } = graphicDocumentFromTracks(tracks, CANVAS, 30)
  const comp = findComp(doc, doc.settings.activeCompId)!
  return { comp, layers: comp.layers, layer: comp.layers[0]!, skipped, warnings }
}
/**
 * Seconds count on the composition's timeline, not from the start of the layer's clip.
 */
const sample = (layer: GraphicLayer, path: string, seconds = 0) =>
  propertyValueAt(findProperty(layer, path)!, seconds * TICKS_PER_SECOND)

/**
 * One second from one value to another; the easing sits on the key that the stretch starts from.
 */
const line = (easing: Keyframe['easing'], from = 0, to = 100): Keyframe[] => [
  { time: 0, value: from, easing },
  { time: 1, value: to },
]

// 29.97 and 23.976 become exact fractions over 1001, 12.5 is kept in thousandths without being
// reduced, and 0 falls back on 30.
test.each([
  [29.97, 30000, 1001],
  [23.976, 24000, 1001],
  [25, 25, 1],
  [12.5, 12500, 1000],
  [0, 30, 1],
])('%s frames a second', (fps, num, den) => expect(fpsToRational(fps)).toEqual({ num, den }))

test('a title that counts goes on counting, also back as a clip', () => {
  // The index serves as the time, so the words change at 0, 1 and 2 s of the clip. It starts at 1
  // s, which puts each sample half a second after a change.
  const words = ['0', '50', '100'].map((value, time) => ({ time, value }))
  const title = clip('text', { start: 1, props: { text: '0' }, sourceTextKeyframes: words })
  const { layer, warnings } = convert([title])
  expect([1.5, 2.5, 3.5].map((seconds) => sample(layer, 'text/content', seconds))).toEqual(['0', '50', '100'])
  expect(warnings).toEqual([])
  const tracks = [{ id: 't', name: 'V1', type: 'video', clips: [title] } as TimelineTrack]
  const { clips, lostFeatures } = graphicAsClips(graphicDocumentFromTracks(tracks, CANVAS, 30).doc)!
  // The way back has to give the times relative to the clip again, equal to those that went in.
  expect([clips[0]!.sourceTextKeyframes, lostFeatures]).toEqual([words, []])
})

test.each([
  ['center', 'center'],
  ['justify', 'justifyLeft'],
])(
  'a paragraph with textAlign %s stands so in its graphic, also when it once ran along a line',
  (textAlign, align) => {
    // The pathData of null must not count as a path, or the frame would be lost.
    // paragraphJustification disagrees with textAlign on purpose of the check: the expected align
    // follows textAlign.
    const box = { paragraphMode: true, textBox: { width: 900, height: 300 }, paragraphJustification: 'left' }
    const props = { text: 'Eins\nzwei', textAlign, textPath: { pathData: null }, ...box }
    const { layer, warnings } = convert([clip('text', { props })])
    expect(layer.source).toMatchObject({ text: { align, box: { w: 900, h: 300 } } })
    expect(warnings).toEqual([])
  },
)

describe('keyframes of a clip in a graphic', () => {
  const clipWith = (keyframes: TimelineClip['keyframes']) => ({ keyframes })

  test.each(['linear', 'ease-in', 'ease-out', 'ease-in-out', 'bezier', 'hold'] as const)(
    'move %s as they did',
    (easing) => {
      // The second argument puts the clip's start at one second, which is why at() adds 1 before
      // it samples.
      const { keys, value } = channelsToGraphicKeys(
        [channelOf(clipWith({ posX: line(easing) }), 'posX', 0)],
        TICKS_PER_SECOND,
        FPS,
      )
      const leaf = { uid: 'u', matchName: 'x', name: 'x', dims: 1, value, keys }
      const at = (seconds: number) => propertyValueAt(leaf, (1 + seconds) * TICKS_PER_SECOND)
      // The easings are quadratic: a quarter of the way in, ease-in gives 0.25² = 6.25 %, ease-out
      // 1 - 0.75² = 43.75 % and ease-in-out 2 * 0.25² = 12.5 %. Hold stays at 0 until the next
      // key.
      const quarter = { linear: 25, 'ease-in': 6.25, 'ease-out': 43.75, 'ease-in-out': 12.5, hold: 0 }
      // A bezier is checked at the middle and the end alone, so the table has no quarter value for
      // it.
      if (easing !== 'bezier') expect(at(0.25)).toBeCloseTo(quarter[easing], 3)
      // Easings missing from this table are halfway at 50. The ?? matters, since hold's 0 is a
      // real expectation that || would replace.
      expect(at(0.5)).toBeCloseTo({ 'ease-in': 25, 'ease-out': 75, hold: 0 }[easing as string] ?? 50, 3)
      expect(at(1)).toBe(100)
    },
  )

  test('become one list where two values move at different times', () => {
    // posX eases in over one second while posY runs evenly over two, so their keys coincide at the
    // start alone.
    const both = clipWith({
      posX: line('ease-in'),
      posY: line('linear').map((k) => ({ ...k, time: k.time * 2 })),
    })
    const channels = [channelOf(both, 'posX', 0), channelOf(both, 'posY', 0)]
    // Frames 0 to 30 of the first second make 31 keys, and the end of the second one makes 32.
    const { keys } = channelsToGraphicKeys(channels, 0, FPS)
    // The first second has two easings and is sampled, the second one only one.
    expect(keys).toHaveLength(32)
    // Frame 15 is at 0.5 s: posX has 0.5² = 25 % of its way behind it and posY a quarter of its
    // two seconds.
    expect(keys[15]!.v).toEqual([25, 25])
    expect(keys.at(-1)!.v).toEqual([100, 100])
  })
})

describe('a timeline as a graphic', () => {
  test('holds what is drawn, later clips in front', () => {
    const { layers, comp } = convert([
      clip('solid', { id: 'a', title: 'Erst' }),
      clip('text', { id: 'b', title: 'Dann', start: 4 }),
      clip('video', { id: 'v', start: 9 }),
    ])
    // The video clip gets no layer, yet it still counts for the duration below: it starts at 9 s
    // and lasts 4, which makes 13.
    expect(layers.map(({ name }) => name)).toEqual(['Dann', 'Erst'])
    expect(layers[0]).toMatchObject({ inPoint: 4 * TICKS_PER_SECOND, startTime: 4 * TICKS_PER_SECOND })
    expect(comp.duration).toBe(13 * TICKS_PER_SECOND)
    // A track with nothing but sound offers nothing to convert.
    const sound: TimelineTrack[] = [{ id: 'a', name: 'A1', type: 'audio', clips: [clip('audio')] }]
    expect(hasGraphicConvertibleClips(sound)).toBe(false)
  })

  test('keeps places, sizes and how much a track lets through', () => {
    const props = { opacity: 80, colorOpacity: 50, posX: 10 }
    const text = clip('text', { props, blendMode: 'color-dodge' })
    const { layers } = convert([text, clip('solid', { id: 'd', start: 1, props })], { gauge: 50 })
    // The text multiplies all three: 80 * 0.5 * 0.5 = 20. The solid, in front because it comes
    // later, uses neither colorOpacity nor gauge and stays at 80.
    expect(sample(layers[1]!, 'transform/opacity')).toBe(20)
    expect(sample(layers[0]!, 'transform/opacity')).toBe(80)
    // Positions count from the canvas corner, so a clip's posX of 10 lands at 960 + 10, and its
    // posY of 0 at 540.
    expect(sample(layers[1]!, 'transform/position')).toEqual([970, 540])
    expect(layers[1]!.blendMode).toBe('colorDodge')
  })

  // Each row gives the clip's props, the keys that run from 0 to 100 within a second, and the
  // expected scale at 0.5 s and at 1 s.
  test.each<[string, TimelineClip['props'], string[], number[][]]>([
    [
      'as set',
      { scale: 150 },
      [],
      [
        [150, 150],
        [150, 150],
      ],
    ],
    [
      'mirrored and stretched',
      { scale: 50, scaleX: 200, flipH: true, flipV: true },
      [],
      [
        [-100, -50],
        [-100, -50],
      ],
    ],
    [
      'that grows',
      { scaleY: 50 },
      ['scale'],
      [
        [50, 25],
        [100, 50],
      ],
    ],
    [
      'that grows and widens',
      {},
      ['scale', 'scaleX'],
      [
        [25, 50],
        [100, 100],
      ],
    ],
  ])('keeps the size of a shape %s', (_, props, keyed, sizes) => {
    // When scale and scaleX both run, the width is their product: halfway 50 % of 50 is 25, while
    // the height is at 50. Keys at the two ends alone would give 50 for the width as well.
    const keyframes = Object.fromEntries(keyed.map((key) => [key, line('linear')]))
    const { layer, warnings } = convert([shape('star', props, { keyframes })])
    for (const [at, size] of sizes.entries())
      for (const [axis, value] of (sample(layer, 'transform/scale', (at + 1) / 2) as number[]).entries())
        expect(value).toBeCloseTo(size[axis]!, 6)
    expect(warnings).toEqual([])
  })

  // Stretch is a percentage of the duration, so double speed gives 50; normal speed leaves it
  // unset.
  test('plays fast clips fast', () => {
    const speeds = [2, 1].map((rate) => convert([shape('rectangle', {}, { speed: { rate } })]).layer.stretch)
    expect(speeds).toEqual([50, undefined])
  })

  // Each row names an item kind that must turn up in the layer and the number of warnings, 0
  // throughout: these features are taken over in full.
  test.each([
    ['a gradient on a square', shape('rectangle', { fill: gradientFill() }), 'gfill', 0],
    ['a dashed line', shape('star', { stroke: { width: 4, dashArray: [8, 4] } }), 'stroke', 0],
    ['copies', shape('ellipse', { repeater: { copies: 3, transform: { posX: 50 } } }), 'repeater', 0],
    [
      'corners that move',
      shape('rectangle', {}, { keyframes: { 'shape.roundness': line('linear', 0, 50) } }),
      'rect',
      0,
    ],
    [
      'several trims',
      shape('line', { stroke: {}, trimPathsArray: [{ end: 80 }, { start: 10 }], trimPaths: { end: 80 } }),
      'trim',
      0,
    ],
    ['several fills', shape('ellipse', { fills: [{ type: 'solid' }, { type: 'solid' }] }), 'fill', 0],
  ])('takes over %s', (_, subject, kind, warnings) => {
    const result = convert([subject])
    // Looks one level into groups as well, since fills and strokes sit inside them.
    const kinds = shapeContentsOutline(result.layer).items.flatMap((item) => [
      item.kind,
      ...(item.items ?? []).map((inner) => inner.kind),
    ])
    expect(kinds).toContain(kind)
    expect(result.warnings).toHaveLength(warnings)
    // Having the right items isn't enough; at tick 0 they must also yield something to draw.
    expect(evaluateShapeContents(contentsOf(result.layer)!, 0).length).toBeGreaterThan(0)
  })

  test('keeps where a round gradient lies', () => {
    const fill = gradientFill()
    const gradient = { ...fill.gradient, cx: 25, r: 100 }
    const { layer } = convert([shape('rectangle', { fill: { type: 'radial-gradient', gradient } })])
    const [draw] = evaluateShapeContents(contentsOf(layer)!, 0)
    // The box is 100 wide around 0, so cx 25 lies at -50 + 25 = -25, and an r of 100 % reaches 100
    // further, to 75. The missing cy leaves the centre at height 0.
    expect(draw!.paint).toMatchObject({ gradient: { type: 'radial', start: [-25, 0], end: [75, 0] } })
  })

  // Each row pairs the German words of a warning with a clip that triggers it. The gradient here
  // lies on a shape of 100 by 50; the one on a square above passes without a warning.
  test.each([
    ['Verläufe', shape('rectangle', { shape: { width: 100, height: 50 }, fill: gradientFill() })],
    [
      'Eckenrundungen bei animierter Größe',
      shape(
        'rectangle',
        { shape: { width: 100, height: 100, roundness: 20 } },
        { keyframes: { 'shape.width': line('linear') } },
      ),
    ],
    ['Effekte', shape('star', {}, { effects: [{ id: 'e', type: 'blur' }] as never })],
    ['3D-Eigenschaften', shape('star', { enable3D: true, rotationX: 40 })],
    ['Responsive Anker', shape('star', { responsive: { anchorX: 'left' } })],
    [
      'Drehungen entlang des Wegs',
      shape('star', { autoOrient: true }, { keyframes: { posX: line('linear') } }),
    ],
    ['Beschnitte', shape('star', { cropLeft: 20 })],
    ['Farbkorrekturen und Filter', shape('star', { simpleColor: { adjust: { light: { exposure: 40 } } } })],
    ['Pfad-Modifikatoren', shape('star', { modifiers: [{ type: 'zigZag' }] })],
    ['Textformatierungen (Texteffekte)', clip('text', { title: 'Neon', props: { textEffect: 'neon' } })],
    [
      'Textformatierungen (Hintergrundformen, Schatten und Leuchten, Tiefe)',
      clip('text', {
        title: 'K',
        props: { backgroundColor: '#f00', shadowEnabled: true, extrusionDepth: 9 },
      }),
    ],
    [
      'Textformatierungen (Aussehen einzelner Wörter, Wörter nacheinander, Abspann-Bewegungen, Pfade)',
      clip('text', {
        title: 'P',
        props: {
          wordStyles: [{ from: 0, color: '#f00' }],
          wordTimes: [0, 1],
          rollCrawl: { type: 'roll' },
          textPath: { pathData: 'M0 0L9 9' },
        },
      }),
    ],
    ['Effekte', shape('star', { effects: [{ type: 'dropShadow', params: {} }] })],
    ['Partikel', shape('star', { particleEmitter: { emitterType: 'point' } })],
    ['Weitere Animationen (fontSize)', clip('text', { title: 'W', keyframes: { fontSize: line('linear') } })],
  ])('says when it loses: %s', (what, subject) => {
    // Comparing the whole list also rules out a second warning, so a row must lose one kind of
    // thing, or several that share one message. Shapes without a title are called 'Form'.
    expect(convert([subject]).warnings).toEqual([
      `Ebene „${subject.title ?? 'Form'}“: ${what} werden noch nicht übernommen`,
    ])
  })

  // An unknown shapeType and a path without pathData both have no outline to draw, so their ids
  // are reported instead of layers; 'c' is the builder's default id.
  test('names clips that no layer can show', () => {
    const { layers, skipped } = convert([
      shape('blob'),
      shape('path', { shape: { shapeType: 'path' } }, { id: 'p' }),
    ])
    expect([layers.length, skipped]).toEqual([0, ['c', 'p']])
  })
})

/**
 * Has to stay a function declaration: the tables above call it while the tests are being
 * collected, before this place is reached, and hoisting makes that possible. The index doubles as
 * the offset, so red is at 0 and blue at 1.
 */
function gradientFill() {
  const stops = ['#ff0000', '#0000ff'].map((color, offset) => ({ offset, color }))
  return { type: 'linear-gradient', gradient: { angle: 0, stops } }
}
