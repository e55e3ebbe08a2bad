/*
 * Writes a binding in German: `parseShortcut` reads the value, the modifiers are renamed, and the
 * key goes through `keyToPress` before its own name is looked up.
 */
import { keyToPress, onKeyCap } from './keyboard'
import { parseShortcut, type ShortcutValue } from './shortcutGrammar'

const MODIFIERS = [
  ['ctrl', 'Strg'],
  ['alt', 'Alt'],
  ['shift', 'Umschalt'],
] as const

const KEYS: Readonly<Record<string, string>> = {
  ' ': 'Leertaste',
  '+': 'Plus',
  Delete: 'Entf',
  Backspace: 'Rücktaste',
  Enter: 'Eingabe',
  Home: 'Pos1',
  End: 'Ende',
  PageUp: 'Bild ↑',
  PageDown: 'Bild ↓',
  ArrowLeft: '←',
  ArrowRight: '→',
  ArrowUp: '↑',
  ArrowDown: '↓',
}

/** A binding in the words that stand on German keys: "Strg+Umschalt+K". */
export function shortcutLabel(value: ShortcutValue): string {
  const shortcut = parseShortcut(value)
  if (!shortcut) return ''
  // Filtering `MODIFIERS` instead of the parsed list fixes the order: `parseShortcut` sorts to
  // alt, ctrl, shift, but the label reads "Strg+Alt+Umschalt".
  const held = MODIFIERS.filter(([id]) => shortcut.modifiers.includes(id)).map(([, name]) => name)
  const key = keyToPress(shortcut.key)
  return [...held, KEYS[key] ?? (key.length === 1 ? onKeyCap(key) : key)].join('+')
}
