/*
 * Parses shortcut texts, compares them with key events and writes them out for display. Matching
 * and formatting share one parser, so both agree on which texts are valid: one that it rejects
 * matches no event and is displayed unchanged. The caller says whether the platform is Apple's,
 * which decides the key that mod stands for.
 */
import { lookUp } from '@/common/basics'

/** `mod` is Ctrl, or Cmd on Apple's systems. */
const MODIFIERS = ['mod', 'ctrl', 'meta', 'shift', 'alt'] as const
type Modifier = (typeof MODIFIERS)[number]

const ALIASES: Readonly<Record<string, string>> = { control: 'ctrl', cmd: 'meta', option: 'alt' }
/**
 * The space key has to be written as a word, since a blank would be trimmed away by the parser.
 */
const KEYS: Readonly<Record<string, string>> = { del: 'delete', esc: 'escape', space: ' ', return: 'enter' }

/** Reads "Mod+Shift+F9"; none for anything else. */
function parseGraphicShortcut(spec: unknown) {
  if (typeof spec !== 'string') return null
  const words = spec.split('+').map((word) => word.trim().toLowerCase())
  const last = words.pop()
  const held = words.map((word) => lookUp(ALIASES, word) ?? word)
  // One unknown modifier rejects the whole text, and so does an empty last word, as in "Ctrl+".
  if (!last || !held.every((word) => MODIFIERS.includes(word as Modifier))) return null
  return { key: lookUp(KEYS, last) ?? last, has: (modifier: Modifier) => held.includes(modifier) }
}

export type KeyPress = Pick<KeyboardEvent, 'key' | 'code' | 'ctrlKey' | 'metaKey' | 'altKey' | 'shiftKey'>

export function matchesGraphicShortcut(event: KeyPress, spec: unknown, apple: boolean): boolean {
  const wanted = parseGraphicShortcut(spec)
  if (!wanted) return false
  const { key, has } = wanted
  // Modifiers must agree both ways: Ctrl+Shift+S does not match "Mod+S", because Shift is held
  // without being asked for.
  if (
    event.ctrlKey !== (has('ctrl') || (has('mod') && !apple)) ||
    event.metaKey !== (has('meta') || (has('mod') && apple)) ||
    event.shiftKey !== has('shift') ||
    event.altKey !== has('alt')
  )
    return false
  // A letter also counts by its place, where Alt or another layout writes something else with it.
  const physical = /^(?:Key([A-Z])|Digit(\d))$/.exec(event.code)
  return event.key.toLowerCase() === key || (physical?.[1] ?? physical?.[2])?.toLowerCase() === key
}

const NAMES: Readonly<Record<string, string>> = {
  delete: 'Entf',
  backspace: '⌫',
  escape: 'Esc',
  enter: '↵',
  ' ': 'Leertaste',
  arrowleft: '←',
  arrowright: '→',
  arrowup: '↑',
  arrowdown: '↓',
}

export function formatGraphicShortcut(spec: string, apple: boolean): string {
  const shortcut = parseGraphicShortcut(spec)
  if (!shortcut) return spec
  const { key, has } = shortcut
  // The names are taken by position, so they must stay in the order of MODIFIERS.
  const [mod, ctrl, meta, shift, alt] = MODIFIERS.map(has)
  const name = lookUp(NAMES, key) ?? key.charAt(0).toUpperCase() + key.slice(1)
  if (apple) return `${ctrl ? '⌃' : ''}${alt ? '⌥' : ''}${shift ? '⇧' : ''}${mod || meta ? '⌘' : ''}${name}`
  return [(mod || ctrl) && 'Strg', meta && 'Win', alt && 'Alt', shift && 'Umschalt', name]
    .filter(Boolean)
    .join('+')
}

export const isApplePlatform = (): boolean => /mac|iphone|ipad/i.test(navigator.platform)
