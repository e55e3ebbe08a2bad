import { parseShortcut, type Shortcut, type ShortcutValue } from '@/ui/settings'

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

export function boxText(value: ShortcutValue | undefined): string {
  const shortcut = parseShortcut(value)
  if (!shortcut) return ''
  const held = MODIFIERS.filter(([id]) => shortcut.modifiers.includes(id)).map(([, name]) => name)
  const { key } = shortcut
  return [...held, KEYS[key] ?? (key.length === 1 ? key.toUpperCase() : key)].join('+')
}

const MODIFIER_KEYS = new Set(['Control', 'Shift', 'Alt', 'AltGraph', 'Meta'])

/** The pressed keys as a shortcut; none while only modifiers are held. */
export function recordedShortcut(
  event: Pick<KeyboardEvent, 'key' | 'ctrlKey' | 'metaKey' | 'shiftKey' | 'altKey'>,
): Shortcut | null {
  if (MODIFIER_KEYS.has(event.key)) return null
  const modifiers: Shortcut['modifiers'] = []
  if (event.ctrlKey || event.metaKey) modifiers.push('ctrl')
  if (event.shiftKey) modifiers.push('shift')
  if (event.altKey) modifiers.push('alt')
  return { key: event.key, modifiers }
}
