import { pressedKey, type Shortcut } from '@/ui/settings'

const MODIFIER_KEYS = new Set(['Control', 'Shift', 'Alt', 'AltGraph', 'Meta'])

/** The pressed keys as a shortcut; none while only modifiers are held. */
export function recordedShortcut(
  event: Pick<KeyboardEvent, 'key' | 'ctrlKey' | 'metaKey' | 'shiftKey' | 'altKey'> & { code?: string },
): Shortcut | null {
  if (MODIFIER_KEYS.has(event.key)) return null
  const modifiers: Shortcut['modifiers'] = []
  if (event.ctrlKey || event.metaKey) modifiers.push('ctrl')
  if (event.shiftKey) modifiers.push('shift')
  if (event.altKey) modifiers.push('alt')
  return { key: pressedKey(event), modifiers }
}
