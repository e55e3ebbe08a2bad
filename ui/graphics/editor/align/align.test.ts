/*
 * Checks aligning on three levels: the bare shifts of boxes, the new positions of layers in a
 * composition, and the reasons why layers stay put. The layer tests share a desk with two squares,
 * a parent and a child, which are tied together only where a test does so. Positions are worked
 * out at time 0, which matters for layers that begin later.
 */
import { describe, expect, test } from 'vitest'
import { fallbackTextMeasurer, findComp } from '@/common/graphics'
import { Desk, SECOND } from '@/common/graphics/testing'
import { measuredLayerTree } from '../hit'
import {
  type AlignOperation,
  type AlignTarget,
  alignDeltas,
  alignPositionChanges,
  refusalToAlign,
} from './align'

const box = (id: string, x0: number, x1: number) => ({ id, x0, x1, y0: 0, y1: 10 })

test('layers are spread with equal gaps, the outermost two stay', () => {
  // The boxes are 10, 30 and 20 wide in a span of 100, which leaves 40 for two gaps of 20. So b
  // has to start at 30 and moves by 18 from 12. They are passed out of order on purpose, and the
  // answer comes sorted by place.
  const deltas = alignDeltas([box('c', 80, 100), box('a', 0, 10), box('b', 12, 42)], 'hdistribute')
  expect([...deltas]).toEqual([
    ['a', [0, 0]],
    ['b', [18, 0]],
    ['c', [0, 0]],
  ])
})

describe('aligned layers', () => {
  const desk = () =>
    new Desk()
      .run('layer.new.solid', { layerId: 'parent', size: [100, 100], position: [500, 500] })
      .run('layer.new.solid', { layerId: 'child', size: [100, 100], position: [900, 500] })
  const changes = (made: Desk, operation: AlignOperation, target: AlignTarget) => {
    const ids = ['parent', 'child']
    const frame = measuredLayerTree(made.doc, made.compId, ids, 0)
    const comp = findComp(made.doc, made.compId)!
    return alignPositionChanges(comp, frame, ids, operation, target, 0, fallbackTextMeasurer)
  }

  test('lie on the edge of the composition or of each other', () => {
    // Positions are the centres of squares 100 wide, so touching the right edge at 1920 means
    // 1870.
    expect(changes(desk(), 'right', 'comp')).toEqual([
      { layerId: 'child', value: [1870, 500] },
      { layerId: 'parent', value: [1870, 500] },
    ])
    // The parent is already the leftmost, so it isn't listed; only the child moves, from 900 to
    // 500.
    expect(changes(desk(), 'left', 'selection')).toEqual([{ layerId: 'child', value: [500, 500] }])
  })

  test('come along with their parent, unless that is locked', () => {
    const tied = desk().run('layer.parent.set', { layerId: 'child', parentId: 'parent' })
    // The child is carried by its parent, and a change of its own would move it twice.
    expect(changes(tied, 'top', 'comp')).toEqual([{ layerId: 'parent', value: [500, 50] }])
    const locked = tied.run('layer.switch', { layerId: 'parent', switch: 'locked', value: true })
    // Now the child has to move by itself. Its position counts within the parent, so the test asks
    // only for numbers.
    expect(changes(locked, 'top', 'comp')).toEqual([
      { layerId: 'child', value: [expect.any(Number), expect.any(Number)] },
    ])
  })

  test('come along while they are hidden or not there, unless they move', () => {
    const made = desk()
      .run('layer.switch', { layerId: 'parent', switch: 'visible', value: false })
      .run('layer.shift', { layerId: 'child', delta: 3 * SECOND })
    const aligned = ['child', 'parent'].map((layerId) => ({ layerId, value: [50, 500] }))
    expect(changes(made, 'left', 'comp')).toEqual(aligned)
    // With an animated position, the child is left out at time 0, where it isn't there yet; at 4
    // seconds it can be aligned.
    made.at(4).run('prop.toggleAnimated', { layerId: 'child', path: 'transform/position' })
    expect(changes(made, 'left', 'comp')).toEqual(aligned.slice(1))
    const child = [made.layer('child')]
    expect(refusalToAlign(child, 'left', 'comp', 0)).toBe('An der Abspielposition nicht zu sehen')
    expect(refusalToAlign(child, 'left', 'comp', 4 * SECOND)).toBeNull()
  })

  test('say why they stay where they are', () => {
    const lock = (layerId: string) => made.run('layer.switch', { layerId, switch: 'locked', value: true })
    const refusal = () => refusalToAlign(made.layers, 'hcenter', 'comp', 0)
    const made = desk()
    lock('parent')
    // One layer that is free to move is enough; the refusal comes only when both are locked.
    expect(refusal()).toBeNull()
    lock('child')
    expect(refusal()).toBe('Ebene ist gesperrt')
  })
})
