/*
 * Runs the property and mask commands on a small document and looks at the resulting properties or
 * at the verdict of `can`. Each test starts from a desk of its own, whose `run` calls build on one
 * another through `work.doc`. Some tests put a state into that document directly, such as a
 * missing field, linked copies or an expression. Comparisons of documents with `toBe` are about
 * identity: a command that changes nothing has to hand back the same object.
 */
import { describe, expect, test } from 'vitest'
import { frameToTicks } from '@/common/time'
import { findGroup, updatePropertyAt } from '../model/tree'
import { linkCopy, makeShapeItem, newShapeItemId, updateItemList, withContents } from '../shapes'
import { COMP, Desk, SECOND } from '../testing'
import { updateLayer } from './updates'

/**
 * The ids inside the shape follow from the layer id "A", which is why paths can be written out
 * here.
 */
const FILL = 'contents/sh_A_g/items/sh_A_f'

/** A rectangle "A" and a text "T". */
const desk = () =>
  new Desk()
    .run('layer.new.shape', { layerId: 'A', shape: { type: 'rect' }, size: [100, 50] })
    .run('layer.new.text', { layerId: 'T', text: { content: 'Größe' } })

describe('setting a property', () => {
  test('writes the value, and a key on the nearest frame once it is animated', () => {
    const work = desk().run('prop.set', { layerId: 'A', path: 'transform/opacity', value: 40, t: SECOND })
    expect(work.property('A', 'transform/opacity')).toMatchObject({ value: 40, keys: [] })
    work.run('prop.toggleAnimated', { layerId: 'A', path: 'transform/opacity' })
    // Lies between two frames on purpose: 9.6 has to end up as a key on frame 10. The key at 0
    // comes from switching the animation on, with the 40 set before.
    const almostTen = frameToTicks(9.6, COMP.fps)
    work.run('prop.set', { layerId: 'A', path: 'transform/opacity', value: 80, t: almostTen })
    const { keys } = work.property('A', 'transform/opacity')
    expect(keys.map(({ t, v }) => [t, v])).toEqual([
      [0, 40],
      [frameToTicks(10, COMP.fps), 80],
    ])
    // Switching off keeps what is seen at the view's time, here the 80 of the last key, and not
    // the older static 40.
    work.at(1).run('prop.toggleAnimated', { layerId: 'A', path: 'transform/opacity' })
    expect(work.property('A', 'transform/opacity')).toMatchObject({ value: 80, keys: [] })
  })

  // The key set on frame 16 is off the grid once the rate is 25. Writing on frame 13 must take its
  // place: two keys are left, not three, and the second sits exactly on the new frame.
  test('changes the key that counts for a frame, also where it lies between frames', () => {
    const way = { layerId: 'A', path: 'transform/opacity' }
    const work = desk().run('prop.toggleAnimated', way)
    work.run('prop.set', { ...way, value: 40, t: frameToTicks(16, COMP.fps) })
    const fps = { num: 25, den: 1 }
    work.run('comp.settings', { fps }).run('prop.set', { ...way, value: 80, t: frameToTicks(13, fps) })
    const { keys } = work.property('A', 'transform/opacity')
    expect(keys.map(({ t, v }) => [t, v])).toEqual([
      [0, 100],
      [frameToTicks(13, fps), 80],
    ])
  })

  test('finds it by its uid or its place as well, and gives the same document for the same value', () => {
    const work = desk()
    const { uid } = work.property('A', `${FILL}/color`)
    work.run('prop.set', { layerId: 'A', path: `@${uid}`, value: '#123456' })
    expect(work.property('A', `${FILL}/color`).value).toBe('#123456')
    // The same value once more must not even produce a new document object.
    const before = work.doc
    expect(work.run('prop.set', { layerId: 'A', path: `@${uid}`, value: '#123456' }).doc).toBe(before)
  })

  test('makes the field of an older text that has none, but only for another value', () => {
    const work = desk()
    // Takes a field out of the text group, as in a document that never stored it. The group is put
    // back at index 1, so this relies on text being the second child of the root.
    const strip = (path: string) =>
      updateLayer(work.doc, work.compId, 'T', (layer) => {
        const text = findGroup(layer.root, 'text')!
        const children = text.children.filter(({ matchName }) => matchName !== path)
        const root = { ...layer.root, children: layer.root.children.with(1, { ...text, children }) }
        return { ...layer, root }
      })
    work.doc = strip('tracking')
    const before = work.doc
    // 0 is what the layer shows without the field, so nothing may be written.
    expect(work.run('prop.set', { layerId: 'T', path: 'text/tracking', value: 0 }).doc).toBe(before)
    work.run('prop.set', { layerId: 'T', path: 'text/tracking', value: 20 })
    // The uid is made of layer id and path, so it can be foretold for a field that is created on
    // the way.
    expect(work.property('T', 'text/tracking')).toMatchObject({ uid: 'T:text/tracking', value: 20 })
  })

  test('changes linked copies of a shape with it', () => {
    const work = desk()
    const copies = [newShapeItemId(), newShapeItemId()]
    work.doc = updateLayer(work.doc, work.compId, 'A', (layer) => {
      const contents = findGroup(layer.root, 'contents')!
      // Two more fills in the same group, both linked to the fill at index 2, which is the one
      // that `FILL` addresses.
      const next = updateItemList(contents, ['sh_A_g'], (items) => [
        ...items,
        ...copies.map((id) => linkCopy(makeShapeItem('fill', { id }), items[2]!)),
      ])
      return withContents(layer, next)
    })
    const colors = () =>
      copies.map((id) => work.property('A', `contents/sh_A_g/items/${id}/color`).value).join()
    work.run('prop.set', { layerId: 'A', path: `${FILL}/color`, value: '#00ff00' })
    expect(colors()).toBe('#00ff00,#00ff00')
    // Links work in both directions: a change of one copy reaches the original and the other copy.
    work.run('prop.set', { layerId: 'A', path: `contents/sh_A_g/items/${copies[0]}/color`, value: '#0000ff' })
    expect([work.property('A', `${FILL}/color`).value, colors()]).toEqual(['#0000ff', '#0000ff,#0000ff'])
  })

  // The last column is the whole answer of `can`: true, or the reason shown to people. A wrong
  // number of components, NaN, numbers out of range and unknown options share one reason. The
  // final row addresses the kind by places instead of names and must meet the same refusal as the
  // row before it.
  test.each<[path: string, value: unknown, reason: string | true]>([
    ['transform/position', [1, 2], true],
    ['transform/position', [1], 'Ungültiger Wert'],
    ['transform/position', [1, Number.NaN], 'Ungültiger Wert'],
    ['transform', 1, 'Eigenschaft nicht gefunden'],
    ['contents/sh_A_g/items/sh_A_s/size', [10, -1], 'Ungültiger Wert'],
    ['contents/sh_A_g/items/sh_A_k/cap', 'pointed', 'Ungültiger Wert'],
    ['contents/sh_A_g/items/sh_A_k/dashes', '[4, 2]', true],
    ['contents/sh_A_g/transform/opacity', -1, 'Ungültiger Wert'],
    ['contents/sh_A_g/items/sh_A_s/_enabled', 2, 'Ungültiger Wert'],
    ['contents/sh_A_g/items/sh_A_s/_kind', 'star', 'Die Art des Inhalts kann nicht geändert werden'],
    ['contents/#1/#1', 'star', 'Die Art des Inhalts kann nicht geändert werden'],
  ])('%s to %j: %s', (path, value, reason) => {
    expect(desk().can('prop.set', { layerId: 'A', path, value })).toBe(reason)
  })

  test('refuses an id of a key that exists elsewhere, and animation where there is none', () => {
    // The key "K" is on layer "A", yet the id is refused on "T": ids of keys are unique beyond
    // their own property and layer.
    const work = desk().run('prop.toggleAnimated', { layerId: 'A', path: 'transform/opacity', keyId: 'K' })
    const toggle = (params: object) => work.can('prop.toggleAnimated', { layerId: 'T', ...params })
    expect(toggle({ path: 'transform/opacity', keyId: 'K' })).toBe('Ungültiger Wert')
    expect(toggle({ path: 'text/align' })).toBe('Diese Eigenschaft kann nicht animiert werden')
  })
})

