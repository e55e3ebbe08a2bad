/*
 * Runs the commands for compositions and layers on a Desk and checks order, times, names and
 * places afterwards. Where layers are hung up, let go or precomposed, the world matrix is measured
 * before and after, because the picture has to stay while the numbers of the layer change. A few
 * tests call the command functions directly, to see what happens without a document or when a
 * command throws. New layers go on top, so the lists expected here run from the newest to the
 * oldest.
 */
import { describe, expect, test, vi } from 'vitest'
import { frameToTicks } from '@/common/time'
import { layerTransformAt, layerWorldMatrix, mat3TransformPoint } from '../evaluate'
import { findComp, type GraphicCompBody } from '../model'
import { COMP, Desk, SECOND } from '../testing'
import { applyGraphicCommand, canRunGraphicCommand, getGraphicCommand, registerGraphicCommand } from '.'

/**
 * Id and parameters as a tuple, to be spread into run.
 */
const shape = (layerId: string, more: object = {}) =>
  ['layer.new.shape', { layerId, shape: { type: 'rect' }, ...more }] as const
const names = (work: Desk) => work.layers.map(({ id }) => id).join(' ')

describe('running commands', () => {
  test('without a document only a new composition is possible', () => {
    expect(canRunGraphicCommand(null, { id: 'comp.new' })).toBe(true)
    // The frame rate is a fraction, and 29.97 is no whole numerator. The refused command gives
    // back the document it was handed, here null.
    expect(
      applyGraphicCommand(null, { id: 'comp.new', params: { ...COMP, fps: { num: 29.97, den: 1 } } }),
    ).toBeNull()
    expect(canRunGraphicCommand(null, { id: 'layer.delete' })).toBe('Kein Dokument')
    expect(canRunGraphicCommand(new Desk().doc, { id: 'nothing' })).toBe('Unbekannter Befehl')
  })

  test('one that fails leaves the document and says so in the log', () => {
    // Keeps the expected warning out of the test output and counts it.
    const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
    const fail = () => {
      throw new Error('broken')
    }
    registerGraphicCommand({ id: 'test.fails', label: '', menu: [], run: fail })
    // An id can be registered once only, and the error names it.
    expect(() => registerGraphicCommand(getGraphicCommand('prop.set')!)).toThrow('prop.set')
    const { doc } = new Desk()
    // The exception must not reach the caller, who gets the same document back.
    expect(applyGraphicCommand(doc, { id: 'test.fails' })).toBe(doc)
    expect(warn).toHaveBeenCalledOnce()
  })
})

test('compositions are counted, and the new one is active', () => {
  // A Desk starts with one composition, so two new ones make three.
  const work = new Desk().run('comp.new', COMP).run('comp.new', COMP)
  expect(work.doc.items.map(({ name }) => name)).toEqual(['Komposition 1', 'Komposition 2', 'Komposition 3'])
  expect(work.compId).toBe(work.doc.items[2]!.id)
  const before = work.doc
  // This is the width the composition already has, so no new document may be made.
  expect(work.run('comp.settings', { width: 1920 }).doc).toBe(before)
  expect(work.can('comp.settings', { width: 0 })).toBe('Ungültige Einstellungen')
})

test('what ended before a composition did still does when that was made shorter and longer again', () => {
  const work = new Desk().run(...shape('early')).run(...shape('ground'))
  work.run('layer.timing', { layerId: 'early', inPoint: 0, outPoint: 4 * SECOND })
  // At 3 s the early layer is cut below its own end of 4 s, and at 4 s both layers end with the
  // composition. Still only the ground, which always reached to the end, may grow to 12.
  for (const seconds of [9, 4, 3, 4, 5, 12]) work.run('comp.settings', { duration: seconds * SECOND })
  expect(['early', 'ground'].map((id) => work.layer(id).outPoint / SECOND)).toEqual([4, 12])
})

// A work area over the whole composition grows with it, and a smaller one stays. One that sticks
// out is cut at the new end, and one that would lie wholly outside falls back to the whole length.
test.each([
  [[0, 10], 14, [0, 14]],
  [[2, 6], 14, [2, 6]],
  [[2, 6], 3, [2, 3]],
  [[5, 6], 3, [0, 3]],
])('of a composition with the work area %j that now lasts %s s, films show %j', (area, seconds, shown) => {
  const ticks = (times: number[]) => times.map((time) => time * SECOND)
  const work = new Desk().run('comp.settings', { workArea: ticks(area) })
  work.run('comp.settings', { duration: seconds * SECOND })
  expect(findComp(work.doc, work.compId)!.workArea).toEqual(ticks(shown))
})

