/*
 * Turns shortcut settings and further keys into one list of bindings and finds the command of a
 * key press in it. The order of the list matters: within an area the first match wins.
 */
import { getCommand } from '@/ui/editor/commands'
import {
  type KeyedCommand,
  type KeyPress,
  matchesShortcut,
  normalizeKeyName,
  parseShortcut,
  type ShortcutMap,
  type ShortcutValue,
  shortcutToString,
  TEXT_FIELD_KEYS,
} from '@/ui/settings'

interface ShortcutBinding {
  id: string
  binding: ShortcutValue
  /** A second key that gives way to the user's own bindings. */
  alias: boolean
}

/**
 * Holding a modifier fires a key event of its own under these names; such a press is turned away
 * before matching.
 */
const MODIFIER_ONLY_KEYS = new Set(['Control', 'Shift', 'Alt', 'Meta', 'AltGraph', 'CapsLock'])

export function buildShortcutBindings(
  shortcuts: ShortcutMap,
  commands: readonly KeyedCommand[],
): ShortcutBinding[] {
  const taken = new Set<string>()
  const bindings: ShortcutBinding[] = []
  const add = (id: string, binding: ShortcutValue, alias: boolean) => {
    taken.add(shortcutToString(binding))
    bindings.push({ id, binding, alias })
  }
  // These go in first, so that `taken` is complete before any further key is weighed against it.
  // Entries that do not parse are left out and keep no key occupied.
  for (const [id, binding] of Object.entries(shortcuts)) if (parseShortcut(binding)) add(id, binding, false)
  for (const { id, furtherKeys = [] } of commands) {
    if (!(id in shortcuts)) continue
    for (const key of furtherKeys)
      if (shortcutToString(key) && !taken.has(shortcutToString(key))) add(id, key, true)
  }
  return bindings
}

export const commandScope = (id: string): string => getCommand(id)?.scope ?? 'global'

/** The command of a key press: the focused area's own first, exact keys before lenient ones. */
export function matchShortcutCommand(
  event: KeyPress,
  bindings: readonly ShortcutBinding[],
  scope?: string | null,
): string | null {
  if (!event.key || MODIFIER_ONLY_KEYS.has(event.key)) return null
  // For 'source' the areas are source, then global. Both passes run within one area before the
  // next, so a lenient match in the focused area beats an exact one in global.
  for (const area of scope && scope !== 'global' ? [scope, 'global'] : ['global']) {
    const candidates = bindings.filter(({ id }) => commandScope(id) === area)
    const found =
      candidates.find(({ binding }) => matchesShortcut(event, binding)) ??
      candidates.find(({ binding }) => matchesShortcut(event, binding, { lenientShift: true }))
    if (found) return found.id
  }
  return null
}

/** Keys whose events other listeners of the page hear too. */
export const isPassThroughKey = (event: KeyPress) =>
  TEXT_FIELD_KEYS.some((entry) => {
    // An entry without modifiers is compared by key name alone, so it also matches while Shift or
    // Ctrl is held.
    const shortcut = parseShortcut(entry)!
    return shortcut.modifiers.length > 0
      ? matchesShortcut(event, shortcut)
      : normalizeKeyName(event.key) === shortcut.key
  })
