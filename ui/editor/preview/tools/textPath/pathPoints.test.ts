import { expect, test } from 'vitest'
import { pathSampler } from '@/common/graphics'
import { overheadCirclePathData, wavePathData } from '@/ui/render/geometry'
import { middleOfPath, pathOfVertices, verticesOfPath } from './pathPoints'

const frame = { width: 1920, height: 1080 }

test.each([
  ['a circle', overheadCirclePathData(300)],
  ['two waves', wavePathData(1500, 400, 2, 0.8)],
])('%s keeps its form when its points are shown, and its points when they are moved', (_, path) => {
  const vertices = verticesOfPath(path, frame)
  const edited = pathOfVertices(vertices, frame)
  const [before, after] = [pathSampler(path), pathSampler(edited)]
  const middle = middleOfPath(path)
  for (let share = 0; share <= 1; share += 0.05) {
    const [was, is] = [before.at(share), after.at(share)]
    expect(Math.hypot(was.x - middle.x - (is.x - 960), was.y - middle.y - (is.y - 540))).toBeLessThan(9)
  }
  const again = verticesOfPath(edited, frame)
  expect(again).toHaveLength(vertices.length)
  // Its own middle may be a little elsewhere.
  const away = again.map(({ x }, i) => x - vertices[i]!.x)
  for (const shift of away) expect(shift).toBeCloseTo(away[0]!, 1)
})

test('points that were moved stay where they are', () => {
  const moved = verticesOfPath(wavePathData(1500, 400), frame).with(3, {
    x: 41,
    y: 30,
    inX: -9,
    inY: 4,
    outX: 2,
    outY: 1,
  })
  const again = verticesOfPath(pathOfVertices(moved, frame), frame)
  const [dx, dy] = [again[0]!.x - moved[0]!.x, again[0]!.y - moved[0]!.y]
  expect(again[3]!.x - dx).toBeCloseTo(41, 1)
  expect(again[3]!.y - dy).toBeCloseTo(30, 1)
  expect(again[3]!.inX).toBeCloseTo(-9, 1)
  expect(again[3]!.outY).toBeCloseTo(1, 1)
})
