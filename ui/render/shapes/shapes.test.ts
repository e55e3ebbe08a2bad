/*
 * Checks the way of a shape from its settings to path text, through the modifiers and trims, and
 * on to SVG markup. Outlines come from shapeToPathData or are written out by hand, and
 * applyPathModifiers turns one path text into another. Results are mostly judged by their
 * geometry, such as boxes, lengths, distances and whether a place is filled, so that the exact
 * text of a curve may change. The exact text is compared where the numbers are short enough to
 * follow by hand.
 */
import { createElement } from 'react'
import { renderToStaticMarkup } from 'react-dom/server'
import { expect, test } from 'vitest'
import { parseSvgPathData, pathSampler, pointInPaths, type Vec2 } from '@/common/graphics'
import { arcPathData, circlePathData } from '../geometry'
import {
  applyPathModifiers,
  measurePathLength,
  parsePathSegments,
  SHAPE_PRESETS,
  searchShapePresets,
  shapeToPathData,
  splitSubpaths,
  trimPathDashes,
} from '.'
import { withoutFillRule } from './pathText'
import { buildShapeSvg } from './picture/buildShapeSvg'
import { partOfLine } from './picture/dashes'
import { outlineAt } from './picture/outline'
import { variableWidthStrokeOutline } from './picture/taper'
import { piecesOf, trimAt } from './picture/trims'

/** Points at even distances along a path, its ends included. */
function pointsAlong(path: string, count: number) {
  // The sampler takes a share of the whole length from 0 to 1. Dividing by count - 1 makes the
  // last point land on 1, so count has to be at least 2: a single point would ask for 0 / 0.
  const { at } = pathSampler(path)
  return Array.from({ length: count }, (_, place) => at(place / (count - 1)))
}

const SQUARE = 'M0,0 L100,0 L100,100 L0,100 Z'
/**
 * Handles of curves count as points here, so the box of a curved path can be larger than what is
 * drawn. The order is left, top, right, bottom, rounded to whole units.
 */
const boxOf = (path: string) => {
  const points = parsePathSegments(path).flatMap(({ points }) => points)
  const [xs, ys] = [points.map(({ x }) => x), points.map(({ y }) => y)]
  return [Math.min(...xs), Math.min(...ys), Math.max(...xs), Math.max(...ys)].map(Math.round)
}

test.each([
  [{ width: 200, height: 100 }, 'M-100,-50 L100,-50 L100,50 L-100,50 Z'],
  [{ shapeType: 'line' }, 'M-200,0 L200,0'],
  [{ shapeType: 'polygon', points: 3 }, 'M0.00,-60.00 L51.96,30.00 L-51.96,30.00 Z'],
  [{ shapeType: 'path', pathData: 'M1,2 L3,4' }, 'M1,2 L3,4'],
  [{ shapeType: 'blob' }, 'M0,0'],
])('the outline of %j', (shape, path) => {
  // Settings left out get defaults: a missing shapeType draws a rectangle around the origin, a
  // line is 400 long, and a polygon has the radius 60 with its first corner at the top. For three
  // corners the second lies at 60 · cos 30° = 51.96 and 60 · sin 30° = 30. An unknown type yields
  // a lone move instead of an empty text.
  expect(shapeToPathData(shape)).toBe(path)
})

test('arcs and smooth curves of a drawn path count for what trims and bends it', () => {
  // Half a circle of radius 50, about 157 long; the straight way between its ends would be 100.
  const half = shapeToPathData({ shapeType: 'path', pathData: 'M0,0 A50,50 0 0 1 100,0' })
  expect(measurePathLength(half)).toBeCloseTo(50 * Math.PI, 0)
  const wave = shapeToPathData({ shapeType: 'path', pathData: 'M0,0 C0,-50 50,-50 50,0 S100,50 100,0' })
  // Index 2 is the right edge. The last handle, at 100,50, makes the wave reach 100,0 vertically,
  // so an offset of 1 pushes that end sideways from 100 to 101.
  expect(boxOf(applyPathModifiers(wave, [{ type: 'offsetPath', params: { amount: 1 } }]))[2]).toBe(101)
})

