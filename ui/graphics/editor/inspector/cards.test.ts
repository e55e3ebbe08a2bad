/*
 * Checks the logic behind the inspector without rendering it: which effects several layers share,
 * how one part of a value is set on all of them, which lines a layer offers, and where a dropped
 * card ends up. A Desk runs the commands on a document, and the layers are read from it again
 * after each change.
 */
import { expect, test } from 'vitest'
import { Desk, SECOND } from '@/common/graphics/testing'
import { setOnTargets } from '../properties'
import { cardIndexAfterDrop, layerStyleSections, sharedEffectCards } from './effects/cards'
import { maskLines, shapeForm } from './layer/sections'

test('layers share the effects that all of them have, each the one at the same place', () => {
  const desk = new Desk().run('layer.new.solid', { layerId: 'a' }).run('layer.new.solid', { layerId: 'b' })
  const add = (layerId: string, effectId: string, instanceId: string) =>
    desk.run('effect.add', { layerIds: [layerId], effectId, instanceId })
  add('a', 'gaussianBlur', 'a1')
  add('a', 'brightness', 'a2')
  add('a', 'gaussianBlur', 'a3')
  add('b', 'gaussianBlur', 'b1')
  const cards = sharedEffectCards([desk.layer('a'), desk.layer('b')])
  // Layer a has two blurs and b has one, so only the first blur finds a partner, and the
  // brightness finds none.
  expect(cards.map(({ targets }) => targets.map(({ instanceId }) => instanceId))).toEqual([['a1', 'b1']])
  add('b', 'gaussianBlur', 'b2')
  // The second blur of b now pairs with the second of a, as the card at index 1.
  expect(sharedEffectCards([desk.layer('a'), desk.layer('b')])[1]!.targets[1]!.instanceId).toBe('b2')
  expect(sharedEffectCards([desk.layer('a')])).toHaveLength(3)

  // A copy keeps the ids of its effects.
  desk.run('layer.duplicate', { layerIds: ['a'] })
  const copy = desk.layers.find(({ id }) => id !== 'a' && id !== 'b')!.id
  desk.run('effect.remove', { layerId: copy, instanceIds: ['a1'] })
  const shared = sharedEffectCards([desk.layer('a'), desk.layer(copy)])
  // Equal ids go before equal places here. By place, the copy's remaining blur a3 would have been
  // paired with a1.
  expect(shared.map(({ instanceId }) => instanceId)).toEqual(['a2', 'a3'])
})

test('one part of a list changes alike on all layers, their other parts stay', () => {
  const desk = new Desk()
    .run('layer.new.null', { layerId: 'a', position: [1, 2] })
    .run('layer.new.null', { layerId: 'b', position: [3, 4] })
  const path = 'transform/position'
  const set = setOnTargets(
    desk.compId,
    [
      { layerId: 'a', path },
      { layerId: 'b', path },
    ],
    (id, params) => void desk.run(id, params),
    () => desk.doc,
  )
  // The full list is the value as it looks on the first layer. With dim 0 only the 9 is written,
  // so b goes from [3, 4] to [9, 4] and not to [9, 2].
  set([9, 2], 'key', { dim: 0, dimValue: 9 })
  expect(['a', 'b'].map((id) => desk.property(id, path).value)).toEqual([
    [9, 2],
    [9, 4],
  ])
})

test('the form of a layer shows what its kind has', () => {
  const desk = new Desk().run('layer.new.shape', { layerId: 'a', shape: { type: 'ellipse' } }).at(SECOND)
  // The first section has no heading and one line for the ellipse; fill and stroke follow as
  // sections of their own.
  expect(shapeForm(desk.layer('a')).map(({ heading, lines }) => [heading, lines.length])).toEqual([
    [undefined, 1],
    ['Fläche', 2],
    ['Kontur', 4],
  ])
  const square = [0, 0, 10, 10]
  const path = {
    vertices: [square.slice(0, 2), [10, 0], square.slice(2)],
    inTangents: Array(3).fill([0, 0]),
    outTangents: Array(3).fill([0, 0]),
    closed: true,
  }
  desk.run('mask.add', { layerId: 'a', path })
  // Masks are found by matchName among the children of the root, and maskLines below takes the
  // matchName of a single mask in the same way.
  const masks = desk.layer('a').root.children.find(({ matchName }) => matchName === 'masks') as never as {
    children: { matchName: string }[]
  }
  expect(maskLines(desk.layer('a'), masks.children[0]!.matchName).map(({ name }) => name)).toEqual([
    'Modus',
    'Umgekehrt',
    'Weiche Kante',
    'Deckkraft',
    'Ausweitung',
  ])
  expect(layerStyleSections(desk.layer('a'))).toHaveLength(9)
  desk.run('layer.new.null', { layerId: 'n' })
  // A null object draws nothing, so it is offered no layer styles.
  expect(layerStyleSections(desk.layer('n'))).toEqual([])
})

test.each([
  [0, 1, true, 1],
  [0, 1, false, null],
  [1, 1, false, null],
  [2, 0, false, 0],
])('card %d dropped on %d (below its middle: %s) moves to %s', (from, to, after, index) => {
  // The index counts after the card has been taken out. Card 0 dropped below card 1 would be at 2
  // and moves up to 1; dropped above card 1, it is where it was, which gives null.
  expect(cardIndexAfterDrop(from, to, after)).toBe(index)
})
