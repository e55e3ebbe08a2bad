import { isDialogOpen, isTypingTarget } from '@/ui/editor/frame'
import { editorSettings, matchesShortcut } from '@/ui/settings'

export type GraphicAction = 'undo' | 'redo' | 'delete' | 'save'
type ActionSource = 'key' | 'menu'

/** One press may arrive as a key and as a choice of the menu. */
const ACTION_DEDUPE_MS = 400

let noted: { action: GraphicAction; source: ActionSource; at: number } | null = null

export const noteAction = (action: GraphicAction, source: ActionSource) => {
  noted = { action, source, at: Date.now() }
}

/** Does it, unless the same press has already. */
export function handleAction(action: GraphicAction, source: ActionSource, act: () => void) {
  const isSame = noted?.action === action && noted.source !== source
  if (isSame && Date.now() - noted!.at < ACTION_DEDUPE_MS) return
  act()
  noteAction(action, source)
}

/** Fields keep their keys for themselves. What is saved has what was typed, and one can write on. */
export function saveTyped(event: KeyboardEvent, save: () => void) {
  const isSave = matchesShortcut(event, editorSettings.getShortcut('file.save'))
  if (!isSave || !isTypingTarget(event.target) || isDialogOpen()) return
  event.target!.dispatchEvent(new FocusEvent('focusout', { bubbles: true }))
  event.preventDefault()
  save()
}
