import { editorSettings, menuEntryOf, type ShortcutValue, shortcutLabel } from '@/ui/settings'
import { globalToast } from '@/ui/shell/toast'

/** Who wants keys, and who has them: people decide. */
export interface KeyConflict {
  id: string
  shortcut: ShortcutValue
  other: string
}

/** Gives a command keys; answers null then, and undefined after telling that a menu keeps them. */
export function giveKeys(id: string, shortcut: ShortcutValue): KeyConflict | null | undefined {
  const entry = menuEntryOf(shortcut)
  const keys = shortcutLabel(shortcut)
  if (entry) return void globalToast.error(`${keys} bleibt beim Menü („${entry}“). Nimm eine andere Taste.`)
  const taken = editorSettings.findConflict(shortcut, id)
  if (taken) return { id, shortcut, other: taken.action }
  editorSettings.setShortcut(id, shortcut)
  return null
}
