/*
 * Tests how bindings are read and matched, and how settings and bindings survive in storage. A Map
 * takes the place of `localStorage` before the settings are imported, because the import already
 * creates and loads the shared store. A second `EditorSettingsStore` over the same Map plays the
 * restart. The Map is emptied before each test, while defined commands stay for the whole file.
 */
import { beforeEach, expect, test, vi } from 'vitest'

const storage = new Map<string, string>()
vi.stubGlobal('localStorage', {
  getItem: (key: string) => storage.get(key) ?? null,
  setItem: (key: string, value: string) => void storage.set(key, value),
})

/**
 * A static import would be hoisted above the stub, so the shared store would load without it.
 */
const { defineShortcuts, EditorSettingsStore, matchesShortcut, parseShortcut, shortcutToString } =
  await import('./')

// Overrides are measured against these keys: a binding equal to the one here is not stored.
defineShortcuts([
  { id: 'edit.copy', label: 'Kopieren', keys: 'Ctrl+C' },
  { id: 'edit.paste', label: 'Einfügen', keys: 'Ctrl+V' },
  { id: 'edit.undo', label: 'Rückgängig', keys: 'Ctrl+Z' },
  { id: 'timeline.split', label: 'Schneiden', keys: 'Ctrl+K' },
  { id: 'tool.razor', label: 'Rasierklinge', keys: 'C' },
])

beforeEach(() => storage.clear())

// Modifiers come out in a fixed order, so `Ctrl+Alt+Del` gives `alt+ctrl+delete`. A plus can be
// the key itself, as in `Ctrl++`, but `Ctrl+` lacks a key and gives an empty text.
test.each([
  ['Strg+Entf', 'ctrl+delete'],
  ['Ctrl+Alt+Del', 'alt+ctrl+delete'],
  ['Ctrl+Shift+K', 'ctrl+shift+k'],
  ['Ctrl++', 'ctrl++'],
  ['+', '+'],
  [' ', 'space'],
  ['spacebar', 'space'],
  ['Ctrl+Shift', 'ctrl+shift'],
  ['f11', 'f11'],
  ['Ctrl+', ''],
  ['', ''],
])('reads the binding "%s" as %s', (text, canonical) => {
  expect(shortcutToString(text)).toBe(canonical)
})

// A key that is no text makes the whole binding `null`, while unusable modifiers are only dropped.
// `constructor` and `valueOf` are names that every plain object inherits, so a careless table
// lookup would find something for them.
test.each([
  [{ key: 5 }, null],
  [
    { key: 'K', modifiers: 'ctrl' },
    { key: 'k', modifiers: [] },
  ],
  [
    { key: 'K', modifiers: [3, 'Ctrl'] },
    { key: 'k', modifiers: ['ctrl'] },
  ],
  ['constructor+valueOf', { key: 'valueOf', modifiers: [] }],
])('reads %o from an imported file without failing', (value, shortcut) => {
  expect(parseShortcut(value as never)).toEqual(shortcut)
})

/**
 * Nothing is held and `code` is empty, so a case goes by `key` unless it says otherwise.
 */
const press = (key: string, held: Partial<KeyboardEvent> = {}) => ({
  key,
  code: '',
  ctrlKey: false,
  metaKey: false,
  altKey: false,
  shiftKey: false,
  ...held,
})

// Each case gives the press, the binding, `lenientShift` and whether they match. Shift and the 1
// key type `!`, yet `Digit1` makes it `Shift+1`; German undo goes by the letter `z`, although its
// code is `KeyY`.
test.each([
  ['the command key counts as Ctrl', press('k', { metaKey: true }), 'Ctrl+K', false, true],
  ['Shift must be wanted', press('K', { shiftKey: true }), 'K', true, false],
  ['a sign may need Shift on this layout', press('?', { shiftKey: true }), '?', true, true],
  ['but not in a strict match', press('?', { shiftKey: true }), '?', false, false],
  ['digits by their place', press('!', { code: 'Digit1', shiftKey: true }), 'Shift+1', false, true],
  ['German undo', press('z', { code: 'KeyY', ctrlKey: true }), 'Ctrl+Z', false, true],
  [
    'zoom with the German plus key',
    press('+', { code: 'BracketRight', ctrlKey: true }),
    'Ctrl++',
    false,
    true,
  ],
])('%s', (_name, event, binding, lenientShift, matches) => {
  expect(matchesShortcut(event, binding, { lenientShift })).toBe(matches)
})