test('rounded corners are cut half way between them at most', () => {
  const path = shapeToPathData({ shapeType: 'polygon', points: 4, outerRadius: 100, outerRoundness: 100 })
  // The corners lie at 100 from the centre, such as -100,0 and 0,-100. Half way between these two
  // is -50,-50, where the first curve starts; both its handles sit on the corner itself.
  expect(path.startsWith('M-50.00,-50.00 C0.00,-100.00 0.00,-100.00 50.00,-50.00 L')).toBe(true)
  expect(path.match(/C/g)).toHaveLength(4)
})

// Further pairs after a move are lines, relative ones after a small m. Numbers before the first
// command or after Z are dropped, and "1.5.5" reads as 1.5 and 0.5. An arc yields no segment here
// and leaves the current point alone, so the line after it runs from 0,0 to 10,0.
test.each([
  ['m10,10 5,0 0,5', 'MLL', [10, 10, 15, 15]],
  ['M0,0 10,0 10,10 Z 7 7', 'MLLZ', [0, 0, 10, 10]],
  ['5 5 M1.5.5H4V6', 'MLL', [2, 1, 4, 6]],
  ['M0,0 A5,5 0 0 1 50,50 l10,0', 'ML', [0, 0, 10, 0]],
])('reads the path %s', (path, types, box) => {
  expect(
    parsePathSegments(path)
      .map(({ type }) => type)
      .join(''),
  ).toBe(types)
  expect(boxOf(path)).toEqual(box)
})

// The first two squares run in opposite directions, and a positive offset must widen both. An
// intersection without common ground shrinks to a point at the origin, so there are still points
// to measure, and an unknown modifier leaves the path as it was.
test.each([
  ['offsetPath', { amount: 10 }, SQUARE, [-10, -10, 110, 110]],
  ['offsetPath', { amount: 10 }, 'M0,0 L0,100 L100,100 L100,0 Z', [-10, -10, 110, 110]],
  // A needle's point moves four times the amount and no farther.
  ['offsetPath', { amount: 10 }, 'M0,0 L-5,500 L5,500 Z', [-15, -40, 15, 510]],
  ['twist', { angle: 90, center: { x: 50, y: 50 } }, SQUARE, [-6, -6, 106, 106]],
  ['zigZag', { ridges: 2, amplitude: 10 }, 'M0,0 L100,0', [0, -10, 100, 10]],
  ['zigZag', { ridges: 2, amplitude: 10 }, SQUARE, [-10, -10, 110, 110]],
  ['mergePaths', { mode: 'intersect' }, `${SQUARE} M50,50 L150,50 L150,150 L50,150 Z`, [50, 50, 100, 100]],
  ['mergePaths', { mode: 'intersect' }, `${SQUARE} M200,0 L300,0 L300,100 Z`, [0, 0, 0, 0]],
  ['unknown', {}, SQUARE, [0, 0, 100, 100]],
])('the modifier %s with %j', (type, params, path, box) => {
  expect(boxOf(applyPathModifiers(path, [{ type, params }]))).toEqual(box)
})

test('a twist bends the sides of a square, whose middles turn less than its corners', () => {
  const path = applyPathModifiers(SQUARE, [
    { type: 'twist', params: { angle: 90, center: { x: 50, y: 50 } } },
  ])
  const ends = parsePathSegments(path).map(({ points }) => points.at(-1)!)
  // Degrees around the centre of the square. The first corner starts at -135° and the middle of
  // the top side at -90°, so adding these back gives the turn alone.
  const turnOf = ({ x, y }: { x: number; y: number }) => (Math.atan2(y - 50, x - 50) * 180) / Math.PI
  // The turn grows with the distance from the centre: a corner is 70.7 away and turns by the full
  // 90°, the middle of a side is 50 away and turns by 90 · 50 / 70.7 = 64°. Point 12 is that
  // middle, because the twist splits a side into short pieces.
  expect([turnOf(ends[0]!) + 135, turnOf(ends[12]!) + 90].map(Math.round)).toEqual([90, 64])
})

test.each(['zigZag', 'puckerBloat', 'roundCorners'])(
  '%s goes by the sides of a twisted shape, too',
  (type) => {
    const next = { type, params: { amount: 30 } }
    // Both lists end with the same modifier, but one runs a twist first. If the short pieces of a
    // twisted side counted as sides of their own, that path would come out with far more segments.
    const [plain, twisted] = [[next], [{ type: 'twist', params: { angle: 45 } }, next]].map(
      (modifiers) => parsePathSegments(applyPathModifiers(SQUARE, modifiers)).length,
    )
    expect(twisted).toBe(plain)
  },
)

