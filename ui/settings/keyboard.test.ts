/*
 * Checks how bindings are labelled and compared once the keyboard's layout is known. That layout
 * is state of the module, so each test sets it through `takeLayout` and the hook empties it
 * afterwards.
 */
import { afterEach, expect, test } from 'vitest'
import { meetOnKeyboard, takeLayout } from './keyboard'
import { shortcutLabel } from './shortcutLabel'

const GERMAN = new Map([
  ['BracketLeft', 'ü'],
  ['BracketRight', '+'],
  ['Semicolon', 'ö'],
  ['Quote', 'ä'],
  ['Comma', ','],
  ['Equal', "'"],
  ['Slash', '-'],
  ['KeyY', 'z'],
  ['KeyZ', 'y'],
])

afterEach(() => takeLayout(new Map()))

test.each([
  ['[', 'Ü', '['],
  [']', 'Plus', ']'],
  [';', 'Ö', ';'],
  ["'", 'Ä', "'"],
  [',', ',', ','],
  ['Ctrl+-', 'Strg+-', 'Strg+-'],
  ['Ctrl+Z', 'Strg+Z', 'Strg+Z'],
  ['Home', 'Pos1', 'Pos1'],
])('%s is pressed as %s on a German keyboard, as %s on a US one', (keys, german, us) => {
  // The US label must be read first, while no layout is set.
  expect(shortcutLabel(keys)).toBe(us)
  takeLayout(GERMAN)
  expect(shortcutLabel(keys)).toBe(german)
})

// `-` stands in the place of `/`, so the two meet. `z` stands in the place of `y` and `y` in that
// of `z`, so those share none.
test.each([
  ['ö', ';', true],
  ['Strg+Ü', 'Ctrl+[', true],
  ['+', ']', true],
  ['z', 'y', false],
  ['-', '/', true],
  ['ö', 'Shift+;', false],
])('on a German keyboard, %s and %s are one key: %s', (a, b, isOne) => {
  takeLayout(GERMAN)
  expect(meetOnKeyboard(a, b)).toBe(isOne)
})
