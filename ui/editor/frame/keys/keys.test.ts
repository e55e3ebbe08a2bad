import { beforeAll, expect, test } from 'vitest'
import { registerBuiltInCommands } from '@/ui/editor/commands'
import { DEFAULT_SHORTCUTS, SHORTCUT_ALTERNATES } from '@/ui/settings'
import { buildShortcutBindings, isPassThroughKey, matchShortcutCommand } from './bindings'

beforeAll(registerBuiltInCommands)

const press = (key: string, held: Partial<KeyboardEvent> = {}) => ({
  key,
  code: '',
  ctrlKey: false,
  metaKey: false,
  altKey: false,
  shiftKey: false,
  ...held,
})
const bindings = buildShortcutBindings({ ...DEFAULT_SHORTCUTS }, SHORTCUT_ALTERNATES)

test.each([
  ['Space plays', press(' '), null, 'playback.play'],
  ['Space plays the source while that has the focus', press(' '), 'source', 'source.play'],
  ['the source leaves other keys to the timeline', press('s', { ctrlKey: true }), 'source', 'file.save'],
  ['German undo', press('z', { ctrlKey: true, code: 'KeyY' }), null, 'edit.undo'],
  ['the second key of redo', press('y', { ctrlKey: true }), null, 'edit.redo'],
  ['Shift alone is no key', press('Shift', { shiftKey: true }), null, null],
])('%s', (_name, event, scope, command) => {
  expect(matchShortcutCommand(event, bindings, scope)).toBe(command)
})

test('a second key gives way to the user', () => {
  const own = buildShortcutBindings({ ...DEFAULT_SHORTCUTS, 'edit.copy': 'Ctrl+Y' }, SHORTCUT_ALTERNATES)
  expect(matchShortcutCommand(press('y', { ctrlKey: true }), own)).toBe('edit.copy')
})

test('only editing keys are heard by the page after their command', () => {
  const heard = [press('Delete'), press('c', { ctrlKey: true }), press('b'), press('k', { ctrlKey: true })]
  expect(heard.map(isPassThroughKey)).toEqual([true, true, false, false])
})
