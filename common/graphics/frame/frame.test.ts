/*
 * Checks what a frame contains at a given tick, from edits made on a Desk to the layers built from
 * its document. The tests cover visibility, opacity, limits on nesting and copies, folded
 * precompositions, motion blur and scaling. A Desk keeps its state between commands, so their
 * order matters, and several tests change the same Desk and build again.
 */
import { describe, expect, test, vi } from 'vitest'
import { frameToTicks } from '@/common/time'
import { layerTransformAt, mat3TransformPoint } from '../evaluate'
import { COMP, Desk, SECOND } from '../testing'
import { buildLayerTree, buildRenderFrame, scaleFrame } from '.'

const box = (layerId: string, more: object = {}) =>
  ['layer.new.solid', { layerId, color: '#ff0000', size: [10, 10], position: [0, 0], ...more }] as const

/** Ids of the drawn layers, the lowest first. */
const shown = (work: Desk, t = 0) =>
  buildLayerTree(work.doc, work.compId, t)
    .layers.map(({ id }) => id)
    .join(' ')

describe('which layers a frame shows', () => {
  test('from their first tick until just before their last', () => {
    const work = new Desk()
      .run(...box('A'))
      .run('layer.timing', { layerId: 'A', inPoint: SECOND, outPoint: 2 * SECOND })
    // The in point belongs to the layer and the out point does not, so two layers that meet at one
    // tick do not overlap.
    expect([SECOND - 1, SECOND, 2 * SECOND - 1, 2 * SECOND].map((t) => shown(work, t))).toEqual([
      '',
      'A',
      'A',
      '',
    ])
  })

  test('a hidden matte stays, and solo hides all but the chosen ones and mattes', () => {
    const work = new Desk()
      .run(...box('A'))
      .run(...box('B'))
      .run(...box('M'))
      .run('layer.matte.set', { layerId: 'A', matte: { layerId: 'M', mode: 'alpha' } })
      .run('layer.switch', { layerId: 'M', switch: 'visible', value: false })
    // M is switched off but A still needs it as a matte, so it has to stay in the list.
    expect(shown(work)).toBe('A B M')
    expect(buildLayerTree(work.doc, work.compId, 0).layers[2]!.isMatteSource).toBe(true)
    expect(shown(work.run('layer.switch', { layerId: 'A', switch: 'solo', value: true }))).toBe('A M')
  })
})

test('a layer is never more than opaque, however its keys swing', () => {
  const path = 'transform/opacity'
  const work = new Desk()
    .run(...box('A'))
    .run('prop.toggleAnimated', { layerId: 'A', path, t: 0 })
    .run('prop.set', { layerId: 'A', path, value: 0, t: 0 })
    .run('prop.set', { layerId: 'A', path, value: 100, t: SECOND })
  const [, { id: keyId }] = work.property('A', path).keys as [unknown, { id: string }]
  // With 100 to cover in one second, the handle ends at 1 - 0.8 * -400 / 100 = 4.2, far above the
  // goal, so the curve overshoots.
  work.run('keys.setEase', {
    keyRefs: [{ layerId: 'A', path, keyId }],
    easeIn: { speed: -400, influence: 80 },
  })
  const ticks = Array.from({ length: 30 }, (_, frame) => frameToTicks(frame, COMP.fps))
  const most = (values: number[]) => Math.max(...values)
  expect(most(ticks.map((t) => layerTransformAt(work.layer('A'), t).opacity))).toBeGreaterThan(110)
  // The transform counts in percent and may exceed 100; the frame counts from 0 to 1 and must stop
  // there.
  expect(most(ticks.map((t) => buildLayerTree(work.doc, work.compId, t).layers[0]!.opacity))).toBe(1)
})

/** A box in a composition of 100 px that lies in the middle of another one. */
function nested() {
  const work = new Desk()
  // compId follows the active composition, so the outer id must be taken before comp.new makes
  // another one active.
  const outer = work.compId
  work.run('comp.new', { ...COMP, width: 100, height: 100 }).run(...box('A', { position: [100, 100] }))
  const inner = work.compId
  work
    .run('comp.setActive', { compId: outer })
    .run('layer.new.precomp', { layerId: 'P', sourceCompId: inner })
  return work.run('prop.set', { layerId: 'P', path: 'transform/opacity', value: 50 })
}

test('compositions that hold each other many times end with what a picture can show', () => {
  const work = new Desk().run(...box('A'))
  const item = work.doc.items.find(({ id }) => id === work.compId)!
  const [layer] = item.comp!.layers
  const names = Array.from({ length: 12 }, (_, at) => `c${at}`)
  const items = names.map((name, at) => {
    // c0 holds ten of c1 and so on down to c11, which holds ten of the first composition: 10 to
    // the power of 12 boxes if nothing stopped it. Twelve levels stay below MAX_PRECOMP_DEPTH, so
    // that limit does not end it.
    const source = { compId: names[at + 1] ?? item.id }
    const layers = Array.from({ length: 10 }, (_, copy) => ({
      ...layer!,
      id: `${name}-${copy}`,
      kind: 'precomp' as const,
      source,
    }))
    return { ...item, id: name, comp: { ...item.comp!, layers } }
  })
  const doc = { ...work.doc, items: [...work.doc.items, ...items] }
  const count = ({ layers }: ReturnType<typeof buildLayerTree>): number =>
    layers.reduce((sum, { source }) => sum + 1 + (source.kind === 'precomp' ? count(source.frame) : 0), 0)
  expect(count(buildLayerTree(doc, 'c0', 0))).toBeLessThan(25_000)
})

