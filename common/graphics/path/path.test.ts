/*
 * Follows paths from SVG text to vertices and back, then measures, flattens and trims them, and
 * reads gradient stops. Most expectations look at vertices and closedness alone; handles are
 * checked through one tangent, lengths and the height of a curve.
 */
import { describe, expect, test } from 'vitest'
import type { BezierPath } from '../model/types'
import { gradientStopsFromJson } from './lists'
import { ellipsePath, rectPath } from './primitives'
import { flattenPath, pathLength } from './segments'
import { parseSvgPathData, svgPathData } from './svg'
import { trimSinglePath } from './trim'

/**
 * Leaves out the handles, and keeps null for refused text apart from an empty list.
 */
const corners = (paths: BezierPath[] | null) =>
  paths?.map(({ vertices, closed }) => [vertices, closed]) ?? null

describe('SVG path data', () => {
  // Each row holds the text and one pair of vertices and closedness for each subpath. The rows
  // cover repeated number groups, a repeated first point, relative moves after open and closed
  // subpaths, arc flags without a gap, and text that is refused as a whole.
  test.each<[data: string, paths: unknown]>([
    [
      'M0 0 L10 0 L10 10 Z',
      [
        [
          [
            [0, 0],
            [10, 0],
            [10, 10],
          ],
          true,
        ],
      ],
    ],
    [
      'M0 0 10 0 10 10',
      [
        [
          [
            [0, 0],
            [10, 0],
            [10, 10],
          ],
          false,
        ],
      ],
    ],
    [
      'M0 0 L10 0 L10 10 L0 0 Z __evenodd ',
      [
        [
          [
            [0, 0],
            [10, 0],
            [10, 10],
          ],
          true,
        ],
      ],
    ],
    [
      'M0,0h10v10H0z',
      [
        [
          [
            [0, 0],
            [10, 0],
            [10, 10],
            [0, 10],
          ],
          true,
        ],
      ],
    ],
    [
      'M0 0 L10 0 z m5 5 l1 1',
      [
        [
          [
            [0, 0],
            [10, 0],
          ],
          true,
        ],
        [
          [
            [5, 5],
            [6, 6],
          ],
          false,
        ],
      ],
    ],
    [
      'M1 1 m2 2 3 3',
      [
        [[[1, 1]], false],
        [
          [
            [3, 3],
            [6, 6],
          ],
          false,
        ],
      ],
    ],
    [
      'M0 0a0 5 0 01 10 0',
      [
        [
          [
            [0, 0],
            [10, 0],
          ],
          false,
        ],
      ],
    ],
    ['M4 4 A5 5 0 0 1 4 4', [[[[4, 4]], false]]],
    ['L10 10', null],
    ['M0 0 Z L5 5', null],
    ['M0 0 L5', null],
    ['M0 0 X5 5', null],
  ])('%s', (data, paths) => {
    expect(corners(parseSvgPathData(data))).toEqual(paths)
  })

  test('a million blanks are told to be no path at once', () => {
    // The X keeps the blanks from standing at the end, so a pattern for trailing blanks that began
    // anew at each of them would need quadratic time. It is also what makes the text invalid.
    expect(parseSvgPathData(`M0 0${' '.repeat(1e6)}X`)).toBeNull()
  })

  test('curves of every kind come back as they went out', () => {
    const data = 'M0 0 C0 10 10 10 10 0 S20 -10 20 0 Q25 10 30 0 T40 0 A10 10 0 0 1 60 0'
    const [path] = parseSvgPathData(data)!
    expect(parseSvgPathData(svgPathData(path!))![0]!.vertices).toEqual(path!.vertices)
    // S mirrors the control point 10 10 at the vertex 10 0, which gives 10 -10 and so a handle of
    // 0 -10.
    expect(path!.outTangents[1]).toEqual([0, -10])
    // The half circle from 40 to 60 reaches -10; the S curve, with both control points at -10,
    // gets no higher than -7.5.
    const top = Math.min(...flattenPath(path!).map(([, y]) => y))
    expect(top).toBeCloseTo(-10, 1)
  })
})

test('an ellipse has the length of a circle, and a part of it the same share', () => {
  const circle = ellipsePath(100, 100)
  // Zero digits allow a difference below 0.5, since Bézier curves only come near a circle.
  expect(pathLength(circle)).toBeCloseTo(2 * Math.PI * 100, 0)
  // From 10 to 35 percent is a quarter; the offset of 45 degrees shifts the piece by an eighth of
  // the way round.
  const [quarter] = trimSinglePath(circle, 10, 35, 45)
  expect(pathLength(quarter!)).toBeCloseTo(pathLength(circle) / 4, 3)
})

describe('trimming', () => {
  // Its outline is 400 long and runs clockwise from -50 -50. So 20 percent is 80 along the top, at
  // 30 -50, and 80 percent is 320, at -50 30 on the way up the left side.
  const square = rectPath(100, 100)
  test.each([
    [
      '80 to 20 is 20 to 80',
      [80, 20, 0],
      [
        [
          [30, -50],
          [50, -50],
          [50, 50],
          [-50, 50],
          [-50, 30],
        ],
      ],
    ],
    [
      'around the corner where a closed path begins',
      [0, 50, 270],
      [
        [
          [-50, 50],
          [-50, -50],
          [50, -50],
        ],
      ],
    ],
    ['nothing', [40, 40, 0], []],
  ] as [string, [number, number, number], unknown][])('%s', (_, [start, end, offset], points) => {
    const kept = trimSinglePath(square, start, end, offset)
    // Cuts are computed with fractions, so the points are compared as whole numbers.
    const rounded = kept.map(({ vertices }) => vertices.map((point) => point.map(Math.round)))
    expect(rounded).toEqual(points)
    // A piece is open even though the square is closed. For the empty result this holds by itself.
    expect(kept.every(({ closed }) => !closed)).toBe(true)
  })
})

// An offset too large is limited to 1, whereas one that is no number, or a colour by name, costs
// the whole stop.
test('stops of a gradient come in their limits, and broken ones not at all', () => {
  const stops = [
    { offset: 1.5, color: '#ffffff' },
    { offset: 'x', color: '#000000' },
    { offset: 0, color: 'red' },
  ]
  expect(gradientStopsFromJson(JSON.stringify(stops))).toEqual([
    { offset: 1, color: '#ffffff', opacity: 100 },
  ])
  expect(gradientStopsFromJson('[')).toEqual([])
})