test.each(['rectangle', 'ellipse'] as const)('a slider at its end makes a %s no wider again', (shapeType) => {
  // Hands back the stored value whatever its name, so nothing is animated in this moment.
  const moment = { time: 0, frame: { width: 100, height: 100 }, at: (_: string, stored: number) => stored }
  const { path } = outlineAt({ shape: { shapeType, width: 0, height: 50 } }, moment, false)
  // A width of 0 must not be taken for a missing one and replaced by a default. Math.abs also
  // turns -0 into 0, which toEqual tells apart.
  expect(boxOf(path).map(Math.abs)).toEqual([0, 25, 0, 25])
})

test('of a twisted shape that shakes the corners do, and its sides stay smooth', () => {
  const moment = { time: 0.3, frame: { width: 100, height: 100 }, at: (_: string, stored: number) => stored }
  const shape = { shapeType: 'rectangle', width: 100, height: 100 } as const
  const { path } = outlineAt({ shape, twist: { angle: 20 }, wigglePaths: { size: 10 } }, moment, false)
  const ends = parsePathSegments(path).map(({ points }) => points.at(-1)!)
  // Slicing off the first end shifts the index, so ends[i] is the point before the one at hand.
  const lengths = ends.slice(1).map(({ x, y }, i) => Math.hypot(x - ends[i]!.x, y - ends[i]!.y))
  // The square measures 400 around. Short pieces that shook one by one would zigzag and add up to
  // much more, while moved corners change the sum by little.
  expect(lengths.reduce((sum, length) => sum + length, 0)).toBeLessThan(480)
})

test('pucker draws corners out to spikes, bloat swells the sides', () => {
  const cornerAndHandle = (amount: number) => {
    // Takes the x of the first corner and of the second handle of the side after it.
    const [move, side] = parsePathSegments(
      applyPathModifiers(SQUARE, [{ type: 'puckerBloat', params: { amount } }]),
    )
    return [move!.points[0]!.x, side!.points[1]!.x]
  }
  // The corner starts at x 0, 50 from the centre. An amount of -50 moves it out by half of that,
  // to -25, while the handle goes in to 25; an amount of 50 swaps the two.
  expect(cornerAndHandle(-50)).toEqual([-25, 25])
  expect(cornerAndHandle(50)).toEqual([25, -25])
})

test.each([
  ['wigglePaths', { size: 20 }],
  ['wiggleTransform', { positionAmount: 20 }],
])('%s shakes smoothly, however fast the pictures come', (type, params) => {
  const cornerAt = (time: number) => {
    const path = applyPathModifiers(SQUARE, [{ type, params: { ...params, time } }])
    return parsePathSegments(path)[0]!.points[0]!
  }
  // Two seconds at 200 pictures a second, much closer together than a video shows them, so a
  // random jump between neighbours would stand out.
  const places = Array.from({ length: 400 }, (_, i) => cornerAt(i / 200))
  const steps = places.slice(1).map(({ x, y }, i) => Math.hypot(x - places[i]!.x, y - places[i]!.y))
  expect(Math.max(...steps)).toBeLessThan(6)
  // A corner that stood still would pass the check before, so it must also visit at least four
  // different strips of 8 units.
  expect(new Set(places.map(({ x }) => Math.round(x / 8))).size).toBeGreaterThan(3)
})

/**
 * Lies around the origin, which is a corner of SQUARE, so a quarter of the circle overlaps it.
 */
const CIRCLE = shapeToPathData({ shapeType: 'ellipse', radiusX: 50, radiusY: 50 })

/**
 * Both are the same square, the first running in the direction of SQUARE and the second against
 * it. Under the nonzero rule the direction decides whether overlaps add up or cancel out, so the
 * modes have to cope with both.
 */
const BESIDE = 'M50,50 L150,50 L150,150 L50,150 Z'
const TURNED = 'M50,50 L50,150 L150,150 L150,50 Z'