describe('layers', () => {
  test('a copy lies before its layer and hangs on the copy of its parent', () => {
    const work = new Desk()
      .run('layer.new.null', { layerId: 'P' })
      .run(...shape('C'))
      .run('layer.parent.set', { layerId: 'C', parentId: 'P' })
      .run('layer.duplicate', { layerIds: ['P', 'C'] })
    // From the top: the copy of C, C, the copy of P, and P itself.
    const [copy, child, parentCopy] = work.layers
    expect(child!.id).toBe('C')
    expect(copy!.parentId).toBe(parentCopy!.id)
    const { uid } = work.property('C', 'transform/position')
    // The uid of a property is found in one layer only, so the copy has got uids of its own.
    expect(work.layers.filter(({ root }) => JSON.stringify(root).includes(uid))).toHaveLength(1)
  })

  test('what hung on a deleted layer stays where it is', () => {
    // C depends on P twice, as its parent and as its matte, and both links have to go. Its numbers
    // return to those it had before, although P is turned by 30 degrees.
    const work = new Desk()
      .run(...shape('C', { position: [300, 200] }))
      .run('layer.new.null', { layerId: 'P', position: [100, 100] })
      .run('prop.set', { layerId: 'P', path: 'transform/rotation', value: 30 })
      .run('layer.parent.set', { layerId: 'C', parentId: 'P' })
      .run('layer.matte.set', { layerId: 'C', matte: { layerId: 'P', mode: 'alpha' } })
      .run('layer.delete', { layerIds: ['P'] })
    expect(work.layer('C')).toMatchObject({ parentId: null, trackMatte: null })
    expect(layerTransformAt(work.layer('C'), 0)).toMatchObject({ position: [300, 200], rotation: 0 })
  })

  test('a locked layer refuses work until it is unlocked', () => {
    const work = new Desk()
      .run(...shape('A'))
      .run('layer.switch', { layerId: 'A', switch: 'locked', value: true })
    expect(work.can('layer.rename', { layerId: 'A', name: 'x' })).toBe('Ebene ist gesperrt')
    work.run('layer.switch', { layerId: 'A', switch: 'locked', value: false })
    work.run('layer.rename', { layerId: 'A', name: 'x' }).run(...shape('B'))
    // B was added later and lies on top until A is moved to index 0.
    expect(names(work.run('layer.reorder', { layerId: 'A', toIndex: 0 }))).toBe('A B')
  })

  test('effects of a layer that says nothing of them can be switched off', () => {
    const work = new Desk().run(...shape('A'))
    // Takes the switch out of the stored text, to get a layer on which it is neither on nor off.
    work.doc = JSON.parse(JSON.stringify(work.doc).replace(',"fx":true', ''))
    expect(work.layer('A').switches.fx).toBeUndefined()
    work.run('layer.switch', { layerId: 'A', switch: 'fx', value: false })
    expect(work.layer('A').switches.fx).toBe(false)
  })

  test('a composition can be shown in another one, but never in itself', () => {
    const work = new Desk()
    const outer = work.compId
    work.run('comp.new', COMP)
    const inner = work.compId
    // The inner composition now lies in the outer one, so the opposite direction would close a
    // circle.
    work.run('layer.new.precomp', { compId: outer, sourceCompId: inner })
    expect(work.can('layer.new.precomp', { compId: inner, sourceCompId: outer })).toMatch('sich nicht selbst')
  })

  test('a composition with a new name is called so where it lies in others, too', () => {
    const work = new Desk()
    const inner = work.compId
    // Each new composition becomes the active one, so A and B land in different compositions that
    // show the same inner one.
    for (const layerId of ['A', 'B'])
      work.run('comp.new', COMP).run('layer.new.precomp', { layerId, sourceCompId: inner })
    // B gets a name of its own and must keep it, while A still bears the name of its composition
    // and follows the change.
    work.run('layer.rename', { layerId: 'B', name: 'Eigener' })
    work.run('comp.settings', { compId: inner, name: 'Logo' })
    expect(work.doc.items.map(({ name, comp }) => [name, ...comp.layers.map((layer) => layer.name)])).toEqual(
      [['Logo'], ['Komposition 2', 'Logo'], ['Komposition 3', 'Eigener']],
    )
  })
})

