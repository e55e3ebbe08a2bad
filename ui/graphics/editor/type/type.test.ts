/*
 * Checks with a small document how shared values are formed and which texts the panels show as
 * layers get locked.
 */
import { expect, test } from 'vitest'
import { textStyleAt } from '@/common/graphics'
import { Desk } from '@/common/graphics/testing'
import { sharedStyle, textSelection } from './targets'

test('several texts show what they have in common; locked ones only when all are', () => {
  const desk = new Desk()
    .run('layer.new.text', { layerId: 'a', text: { content: 'A', size: 40 } })
    .run('layer.new.text', { layerId: 'b', text: { content: 'B', size: 60 } })
    .run('layer.new.shape', { layerId: 'c', shape: { type: 'rect' } })
  // The sizes 40 and 60 differ; neither text was given a colour, so both have the same one.
  const style = sharedStyle(desk.layers.filter(({ kind }) => kind === 'text').map((l) => textStyleAt(l, 0)))
  expect([style.size.mixed, style.color]).toEqual([true, { value: '#ffffff', mixed: false }])
  const shown = () => textSelection(desk.layers).shown.map(({ id }) => id)
  // The later layer comes first, and the shape is left out.
  expect(shown()).toEqual(['b', 'a'])
  desk.run('layer.switch', { layerId: 'a', switch: 'locked', value: true })
  expect(shown()).toEqual(['b'])
  desk.run('layer.switch', { layerId: 'b', switch: 'locked', value: true })
  // With no editable text left, the locked ones return.
  expect(shown()).toEqual(['b', 'a'])
})