test.each([
  ['subtract', BESIDE, [true, false, false]],
  ['subtract', TURNED, [true, false, false]],
  ['intersect', TURNED, [false, true, false]],
  ['exclude', TURNED, [true, false, true]],
  ['subtract', CIRCLE, [true, false, false]],
  ['exclude', CIRCLE, [true, false, true]],
])('%s of a square and %s', (mode, part, filled) => {
  const merged = applyPathModifiers(`${SQUARE} ${part}`, [{ type: 'mergePaths', params: { mode } }])
  // The merged text can end in a marker for its fill rule, which is no path data. It has to come
  // off before parsing, and then decides the rule for the test of each place.
  const { path, isEvenOdd } = withoutFillRule(merged)
  // In the square alone, in both and in the other part alone.
  const places: Vec2[] =
    part === CIRCLE
      ? [
          [70, 70],
          [33, 33],
          [-20, -20],
        ]
      : [
          [20, 20],
          [70, 70],
          [120, 120],
        ]
  const rule = isEvenOdd ? 'evenodd' : 'nonzero'
  // With the circle, 33,33 is 46.7 from its centre and so just within the radius of 50, in both
  // parts; 70,70 is 99 away and in the square alone.
  expect(places.map((place) => pointInPaths(parseSvgPathData(path)!, place, rule))).toEqual(filled)
})

test.each([
  ['beside it', [BESIDE]],
  ['that overlap each other', [BESIDE, 'M40,60 L40,120 L120,120 L120,60 Z']],
  ['of which one ends at its edge', ['M50,0 L100,0 L100,100 L50,100 Z']],
  [
    'whose edge is a part of its own',
    ['M60,50 L100,50 L100,100 L60,100 Z', 'M50,50 L90,50 L90,100 L50,100 Z'],
  ],
])('parts %s are cut out of a square, and no line is left around them', (_, parts) => {
  const path = applyPathModifiers([SQUARE, ...parts].join(' '), [
    { type: 'mergePaths', params: { mode: 'subtract' } },
  ])
  // Right of the cut, the outline may only run around what is left of the upper half. Starting at
  // 51 leaves out the upright edge at 50, and the part that takes the whole right half leaves no
  // points here at all.
  const right = pointsAlong(path, 400).filter(({ x }) => x > 51)
  const isIn = (x: number, y: number) => pointInPaths(parseSvgPathData(path)!, [x, y], 'nonzero')
  expect([isIn(20, 20), isIn(70, 70), isIn(70, 90)]).toEqual([true, false, false])
  // The edge of the cut itself lies at y 50; the hundredth above it is room for rounding. A
  // leftover line along the lower part of the square would reach 100.
  expect(right.every(({ y }) => y < 50.01)).toBe(true)
})

test('a circle that shakes stays closed', () => {
  const path = applyPathModifiers(CIRCLE, [{ type: 'wigglePaths', params: { size: 20, time: 1 } }])
  const ends = parsePathSegments(path).flatMap(({ type, points }) => (type === 'Z' ? [] : points.at(-1)!))
  // Start and end of the circle are one place written twice. If they shook apart, a gap would open
  // there.
  expect(ends.at(-1)).toEqual(ends[0])
})

// The last two numbers are the nearest and farthest distance from the centre. Ridges go 10 to
// either side of the radius 50, and rounding changes nothing, because the joins of a circle's
// curves are no corners.
test.each([
  ['offsetPath', { amount: 10 }, 60, 60],
  ['zigZag', { ridges: 8, amplitude: 10 }, 40, 60],
  ['roundCorners', { radius: 30 }, 50, 50],
])('%s keeps a circle round', (type, params, nearest, farthest) => {
  const path = applyPathModifiers(CIRCLE, [{ type, params }])
  const reach = pointsAlong(path, 400).map(({ x, y }) => Math.hypot(x, y))
  expect(Math.min(...reach)).toBeGreaterThan(nearest - 1)
  expect(Math.max(...reach)).toBeLessThan(farthest + 1)
})

test('rounds the corners of a square', () => {
  const path = applyPathModifiers(SQUARE, [{ type: 'roundCorners', params: { radius: 20 } }])
  // The radius is cut off both sides of a corner: the path starts 20 below 0,0, bends with its
  // handle on the corner and goes on 20 to the right of it.
  expect(path.startsWith('M0.00,20.00 Q0.00,0.00 20.00,0.00 L80.00,0.00 Q100.00,0.00')).toBe(true)
  expect(path.match(/Q/g)).toHaveLength(4)
})

