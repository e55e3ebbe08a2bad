import { byWord, lookUp } from '@/common/basics'

type Modifier = 'alt' | 'ctrl' | 'shift'

/** One key binding. `ctrl` stands for the command key too. */
export interface Shortcut {
  key: string
  modifiers: Modifier[]
}

/** What the store and its callers pass around: text, a record as captured from a key event, or nothing. */
export type ShortcutValue = string | { key: string; modifiers?: readonly string[] } | null | undefined

export type KeyPress = Pick<KeyboardEvent, 'key' | 'code' | 'ctrlKey' | 'metaKey' | 'altKey' | 'shiftKey'>

const NAMED_KEYS =
  'Delete Backspace Escape Enter Tab Home End PageUp PageDown ArrowLeft ArrowRight ArrowUp ArrowDown'.split(
    ' ',
  )

const KEY_ALIASES: Record<string, string> = {
  ...Object.fromEntries(NAMED_KEYS.map((name) => [name.toLowerCase(), name])),
  ...byWord({
    ' ': 'space spacebar',
    Delete: 'del entf',
    Escape: 'esc',
    Enter: 'return',
    Home: 'pos1',
    End: 'ende',
    ArrowLeft: 'left',
    ArrowRight: 'right',
    ArrowUp: 'up',
    ArrowDown: 'down',
  }),
}

const MODIFIER_ALIASES = byWord<Modifier>({
  ctrl: 'ctrl control strg cmd meta cmdorctrl',
  shift: 'shift umschalt',
  alt: 'alt option opt',
})

/** Characters of the physical keys on a US layout. */
export const PUNCTUATION_CODES: Record<string, string> = {
  Slash: '/',
  Backslash: '\\',
  IntlBackslash: '\\',
  Semicolon: ';',
  Quote: "'",
  Comma: ',',
  Period: '.',
  Equal: '=',
  Minus: '-',
  BracketLeft: '[',
  BracketRight: ']',
  Backquote: '`',
}

export function normalizeKeyName(name: string | null | undefined): string {
  if (!name) return ''
  if (name.length === 1) return name.toLowerCase()
  const alias = lookUp(KEY_ALIASES, name.toLowerCase())
  if (alias) return alias
  return /^f\d{1,2}$/i.test(name) ? name.toUpperCase() : name
}

function splitParts(text: string): string[] {
  if (text === '+') return ['+']
  return text.endsWith('++') ? [...text.slice(0, -2).split('+'), '+'] : text.split('+')
}

/** Settings from a file may hold anything. */
function recordParts({ key, modifiers }: { key: unknown; modifiers?: unknown }): string[] {
  const words = Array.isArray(modifiers) ? modifiers.filter((word) => typeof word === 'string') : []
  return [...words, typeof key === 'string' ? key : '']
}

export function parseShortcut(value: ShortcutValue): Shortcut | null {
  if (!value) return null
  const parts = typeof value === 'string' ? splitParts(value) : recordParts(value)
  const last = parts.pop() ?? ''
  const key = normalizeKeyName(last === ' ' ? last : last.trim())
  if (!key) return null
  const modifiers = new Set<Modifier>()
  for (const part of parts) {
    const modifier = lookUp(MODIFIER_ALIASES, part.trim().toLowerCase())
    if (modifier) modifiers.add(modifier)
  }
  return { key, modifiers: [...modifiers].sort() }
}

/** The text by which bindings are compared, such as "ctrl+shift+k". */
export function shortcutToString(value: ShortcutValue): string {
  const shortcut = parseShortcut(value)
  if (!shortcut) return ''
  return [...shortcut.modifiers, shortcut.key === ' ' ? 'space' : shortcut.key.toLowerCase()].join('+')
}

export const sameShortcut = (a: ShortcutValue, b: ShortcutValue) =>
  a && b ? shortcutToString(a) === shortcutToString(b) : !a && !b

/** The pressed key as bindings name it: with Shift, a digit types another sign on each keyboard. */
export const pressedKey = ({
  key,
  code = '',
  shiftKey,
}: Pick<KeyPress, 'key' | 'shiftKey'> & { code?: string }) =>
  (shiftKey && /^Digit(\d)$/.exec(code)?.[1]) || key

export const MODIFIER_KEYS: ReadonlySet<string> = new Set(['Control', 'Shift', 'Alt', 'AltGraph', 'Meta'])

/** The pressed keys as a shortcut; none while only modifiers are held. */
export function recordedShortcut(event: Omit<KeyPress, 'code'> & { code?: string }): Shortcut | null {
  if (MODIFIER_KEYS.has(event.key)) return null
  const modifiers: Shortcut['modifiers'] = []
  if (event.ctrlKey || event.metaKey) modifiers.push('ctrl')
  if (event.shiftKey) modifiers.push('shift')
  if (event.altKey) modifiers.push('alt')
  return { key: pressedKey(event), modifiers }
}

function eventKeyCandidates(event: KeyPress): string[] {
  const physical = PUNCTUATION_CODES[event.code] ?? /^Digit(\d)$/.exec(event.code)?.[1]
  const typed = normalizeKeyName(event.key)
  return physical ? [typed, physical] : [typed]
}

export function matchesShortcut(
  event: KeyPress | null | undefined,
  value: ShortcutValue,
  { lenientShift = false } = {},
): boolean {
  const shortcut = parseShortcut(value)
  if (!shortcut || !event) return false
  const has = (modifier: Modifier) => shortcut.modifiers.includes(modifier)
  if ((event.ctrlKey || event.metaKey) !== has('ctrl') || event.altKey !== has('alt')) return false
  const candidates = eventKeyCandidates(event)
  if (event.shiftKey === has('shift')) return candidates.includes(shortcut.key)
  // "=" or "?" may need Shift on the user's layout.
  return (
    lenientShift &&
    event.shiftKey &&
    /^[^\p{L}\p{N}\s]$/u.test(shortcut.key) &&
    candidates[0] === shortcut.key
  )
}
