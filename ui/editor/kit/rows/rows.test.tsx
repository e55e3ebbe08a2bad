import { expect, test } from 'vitest'
import type { KeyframeMap } from '@/common/project'
import { hexToHsv, hsvToHex } from '../pickers/hsv'
import { isKeyedAt, neighbourKeyframes } from './keyframes'
import { linkExpression } from './links'
import { matchesSearch } from './search'

const keyframes = { scale: [{ time: 1.04, value: 1 }] } as KeyframeMap

test('a keyframe beside the playhead is at it, and the next one too when a step leads there', () => {
  expect(isKeyedAt(keyframes, 'scale', 1)).toBe(true)
  expect(neighbourKeyframes(keyframes, 'scale', 1)).toEqual({ previous: null, next: 1.04 })
  expect(isKeyedAt(keyframes, 'scale', 0.98)).toBe(false)
  expect(neighbourKeyframes(keyframes, 'scale', 1.035)).toEqual({ previous: null, next: null })
  expect(isKeyedAt(undefined, 'scale', 1)).toBe(false)
})

test('a linked layer is named as text, whatever its title holds', () => {
  const reader = { clipId: 'a', propName: 'posX' }
  const code = (read: { clipId: string; propName: string }, name: string) =>
    linkExpression(reader, read, name).params?.__customCode
  expect(code({ clipId: 'a', propName: 'scale' }, 'x')).toBe('thisLayer.transform.scale.value[0] - value')
  expect(code({ clipId: 'b', propName: 'scale' }, '") + evil("')).toBe(
    'thisComp.layer("\\") + evil(\\"").transform.scale.value[0] - value',
  )
})

test('a section is found by its title, its other names and the words inside', () => {
  const content = (
    <div>
      <input placeholder="Radius" />
    </div>
  )
  expect(matchesSearch('drehung', 'Transform', null)).toBe(true)
  expect(matchesSearch(' RADIUS ', 'Weich', content)).toBe(true)
  expect(matchesSearch('xyz', 'Weich', content)).toBe(false)
  expect(matchesSearch('', 'Weich', null)).toBe(true)
})

test.each([
  ['#ffffff', { h: 0, s: 0, v: 1 }],
  ['#00ff00', { h: 120, s: 1, v: 1 }],
  ['#800040', { h: 330, s: 1, v: 128 / 255 }],
])('the colour %s is %j and back', (hex, hsv) => {
  expect(hexToHsv(hex)).toEqual(hsv)
  expect(hsvToHex(hsv.h, hsv.s, hsv.v)).toBe(hex)
})