describe('hanging a layer on another', () => {
  // C isn't hung on P yet; the tests do that themselves, so that they can measure before.
  const parented = (rotation: number, scale: [number, number]) =>
    new Desk()
      .run(...shape('C', { position: [300, 200] }))
      .run('layer.new.null', { layerId: 'P', position: [100, 100] })
      .run('prop.set', { layerId: 'P', path: 'transform/rotation', value: rotation })
      .run('prop.set', { layerId: 'P', path: 'transform/scale', value: scale })
  // A point away from the middle, as the middle alone would show neither a turn nor a mirroring.
  // Rounding takes away small errors of the matrices.
  const corner = (work: Desk) =>
    mat3TransformPoint(layerWorldMatrix({ layers: work.layers }, 'C', 0), [50, 20]).map(Math.round)

  test('keeps its picture and gives the numbers one would write', () => {
    const work = parented(90, [100, 100])
    const before = corner(work)
    work.run('layer.parent.set', { layerId: 'C', parentId: 'P' })
    // C lies 200 to the right of P and 100 below it. Seen from a parent that is turned by 90
    // degrees this is 100 and -200, and -90 undoes the turn.
    const placed = { position: [100, -200], rotation: -90, scale: [100, 100] }
    expect(layerTransformAt(work.layer('C'), 0)).toMatchObject(placed)
    expect(corner(work)).toEqual(before)
  })

  test('keeps its picture under a mirrored parent, without half a turn', () => {
    const work = parented(20, [-200, 200])
    const before = corner(work)
    work.run('layer.parent.set', { layerId: 'C', parentId: 'P' })
    // C already hangs on P here, so P can't hang on C.
    expect(work.can('layer.parent.set', { layerId: 'P', parentId: 'C' })).toBe('Zirkuläre Verknüpfung')
    // Letting go again has to undo the mirroring of the parent as well, so the corner is measured
    // after the way there and back.
    work.run('layer.parent.set', { layerId: 'C', parentId: null })
    expect(corner(work)).toEqual(before)
  })

  test('stays upright while it is scaled to nothing, as what pops in', () => {
    // A matrix scaled to 0 holds no angle any more. The rotation has to come from the numbers
    // instead: 30 minus the 90 of the parent gives -60.
    const work = parented(90, [100, 100])
      .run('prop.set', { layerId: 'C', path: 'transform/rotation', value: 30 })
      .run('prop.set', { layerId: 'C', path: 'transform/scale', value: [0, 0] })
      .run('layer.parent.set', { layerId: 'C', parentId: 'P' })
    expect(layerTransformAt(work.layer('C'), 0)).toMatchObject({ rotation: -60, scale: [0, 0] })
  })

  test.each([
    ['layer.parent.set', { layerId: 'C', parentId: null }, 'scale', [0, 0], [100, 100]],
    ['layer.delete', { layerIds: ['P'] }, 'scale', [0, 0], [100, 100]],
    ['layer.delete', { layerIds: ['P'] }, 'position', [-900, 100], [100, 100]],
  ])('stays where it is seen when %s %o lets it go before the %s of its parent brings it in', (...row) => {
    // What is left of each row are the two values of the parent, set at 0 and at 1 second.
    const [command, params, name, ...way] = row
    const work = parented(0, [100, 100]).run('layer.parent.set', { layerId: 'C', parentId: 'P' })
    const keys = way.map((v, second) => ({ t: second * SECOND, v }))
    // At 0.04 s the parent is still tiny or far outside. Working in its place at that moment would
    // fix C there, so C has to take the place it has once the parent has arrived.
    work
      .run('prop.setKeys', { layerId: 'P', path: `transform/${name}`, keys })
      .at(0.04)
      .run(command, params)
    expect(layerTransformAt(work.layer('C'), 0)).toMatchObject({ position: [300, 200], scale: [100, 100] })
  })

  test('takes its keys along, and refuses a parent without a size', () => {
    // The first key lies at 0 with the value [300, 200] and is converted like a plain value.
    const work = parented(90, [100, 100]).run('prop.toggleAnimated', {
      layerId: 'C',
      path: 'transform/position',
    })
    work.run('layer.parent.set', { layerId: 'C', parentId: 'P' })
    expect(work.property('C', 'transform/position').keys).toMatchObject([{ t: 0, v: [100, -200] }])
    // A parent with a width of 0 can't be inverted, so there are no numbers that would keep C in
    // place.
    expect(parented(0, [0, 100]).can('layer.parent.set', { layerId: 'C', parentId: 'P' })).toMatch(
      'keine gültige',
    )
  })
})

