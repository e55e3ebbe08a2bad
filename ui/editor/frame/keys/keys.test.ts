/*
 * Checks key matching against the shipped shortcuts, whose default keys become the bindings that
 * the cases share. Key presses are plain objects, so no browser is needed.
 */
import { expect, test } from 'vitest'
import { registerBuiltInCommands } from '@/ui/editor/commands'
import {
  defaultShortcut,
  editorSettings,
  keyedCommands,
  parseShortcut,
  shortcutToString,
} from '@/ui/settings'
import { buildShortcutBindings, isPassThroughKey, matchShortcutCommand } from './bindings'

// Comes first because the lines below read the command list while the module loads.
registerBuiltInCommands()
const shipped = Object.fromEntries(keyedCommands().map(({ id }) => [id, defaultShortcut(id)]))

const press = (key: string, held: Partial<KeyboardEvent> = {}) => ({
  key,
  code: '',
  ctrlKey: false,
  metaKey: false,
  altKey: false,
  shiftKey: false,
  ...held,
})
const bindings = buildShortcutBindings(shipped, keyedCommands())

// Each row holds a name, the press, the focused area and the expected command, with null for none.
// In 'German undo' the letter z comes from the place called KeyY, and the letter has to decide.
test.each([
  ['Space plays', press(' '), null, 'playback.play'],
  ['Space plays the source while that has the focus', press(' '), 'source', 'source.play'],
  ['what plays around a place too', press('K', { shiftKey: true }), 'source', 'source.playAround'],
  ['the source leaves other keys to the timeline', press('s', { ctrlKey: true }), 'source', 'file.save'],
  ['German undo', press('z', { ctrlKey: true, code: 'KeyY' }), null, 'edit.undo'],
  ['the second key of redo', press('y', { ctrlKey: true }), null, 'edit.redo'],
  ['Shift alone is no key', press('Shift', { shiftKey: true }), null, null],
])('%s', (_name, event, scope, command) => {
  expect(matchShortcutCommand(event, bindings, scope)).toBe(command)
})

test('a second key gives way to the user', () => {
  // Ctrl+Y is a further key of redo. Once copy has it, it counts as taken and redo's alias is not
  // added.
  const own = buildShortcutBindings({ ...shipped, 'edit.copy': 'Ctrl+Y' }, keyedCommands())
  expect(matchShortcutCommand(press('y', { ctrlKey: true }), own)).toBe('edit.copy')
})

test('the key that closes the source is taken there, and free everywhere else', () => {
  // The conflict depends on who asks: source.play shares its area with source.close, which has the
  // key, while timeline.split does not.
  const takenFrom = (id: string) => editorSettings.findConflict('Ctrl+W', id)?.action
  expect(['source.play', 'timeline.split'].map(takenFrom)).toEqual(['source.close', undefined])
})

test('only editing keys are heard by the page after their command', () => {
  const heard = [press('Delete'), press('c', { ctrlKey: true }), press('b'), press('k', { ctrlKey: true })]
  expect(heard.map(isPassThroughKey)).toEqual([true, true, false, false])
})

test('no two commands of one focus area ship with the same key', () => {
  const seen = new Map<string, string>()
  for (const [id, text] of keyedCommands().flatMap(({ id, keys }) => (keys ? [[id, keys] as const] : []))) {
    expect(parseShortcut(text), id).not.toBeNull()
    // The prefix is true or false, so a key may occur once among the source commands and once
    // among the others, as Space does.
    const key = `${id.startsWith('source.')}${shortcutToString(text)}`
    expect(seen.get(key), id).toBeUndefined()
    seen.set(key, id)
  }
})