test('keeps what the user changed over a restart, and nothing else', () => {
  const store = new EditorSettingsStore()
  store.setShortcut('edit.copy', { key: 'F5', modifiers: [] })
  // `null` means that the command shall have no key, which is a change to keep, unlike a command
  // nobody touched.
  store.setShortcut('edit.paste', null)
  // The same as the default `Ctrl+Z` in another spelling, so it leaves no entry.
  store.setShortcut('edit.undo', { key: 'Z', modifiers: ['Ctrl'] })
  store.set('timeline.snapToClips', false)
  expect(Object.keys(JSON.parse(storage.get('editor_shortcuts_v2')!))).toEqual(['edit.copy', 'edit.paste'])

  const next = new EditorSettingsStore()
  expect(next.getShortcut('edit.copy')).toEqual({ key: 'F5', modifiers: [] })
  expect(next.getShortcut('edit.paste')).toBeNull()
  expect(next.get('timeline.snapToClips')).toBe(false)
  next.reset('timeline')
  expect(next.get('timeline.snapToClips')).toBe(true)
})

test('bindings of an earlier release survive only where they were changed', () => {
  // Only the old storage key is filled, so `load` falls back to it. `B` was the shipped key then
  // and gives way to today's `Ctrl+K`; `F7` was the user's choice and stays. `old.gone` belongs to
  // no defined command and isn't listed.
  storage.set(
    'editor_shortcuts',
    JSON.stringify({ 'timeline.split': 'B', 'tool.razor': 'F7', 'old.gone': 'X' }),
  )
  const store = new EditorSettingsStore()
  expect(shortcutToString(store.getShortcut('timeline.split'))).toBe('ctrl+k')
  expect(store.getShortcut('tool.razor')).toBe('F7')
  expect(store.getAllShortcuts()).not.toHaveProperty('old.gone')
})

// Settings and bindings are stored apart, so each is spoilt in turn while the other is looked at.
test.each(['{"general":', 'null', '[]'])('settings stored as %s leave the keys as they were', (text) => {
  storage.set('editor_settings', text)
  storage.set('editor_shortcuts_v2', JSON.stringify({ 'edit.copy': 'F5' }))
  const store = new EditorSettingsStore()
  expect([store.getShortcut('edit.copy'), store.get('general.autoSave')]).toEqual(['F5', true])
  storage.set('editor_shortcuts_v2', text)
  expect(new EditorSettingsStore().getShortcut('edit.copy')).not.toBe('F5')
})

test('a setting that is newer than the stored ones, or stored as something else, keeps its default', () => {
  // `oft` is text where the default is a number, so 60 stays; `language` isn't stored at all and
  // keeps `de`.
  storage.set('editor_settings', JSON.stringify({ general: { autoSave: false, autoSaveInterval: 'oft' } }))
  const { general } = new EditorSettingsStore().settings
  expect(general).toMatchObject({ autoSave: false, autoSaveInterval: 60, language: 'de' })
})

test('unreadable storage leaves the defaults', () => {
  vi.spyOn(console, 'warn').mockImplementationOnce(() => {})
  storage.set('editor_settings', '{"general":')
  expect(new EditorSettingsStore().get('general.autoSaveInterval')).toBe(60)
})

test('a key is taken only by a command that listens in the same part of the window', () => {
  defineShortcuts([
    { id: 'playback.setInPoint', label: 'In-Punkt', keys: 'I' },
    { id: 'source.setIn', label: 'Quelle: In-Punkt', keys: 'I', scope: 'source' },
  ])
  const settings = new EditorSettingsStore()
  // Both commands use `I`, but `source.setIn` listens in its own scope, so neither blocks the
  // other. `tool.razor` has no scope, like `playback.setInPoint`, and so meets it there, in lower
  // case too.
  expect(settings.findConflict('I', 'playback.setInPoint')).toBeNull()
  expect(settings.findConflict('i', 'tool.razor')?.action).toBe('playback.setInPoint')
  expect(settings.findConflict('I', 'source.setIn')).toBeNull()
})
