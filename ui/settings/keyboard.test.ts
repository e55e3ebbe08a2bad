import { afterEach, expect, test } from 'vitest'
import { takeLayout } from './keyboard'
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
  expect(shortcutLabel(keys)).toBe(us)
  takeLayout(GERMAN)
  expect(shortcutLabel(keys)).toBe(german)
})