test('values of keys are set by their ids, and all of the ids must be there', () => {
  const address = { layerId: 'A', path: 'transform/rotation' }
  const work = desk().run('prop.toggleAnimated', { ...address, keyId: 'K' })
  // Both entries are wrong, "x" as a value and "L" as an id. The answer names the missing key
  // because ids are checked before values.
  expect(work.can('prop.setKeyValues', { ...address, values: { K: 'x', L: 1 } })).toBe(
    'Keyframe nicht gefunden',
  )
  work.run('prop.setKeyValues', { ...address, values: { K: 45 } })
  expect(work.property('A', 'transform/rotation').keys).toMatchObject([{ id: 'K', v: 45 }])
})

test('masks are numbered, changed by fields and deleted', () => {
  const path = { vertices: [[0, 0]], inTangents: [[0, 0]], outTangents: [[0, 0]], closed: true }
  const work = desk()
  for (let count = 0; count < 3; count++) work.run('mask.add', { layerId: 'A', path })
  // A function, since each command leaves a new document and an array read earlier would be out of
  // date.
  const masks = () => findGroup(work.layer('A').root, 'masks')!.children
  expect(masks()[2]!.name).toBe('Maske 3')
  // Commands address a mask by its `matchName`, not by its number or name.
  const maskId = masks()[2]!.matchName
  const change = (patch: object) => ({ layerId: 'A', maskId, patch })
  expect(work.can('mask.update', change({ color: '#fff' }))).toBe('Ungültiger Wert')
  work.run('mask.update', change({ inverted: true, feather: 4 }))
  // The patch takes a boolean, but the property holds it as the number 1.
  expect(work.property('A', `masks/${maskId}/inverted`).value).toBe(1)
  work.run('mask.delete', { layerId: 'A', maskId })
  expect(masks()).toHaveLength(2)
  expect(work.can('mask.delete', { layerId: 'A', maskId })).toBe('Maske nicht gefunden')
})

test('a value without keys keeps an expression that somebody wrote', () => {
  const expression = { src: 'wiggle(1, 2)', enabled: true }
  const work = desk()
  // Put into the document directly, so that the test depends on `prop.set` alone. Only the value
  // may change; the rest of the leaf has to survive.
  work.doc = updateLayer(work.doc, work.compId, 'A', (layer) =>
    updatePropertyAt(layer, 'transform/rotation', (leaf) => ({ ...leaf, expression })),
  )
  work.run('prop.set', { layerId: 'A', path: 'transform/rotation', value: 3 })
  expect(work.property('A', 'transform/rotation')).toMatchObject({ value: 3, expression })
})
