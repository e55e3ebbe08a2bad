interface GraphicShortcut {
  /** Ctrl, or Cmd on Apple's systems. */
  mod: boolean
  ctrl: boolean
  meta: boolean
  shift: boolean
  alt: boolean
  key: string
}

const MODIFIERS: Readonly<Record<string, Exclude<keyof GraphicShortcut, 'key'>>> = {
  mod: 'mod',
  ctrl: 'ctrl',
  control: 'ctrl',
  meta: 'meta',
  cmd: 'meta',
  shift: 'shift',
  alt: 'alt',
  option: 'alt',
}

const KEYS: Readonly<Record<string, string>> = { del: 'delete', esc: 'escape', space: ' ', return: 'enter' }

const own = <Value>(table: Readonly<Record<string, Value>>, name: string) =>
  Object.hasOwn(table, name) ? table[name] : undefined

/** Reads "Mod+Shift+F9"; none for anything else. */
function parseGraphicShortcut(spec: unknown): GraphicShortcut | null {
  if (typeof spec !== 'string') return null
  const words = spec.split('+').map((word) => word.trim().toLowerCase())
  const last = words.pop()
  if (!last) return null
  const shortcut = {
    mod: false,
    ctrl: false,
    meta: false,
    shift: false,
    alt: false,
    key: own(KEYS, last) ?? last,
  }
  for (const word of words) {
    const modifier = own(MODIFIERS, word)
    if (!modifier) return null
    shortcut[modifier] = true
  }
  return shortcut
}

export type KeyPress = Pick<KeyboardEvent, 'key' | 'code' | 'ctrlKey' | 'metaKey' | 'altKey' | 'shiftKey'>

export function matchesGraphicShortcut(event: KeyPress, spec: unknown, apple: boolean): boolean {
  const wanted = parseGraphicShortcut(spec)
  if (!wanted) return false
  const { mod, ctrl, meta, shift, alt, key } = wanted
  if (
    event.ctrlKey !== (ctrl || (mod && !apple)) ||
    event.metaKey !== (meta || (mod && apple)) ||
    event.shiftKey !== shift ||
    event.altKey !== alt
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
  const { mod, ctrl, meta, shift, alt, key } = shortcut
  const name = own(NAMES, key) ?? key.charAt(0).toUpperCase() + key.slice(1)
  if (apple) return `${ctrl ? '⌃' : ''}${alt ? '⌥' : ''}${shift ? '⇧' : ''}${mod || meta ? '⌘' : ''}${name}`
  return [(mod || ctrl) && 'Strg', meta && 'Win', alt && 'Alt', shift && 'Umschalt', name]
    .filter(Boolean)
    .join('+')
}

export const isApplePlatform = (): boolean => /mac|iphone|ipad/i.test(navigator.platform)