test('a field of dots stays whole beside layers that repeat little, and many fields end with what a picture can show', () => {
  const picture = (...copies: number[]) => {
    const work = new Desk()
    for (const [at, count] of copies.entries())
      work
        .run('layer.new.shape', { layerId: `L${at}`, shape: { type: 'ellipse' } })
        .run('shape.item.add', { layerIds: [`L${at}`], kind: 'repeater', itemId: 'r' })
        .run('prop.set', { layerId: `L${at}`, path: 'contents/r/copies', value: count })
    return buildLayerTree(work.doc, work.compId, 0).layers.map(({ source }) =>
      source.kind === 'shape' ? source.draws.length : 0,
    )
  }
  const [alone] = picture(4000)
  expect(alone).toBeGreaterThanOrEqual(4000)
  // Nine small repeaters add only 108 copies, so the big one must not be cut to a tenth of the
  // limit.
  expect(picture(4000, ...Array(9).fill(12))[0]).toBe(alone)
  // These ask for 108,000 copies, too many together, so each gets only a twelfth of the limit.
  expect(picture(...Array(12).fill(9000)).reduce((sum, count) => sum + count, 0)).toBeLessThan(60_000)
})

test('a precomposition is one picture, or gives its layers to the frame around it', () => {
  const work = nested()
  expect(shown(work)).toBe('P')
  work.run('layer.switch', { layerId: 'P', switch: 'collapse', value: true })
  const [layer] = buildLayerTree(work.doc, work.compId, 0).layers
  expect([layer!.id, layer!.opacity]).toEqual(['P/A', 0.5])
  // The box lies 50 px right of and below the inner middle, and that middle sits at (960, 540) of
  // the outer frame.
  expect(mat3TransformPoint(layer!.world, [0, 0])).toEqual([1010, 590])
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  work.run('layer.blendMode', { layerId: 'P', mode: 'screen' })
  // The blend mode blocks folding, so P comes back as one picture; two builds give one warning
  // because the same words are not repeated.
  expect([shown(work), shown(work), warn.mock.calls.length]).toEqual(['P', 'P', 1])
})

describe('motion blur', () => {
  /** A box that is there for one frame and moves 1000 px a second. */
  function passing() {
    const fourth = frameToTicks(4, COMP.fps)
    const work = new Desk()
      .run(...box('A'))
      .run('comp.settings', {
        motionBlur: { enabled: true, shutterAngle: 180, shutterPhase: -90, samples: 16 },
      })
      .run('prop.toggleAnimated', { layerId: 'A', path: 'transform/position', t: 0 })
      .run('prop.set', { layerId: 'A', path: 'transform/position', value: [1000, 0], t: SECOND })
      .run('layer.timing', { layerId: 'A', inPoint: fourth, outPoint: frameToTicks(5, COMP.fps) })
    return { work, fourth }
  }

  test('looks at sixteen moments around the frame', () => {
    const { work, fourth } = passing()
    const frame = () => buildRenderFrame(work.doc, work.compId, fourth, { motionBlur: true })
    expect(frame().motionSamples).toBeUndefined()
    work.run('layer.switch', { layerId: 'A', switch: 'motionBlur', value: true })
    const { motionTimes, motionSamples } = frame()
    // The first sample sits at -90 + 180 / 32 = -84.375 degrees and the last at +84.375, where 360
    // degrees are one frame.
    expect([motionTimes![0]! - fourth, motionTimes![15]! - fourth]).toEqual([-1984500000, 1984500000])
    // Eight moments come before the box's in point and find nothing.
    expect(motionSamples!.map(({ layers }) => layers.length).join('')).toBe('0000000011111111')
  })

  test('finds everything on the first frame that begins with it', () => {
    const { work } = passing()
    work
      .run('layer.timing', { layerId: 'A', inPoint: 0 })
      .run('layer.switch', { layerId: 'A', switch: 'motionBlur', value: true })
    // Half of the moments lie before tick 0, yet each sample must hold the box.
    const { motionSamples } = buildRenderFrame(work.doc, work.compId, 0, { motionBlur: true })
    expect(motionSamples!.every(({ layers }) => layers.length === 1)).toBe(true)
  })

  test('shows faintly what is gone on the frame itself', () => {
    const { work } = passing()
    work.run('layer.switch', { layerId: 'A', switch: 'motionBlur', value: true })
    // Frame 5 is the out point, so only samples before it still contain the box.
    const [layer] = buildRenderFrame(work.doc, work.compId, frameToTicks(5, COMP.fps), {
      motionBlur: true,
    }).layers
    expect(layer).toMatchObject({ id: 'A', motionOnly: true })
  })
})

test('a frame for a larger output is larger in everything', () => {
  const work = new Desk().run(...box('A', { position: [10, 20] }))
  const frame = buildLayerTree(work.doc, work.compId, 0)
  // Half a thousandth is under the threshold, and toBe asks for the very same object.
  expect(scaleFrame(frame, 1.0005)).toBe(frame)
  const doubled = scaleFrame(frame, 2)
  expect([doubled.width, doubled.outputScale]).toEqual([3840, 2])
  // (1, 1) in the box is (11, 21) in the composition, then doubled.
  expect(mat3TransformPoint(doubled.layers[0]!.world, [1, 1])).toEqual([22, 42])
})