test('what excludes its overlaps can be changed further', () => {
  const two = `${SQUARE} M50,50 L150,50 L150,150 Z`
  const exclude = { type: 'mergePaths', params: { mode: 'exclude' } }
  expect(applyPathModifiers(two, [exclude])).toMatch(/ __evenodd$/)
  const rounded = applyPathModifiers(two, [exclude, { type: 'offsetPath', params: { amount: 5 } }])
  // The marker must still be at the end after a second modifier, with no letter before the first
  // M. Barring the letter N also catches a NaN among the coordinates.
  expect(rounded).toMatch(/^[^a-zA-Z]*M[^N]* __evenodd$/)
})

test('subpaths stand alone, also those that began where the one before ended', () => {
  // The second piece starts with a relative move from 10,0, so on its own it would begin at 5,5.
  // Its true start is 15,5, which its box has to show.
  const parts = splitSubpaths('M0,0 l10,0 m5,5 l10,0 0,10')
  expect(parts.map(boxOf)).toEqual([
    [0, 0, 10, 0],
    [15, 5, 25, 15],
  ])
})

test('a trim shows its part of every subpath', () => {
  // From 20 to 70 percent of 100 is a dash of 50. It starts at 20, and 90° move it by a quarter of
  // the length: -20 + 25 = 5. On the line of 50 the same shares give 25 and -10 + 12.5 = 2.5.
  const [first, second] = trimPathDashes('M0,0 L100,0 M0,0 L0,50', 20, 70, 90)
  expect(first).toMatchObject({ dashArray: '50 100', dashOffset: 5, length: 100 })
  expect(second).toMatchObject({ dashArray: '25 50', dashOffset: 2.5 })
})

test.each([
  [0, [[0, 25]]],
  [90, [[75, 100]]],
  [-90, [[25, 50]]],
  [
    45,
    [
      [88, 100],
      [0, 13],
    ],
  ],
  [360, [[0, 25]]],
])('a quarter of a ring that is moved on by %i° stays a quarter', (offset, expected) => {
  // A positive offset moves the part towards the start, so 90° turn 0 to 25 percent into 75 to
  // 100. With 45° it begins at -12.5 and is split where the ring closes, into 87.5 to 100 and 0 to
  // 12.5.
  const moment = { time: 0, at: (_: string, stored: number) => stored }
  const trim = trimAt({ trimPaths: { end: 25, offset } }, moment as never)
  const ring = shapeToPathData({ shapeType: 'ellipse', radiusX: 50, radiusY: 50 })
  const found = piecesOf(ring, trim).map(({ from, to }) => [from, to].map((share) => Math.round(100 * share)))
  expect(found).toEqual(expected)
})

test.each([
  ['from its start', 0, 0.5, 0, '20 10 20 200', 0],
  ['in its middle', 0.1, 0.45, 0, '10 10 15 200', -10],
  ['with moved dashes', 0, 0.5, 25, '20 10 15 200', -5],
])(
  'the dashes of a line of which a part is drawn %s stay where they are on all of it',
  (_, from, to, offset, dashes, start) => {
    // Dashes of 20 with gaps of 10 cover 0 to 20 and 30 to 50. Of these, the part from 10 to 45
    // keeps 10 and 15, and its offset of -10 puts the first one at 10. An offset of 25 starts
    // inside a gap with 5 left of it, hence -5. The closing gap of 200 is longer than the line, so
    // the pattern does not start again.
    const line = partOfLine({ path: 'M0,0 L100,0', from, to }, [20, 10], offset)!
    expect(line.strokeDashoffset).toBeCloseTo(start)
    const lengths = String(line.strokeDasharray).split(' ').map(Number)
    expect(lengths.map((length) => expect.closeTo(length))).toEqual(dashes.split(' ').map(Number))
  },
)

test('a circle is as long as it is', () => {
  const circle = shapeToPathData({ shapeType: 'ellipse', radiusX: 50, radiusY: 50 })
  expect(measurePathLength(circle)).toBeCloseTo(314.2, 0)
})

