import { parseShortcut, type Shortcut, type ShortcutValue } from '@/ui/editor/settings'

/** "timeline.zoomIn" as "timeline.zoom In". */
export function commandText(id: string): string {
  const [category = '', ...rest] = id.split('.')
  return `${category}.${(rest.at(-1) ?? '').replace(/[A-Z]/g, ' $&')}`
}

const capital = (word: string) => word.charAt(0).toUpperCase() + word.slice(1)

export function boxText(value: ShortcutValue | undefined): string {
  const shortcut = parseShortcut(value)
  if (!shortcut) return ''
  return [...shortcut.modifiers.map(capital), shortcut.key === ' ' ? 'Space' : shortcut.key].join('+')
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
