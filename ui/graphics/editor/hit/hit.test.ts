/*
 * Checks picking from the document to the id of a layer, and the geometry below it. A Desk runs
 * commands, frameOf builds the frame at tick 0 and adds what can be selected but draws nothing,
 * and pick asks for the topmost hit. Points are pixels of a 1920 by 1080 composition, so unplaced
 * layers lie around 960, 540. The last tests check fill rules, flattening and zoom on plain
 * values.
 */
import { describe, expect, test } from 'vitest'
import { buildLayerTree, type FrameLayer, layerWorldMatrix, type Vec2 } from '@/common/graphics'
import { Desk } from '@/common/graphics/testing'
import {
  compToScreen,
  fitZoom,
  flattenBezierPath,
  hitTestLayers,
  pickableLayerTree,
  pointInPaths,
  screenToComp,
} from '.'

/** A text measurer for tests without a page. */
const measure = {
  width: (text: string) => text.length * 10,
  metrics: () => ({ ascent: 8, descent: 2 }),
}

const frameOf = (desk: Desk) =>
  pickableLayerTree(buildLayerTree(desk.doc, desk.compId, 0), { ...desk.doc.items[0]!.comp }, 0)
const pick = (desk: Desk, point: Vec2, exclude: string[] = []) =>
  hitTestLayers(frameOf(desk), point, { exclude: new Set(exclude), measure })

/**
 * Corners lie at plus and minus size, so the side is twice that. Turning reverses the order of the
 * corners and with it the winding; zero tangents keep the edges straight.
 */
const square = (size: number, turned = false) => {
  const corners: Vec2[] = [
    [-size, -size],
    [size, -size],
    [size, size],
    [-size, size],
  ]
  const vertices = turned ? corners.toReversed() : corners
  const none = vertices.map((): Vec2 => [0, 0])
  return { vertices, inTangents: none, outTangents: none, closed: true }
}

test('a click finds the topmost layer that shows something there', () => {
  const desk = new Desk()
    .run('layer.new.solid', { layerId: 'ground', size: [400, 400] })
    .run('layer.new.shape', { layerId: 'dot', shape: { type: 'ellipse' }, size: [100, 100] })
  // Both layers cover the centre and the newer one is on top. The next point is 45 px away on both
  // axes, about 63.6 in all, and so beyond the dot's radius of 50.
  expect(pick(desk, [960, 540])).toBe('dot')
  // The corner of the dot's box, outside of the dot.
  expect(pick(desk, [1005, 585])).toBe('ground')
  expect(pick(desk, [960, 540], ['dot'])).toBe('ground')
  expect(pick(desk, [100, 100])).toBeNull()
})

test('a thin line is hit a little beside it', () => {
  const desk = new Desk().run('layer.new.shape', {
    layerId: 'line',
    shape: {
      type: 'path',
      vertices: [
        [-100, 0],
        [100, 0],
      ],
      closed: false,
    },
    fill: { opacity: 0 },
    stroke: { width: 2, color: '#ffffff', opacity: 100 },
  })
  // Half the stroke of 2 plus the default tolerance of 4 reaches 5 px, and the limit itself still
  // counts.
  expect(pick(desk, [960, 545])).toBe('line')
  expect(pick(desk, [960, 546])).toBeNull()
})

test('what a mask takes away and what only serves as a matte is not hit', () => {
  const desk = new Desk()
    .run('layer.new.solid', { layerId: 'masked', size: [400, 400] })
    .run('mask.add', { layerId: 'masked', path: square(50), mode: 'subtract' })
  // The mask cuts out 50 px to each side of the centre. The point 100 px to the right is outside
  // of the cut and still inside the solid, which reaches 200.
  expect(pick(desk, [960, 540])).toBeNull()
  expect(pick(desk, [1060, 540])).toBe('masked')
  desk.run('layer.new.solid', { layerId: 'matte', size: [400, 400] })
  desk.run('layer.matte.set', { layerId: 'masked', matte: { layerId: 'matte', mode: 'alpha' } })
  // The matte layer is newer and covers this point too, but a matte source is passed over.
  expect(pick(desk, [1060, 540])).toBe('masked')
})

test('null objects and layers of a folded precomposition can be selected', () => {
  const desk = new Desk()
    .run('layer.new.solid', { layerId: 'in', size: [100, 100] })
    .run('layer.precompose', { layerIds: ['in'], name: 'Innen' })
  const precomp = desk.layers[0]!.id
  desk.run('layer.switch', { layerId: precomp, switch: 'collapse', value: true })
  desk.run('layer.new.null', { layerId: 'null', position: [300, 300] })
  // The point hits the inner layer, whose id is not the answer: a layer from a folded
  // precomposition answers with the id of that precomposition.
  expect(pick(desk, [960, 540])).toBe(precomp)
  expect(pick(desk, [312, 300])).toBe('null')
  // The square of the null reaches 12 px to each side, so 313 is just past it. The inner solid
  // ends at 910 on its left, which leaves the box of the precomposition itself to be hit.
  expect(pick(desk, [313, 300])).toBe(precomp)
  const world = layerWorldMatrix(desk.doc.items[0]!.comp, 'null', 0)
  expect(frameOf(desk).layers.find(({ id }: FrameLayer) => id === 'null')?.world).toEqual(world)
})

describe('outlines', () => {
  test.each([
    ['evenodd', false, false],
    ['nonzero', false, true],
    ['nonzero', true, false],
  ])('a hole with %s, wound the other way: %s', (rule, turned, isHit) => {
    // Both squares hold the centre. Even-odd counts two and calls it outside; nonzero adds 1 and 1
    // to 2, inside, or 1 and -1 to 0 when the inner one is turned.
    expect(pointInPaths([square(100), square(50, turned)], [0, 0], rule)).toBe(isHit)
    expect(pointInPaths([square(100), square(50, turned)], [75, 0], rule)).toBe(true)
  })

  test('each curve becomes sixteen pieces', () => {
    const { vertices, inTangents, outTangents } = square(10)
    const path = (count: number, closed: boolean) => ({
      vertices: vertices.slice(0, count),
      inTangents: inTangents.slice(0, count),
      outTangents: outTangents.slice(0, count),
      closed,
    })
    // Two open vertices make one curve, 16 pieces with 17 points. Three closed ones make three
    // curves: 3 × 16 + 1 = 49.
    expect(flattenBezierPath(path(2, false))).toHaveLength(17)
    expect(flattenBezierPath(path(3, true))).toHaveLength(49)
  })
})

test('the picture fits its panel, and the screen leads back to it', () => {
  // Margins of 24 leave 952 by 552. The width allows about 0.496 and the height about 0.511, so
  // the width decides.
  expect(fitZoom([1920, 1080], [1000, 600])).toBeCloseTo(952 / 1920, 9)
  // A room of 40 less both margins is -8, and a zoom that isn't positive falls back to 1.
  expect(fitZoom([1920, 1080], [40, 600])).toBe(1)
  const place = { zoom: 0.5, pan: [20, 30] as const }
  expect(screenToComp(compToScreen([100, 200], place), place)).toEqual([100, 200])
})