test.each([
  [arcPathData(1536, 432), 500.5, { x: 768, y: 216, angle: 0 }],
  [circlePathData(100), 500.5, { x: 0, y: 100, angle: -Math.PI / 2 }],
  ['M0,0 L100,0', 1000, { x: 100, y: 0, angle: 0 }],
  ['M5,0 L5,80', 1, { x: 5, y: 0, angle: Math.PI / 2 }],
])('runs evenly along %s', (path, place, expected) => {
  const samples = pointsAlong(path, 1000)
  // Places count from 1. Of 1000 samples none is in the middle, so 500.5 takes the 500th and the
  // 501st, whose mean is compared; a whole number takes the same sample twice.
  const [a, b] = [samples[Math.floor(place) - 1]!, samples[Math.ceil(place) - 1]!]
  expect((a.x + b.x) / 2).toBeCloseTo(expected.x, 0)
  expect((a.y + b.y) / 2).toBeCloseTo(expected.y, 0)
  expect(Math.abs(a.angle)).toBeCloseTo(Math.abs(expected.angle), 1)
})

test.each([
  ['Sterne', ['star-5', 'starburst', 'spiky-circle']],
  ['star ratings', ['star-5']],
  ['xyz', []],
])('%s finds ready-made shapes', (query, ids) => {
  // Compared as a list, so the order of the results counts too.
  expect(searchShapePresets(query).map(({ id }) => id)).toEqual(ids)
})

test('the catalogue of ready-made shapes', () => {
  // A query of blanks filters nothing out.
  expect(searchShapePresets(' ')).toEqual(SHAPE_PRESETS)
  expect(new Set(SHAPE_PRESETS.map(({ id }) => id)).size).toBe(SHAPE_PRESETS.length)
  const points = (wanted: string) =>
    parsePathSegments(shapeToPathData(SHAPE_PRESETS.find(({ id }) => id === wanted)!.shape))
  // Closing commands are left out, so that the number is that of the gear's points.
  const gear = points('gear').filter(({ type }) => type !== 'Z')
  expect(gear).toHaveLength(32)
  expect(points('waveform')).toHaveLength(62)
  expect(points('spiral')).toHaveLength(190)
})

const drawn = (props: Parameters<typeof buildShapeSvg>[1]) => {
  const moment = { time: 0, frame: { width: 100, height: 100 }, at: (_: string, stored: number) => stored }
  // Renders to plain text without a browser, so the tests can search the markup.
  return renderToStaticMarkup(createElement('svg', null, buildShapeSvg('s', props, moment).content))
}

test.each([
  ['without any settings of its stroke', undefined],
  ['whose stroke is to lie inside', { paintStyle: 'transparent' }],
])('a line %s is drawn', (_, stroke) => {
  const line = drawn({ shape: { shapeType: 'line' }, stroke })
  expect(line).toContain('stroke="#ffffff"')
  // A line encloses no area, so clipping it to its inside would leave nothing to see.
  expect(line).not.toContain('clip-path')
})

test('the colours of a gradient lie where they were moved, whatever the order in which they were made', () => {
  const stops = [0.8, 0.6, 1].map((offset) => ({ offset, color: '#ff0000' }))
  const filled = drawn({ shape: {}, fill: { type: 'linear-gradient', gradient: { stops } } })
  // SVG raises an offset that is lower than the one before it, so in the order given 0.6 would be
  // drawn at 0.8.
  expect(filled.match(/(?<=<stop offset=")[\d.]+/g)).toEqual(['0.6', '0.8', '1'])
})

test('a stroke that gets thinner goes around the corners of its shape, and has its dashes', () => {
  const whole = { path: 'M0,0 L400,0 L400,200 L0,200 Z', from: 0, to: 1 }
  const seen = (dashArray: number[], places: Vec2[]) => {
    const outline = variableWidthStrokeOutline(whole, 20, { taper: { endWidth: 0.5 }, dashArray })
    return places.map((place) => pointInPaths(parseSvgPathData(outline)!, place, 'nonzero'))
  }
  const corners: Vec2[] = [
    [400, 0],
    [400, 200],
    [0, 200],
  ]
  expect(seen([], corners)).toEqual([true, true, true])
  // This place is 11.3 from the corner, more than half the full width of 20, so the outline may
  // not run out into a square tip there.
  expect(seen([], [[408, -8]])).toEqual([false])
  // Dashes and gaps of 100 along the top side: 50 is in the first dash, 150 in the gap and 250 in
  // the second dash.
  expect(
    seen(
      [100, 100],
      [
        [50, 0],
        [150, 0],
        [250, 0],
      ],
    ),
  ).toEqual([true, false, true])
})