describe('times of layers', () => {
  const span = (work: Desk, id: string) => {
    const { inPoint, outPoint } = work.layer(id)
    return [inPoint / SECOND, outPoint / SECOND]
  }
  const three = () => {
    // Each of the three layers lasts from second 1 to second 3.
    const work = new Desk()
    for (const id of ['A', 'B', 'C'])
      work.run(...shape(id)).run('layer.timing', { layerId: id, inPoint: SECOND, outPoint: 3 * SECOND })
    return work
  }

  test('one after the other, in the order of the selection', () => {
    // 15 frames are half a second. C stays where it is, A begins at 3 - 0.5 = 2.5 and B at 4.5 -
    // 0.5 = 4; the order of the ids counts, not that of the layers.
    const work = three().run('layer.sequence', { layerIds: ['C', 'A', 'B'], mode: 'end', overlapFrames: 15 })
    expect(['C', 'A', 'B'].map((id) => span(work, id))).toEqual([
      [1, 3],
      [2.5, 4.5],
      [4, 6],
    ])
    expect(work.can('layer.sequence', { layerIds: ['A'] })).toBe('Mindestens zwei Ebenen auswählen')
  })

  test('moving a layer moves its keys', () => {
    const work = three().run('prop.toggleAnimated', { layerId: 'A', path: 'transform/opacity', t: SECOND })
    work.run('layer.shift', { layerId: 'A', delta: frameToTicks(3, COMP.fps) })
    expect(work.property('A', 'transform/opacity').keys[0]!.t).toBe(SECOND + frameToTicks(3, COMP.fps))
  })

  test('a drag at the edge stretches the layer it began with, and back again it is that layer', () => {
    const work = three()
    const from = work.layer('A')
    // The layer as it was when the drag began goes along each time, so the percentages don't
    // multiply. With the end fixed at 3, 150 % of 2 seconds begins at 0 and 50 % at 2.
    const drag = (stretch: number) =>
      work.run('layer.stretch', { layerIds: ['A'], stretch, anchor: 'out', from })
    expect(span(drag(150), 'A')).toEqual([0, 3])
    expect(span(drag(50), 'A')).toEqual([2, 3])
    expect(drag(100).layer('A')).toEqual(from)
    // After another change the remembered layer is out of date, and using it would undo the new
    // name.
    work.run('layer.rename', { layerId: 'A', name: 'neu' })
    expect(work.can('layer.stretch', { layerIds: ['A'], stretch: 50, from })).toMatch('inzwischen geändert')
  })

  test('a text is called by its first words, without half an emoji', () => {
    // Each emoji takes two units of a string. A cut after 39 units would split the first one, so
    // the name stops after the 38 letters.
    const content = `${'a'.repeat(38)}👍👍`
    const { name } = new Desk().run('layer.new.text', { layerId: 'T', text: { content } }).layer('T')
    expect(name).toBe(`${'a'.repeat(38)}…`)
  })

  test('a reversed layer keeps its place', () => {
    expect(span(three().run('layer.reverse', { layerIds: ['A'] }), 'A')).toEqual([1, 3])
  })

  test.each([
    ['in', [1, 2]],
    ['time', [1.5, 2.5]],
    ['out', [2, 3]],
  ])('a layer that is turned by its stretch stays at what is fixed: %s', (anchor, expected) => {
    // The playhead at 2 s is the fixed point for 'time'. Half the length is 1 second, which lies
    // around 2 as 1.5 to 2.5.
    const work = three().at(2)
    const set = (stretch: number) =>
      span(work.run('layer.stretch', { layerIds: ['A'], stretch, anchor }), 'A')
    // The sign only turns the direction, so -50 and 50 cover the same time. A stretch of 100
    // brings back the full length, as the values are absolute and not applied on top of each
    // other.
    expect([set(-50), set(50), set(100)]).toEqual([expected, expected, [1, 3]])
  })
})

test('precomposing puts the chosen layers into a composition of their own, and nothing moves', () => {
  const work = new Desk()
    .run(...shape('A', { position: [10, 10] }))
    .run(...shape('B', { position: [50, 60] }))
    .run(...shape('C'))
    .run('layer.parent.set', { layerId: 'A', parentId: 'B' })
    .run('layer.matte.set', { layerId: 'A', matte: { layerId: 'C', mode: 'alpha' } })
  // C is the matte of A, and a matte can't be in another composition than the layer that uses it.
  expect(work.can('layer.precompose', { layerIds: ['C'] })).toBe('Spurmatte verweist über die Auswahl hinaus')
  work.run('layer.precompose', { layerIds: ['B'] })
  const [, made] = work.doc.items
  // The outer composition stays active, and the new one is just added to the list.
  expect([made!.name, work.doc.settings.activeCompId]).toEqual(['Vorkomposition 1', work.doc.items[0]!.id])
  expect(findComp(work.doc, made!.id)!.layers.map(({ id }) => id)).toEqual(['B'])
  // The new layer takes the place of B, between C on top and A below.
  expect(work.layers.map(({ kind }) => kind)).toEqual(['shape', 'precomp', 'shape'])
  // The parent of A now lies in the other composition, so the link is cut and its place is worked
  // into A.
  expect(work.layer('A').parentId).toBeNull()
  expect(layerTransformAt(work.layer('A'), 0).position).toEqual([10, 10])
})

