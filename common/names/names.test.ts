import { expect, test } from 'vitest'
import { firstFreeName, sanitizeName, validateProjectName } from '.'

test.each([
  ['Urlaub 2026', null],
  ['a..b', null],
  ['x'.repeat(255), null],
  ['', /leer/],
  [' a:b', /Ungültige Zeichen/],
  ['..', /nur aus Punkten/],
  ['Urlaub ', /Leerzeichen/],
  ['x'.repeat(256), /zu lang/],
  ['.Urlaub', /mit einem Punkt/],
  ['a__pending_delete_b', /reserviert/],
])('name %j', (name, error) => {
  const check = validateProjectName(name)
  if (error === null) expect(check).toEqual({ valid: true })
  else expect(check).toEqual({ valid: false, error: expect.stringMatching(error) })
})

test.each([
  ['a/b:c', 'a b c'],
  ['  Film . . ', 'Film'],
  ['\u0001\u0002', 'KI-Projekt'],
  ['con', 'KI-Projekt'],
  [undefined, 'KI-Projekt'],
  [`${'x'.repeat(79)} yyy`, 'x'.repeat(79)],
  [`${'x'.repeat(79)}.yyy`, 'x'.repeat(79)],
  ['.versteckt', 'versteckt'],
])('%j becomes %j', (raw, name) => expect(sanitizeName(raw)).toBe(name))

test('the first free name counts on behind taken ones and ends with a last resort', () => {
  const taken = new Set(['Clip.mp4', 'Clip (1).mp4'])
  expect(firstFreeName('Clip', (name) => taken.has(name), { from: 1, extension: '.mp4' })).toBe(
    'Clip (2).mp4',
  )
  expect(firstFreeName('Clip', () => true, { lastResort: 'ab12' })).toBe('Clip (ab12)')
})
