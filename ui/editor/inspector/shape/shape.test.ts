import { expect, test } from 'vitest'
import { propsWith, valueAtPath } from '@/common/project'
import { movedTo, operatorOrderOf, renamedKeyframes, withoutEffect } from './shapeEdits'

test('a value deep inside of a shape is set without touching its neighbours', () => {
  const props = { stroke: { color: '#fff', width: 2 }, 'stroke.width': 9 }
  const change = propsWith(props, 'stroke.width', 5)
  expect(change).toEqual({ stroke: { color: '#fff', width: 5 }, 'stroke.width': undefined })
  expect(propsWith({}, 'repeater.copies', 3)).toEqual({ repeater: { copies: 3 } })
  expect(propsWith(props, 'stroke', null)).toEqual({ stroke: null })
  expect(valueAtPath({ a: null }, 'a.b')).toBeUndefined()
})

test('operators take the place of the one they are dropped on', () => {
  const order = operatorOrderOf(['repeater', 'unknown'])
  expect(order).toEqual(['repeater', 'trimPaths', 'mergePaths'])
  expect(movedTo(order, 'mergePaths', 'repeater')).toEqual(['mergePaths', 'repeater', 'trimPaths'])
})

test('keyframes stay with their effect when one before it is removed', () => {
  const keyframes = { 'effects.0.blur': [], 'effects.1.radius': [], 'effects.2.width': [], rotation: [] }
  expect(Object.keys(renamedKeyframes(keyframes, withoutEffect(1)))).toEqual([
    'effects.0.blur',
    'effects.1.width',
    'rotation',
  ])
})