test('titles that fly in on another layer still do, precomposed with one that hangs on nothing', () => {
  const way = { layerId: 'hand', path: 'transform/position' }
  // A hangs on the hand and B on A, while C hangs on nothing. The hand turns, moves and grows and
  // itself hangs on the arm, so no single parent of the new layer would suit all three.
  const work = new Desk()
    .run('layer.new.null', { layerId: 'hand' })
    .run('layer.new.null', { layerId: 'arm' })
    .run('layer.parent.set', { layerId: 'hand', parentId: 'arm' })
    .run(...shape('A', { position: [400, 300] }))
    .run(...shape('B', { position: [700, 300] }))
    .run(...shape('C'))
    .run('layer.parent.set', { layerId: 'A', parentId: 'hand' })
    .run('layer.parent.set', { layerId: 'B', parentId: 'A' })
    .run('prop.toggleAnimated', { layerId: 'hand', path: 'transform/rotation' })
    .run('prop.toggleAnimated', way)
    .at(4)
    .run('prop.set', { layerId: 'hand', path: 'transform/rotation', value: 90 })
    .run('prop.set', { ...way, value: [960, 540] })
    .run('prop.set', { ...way, value: [-2000, 540], t: 0 })
    .run('prop.toggleAnimated', { layerId: 'hand', path: 'transform/scale' })
    .run('prop.set', { layerId: 'hand', path: 'transform/scale', value: [5, 5], t: 0 })
  // Measured at the first key, between the keys and at the last one, so a movement that was fixed
  // at one moment would be noticed.
  const ways = (comp: GraphicCompBody) =>
    [0, 1, 4].flatMap((seconds) => ['A', 'B', 'C'].map((id) => layerWorldMatrix(comp, id, seconds * SECOND)))
  const before = ways(work.doc.items[0]!.comp)
  work.at(0).run('layer.precompose', { layerIds: ['A', 'B', 'C'] })
  expect(ways(work.doc.items[1]!.comp)).toEqual(before)
  // The new layer hangs on nothing, so the movement must be found inside it. The arm and the hand
  // stay outside with their link.
  expect(work.layers.map(({ kind, parentId }) => [kind, parentId])).toEqual([
    ['precomp', null],
    ['null', null],
    ['null', expect.any(String)],
  ])
})

test('a title flies on with a layer that is precomposed without it, also by way of one that stays', () => {
  // The title hangs on the card and the card on the hand, but only the two ends of this chain are
  // precomposed.
  const work = new Desk()
    .run('layer.new.null', { layerId: 'hand' })
    .run(...shape('card'))
    .run(...shape('title', { position: [400, 300] }))
    .run('layer.parent.set', { layerId: 'card', parentId: 'hand' })
    .run('layer.parent.set', { layerId: 'title', parentId: 'card' })
    .run('prop.toggleAnimated', { layerId: 'hand', path: 'transform/rotation' })
    .at(4)
    .run('prop.set', { layerId: 'hand', path: 'transform/rotation', value: 90 })
  // The composition is given by its index, since the title is in the first one before and in the
  // second one after.
  const way = (comp: number, id: string) =>
    [0, 1, 4].map((seconds) => layerWorldMatrix(work.doc.items[comp]!.comp, id, seconds * SECOND))
  const before = [way(0, 'title'), way(0, 'card')]
  work.run('layer.precompose', { layerIds: ['hand', 'title'] })
  // The chain is cut on both sides: the title loses the card, and the card loses the hand. Both
  // must still turn as before.
  expect([way(1, 'title'), way(0, 'card')]).toEqual(before)
})

test('a new layer takes no name that another one has', () => {
  const work = new Desk()
  const add = () => work.run('layer.new.shape', { shape: { type: 'rect' } })
  // The second call of add runs before the deletion, so layers[1] is the older of two shapes. Only
  // number 2 is left, and a name made by counting the layers would be taken already.
  add().run('layer.delete', { layerIds: [add().layers[1]!.id] })
  expect(add().layers.map(({ name }) => name)).toEqual(['Rechteck 3', 'Rechteck 2'])
})
