import {
  type CommandContext,
  getCommand,
  isCommandEnabled,
  isSourceScopeFocused,
  runNow,
} from '@/ui/editor/commands'
import type { MenuCommands } from '@/ui/menu'
import { editorSettings, keyedCommands, normalizeKeyName, onShortcutsChanged } from '@/ui/settings'
import { listen } from '@/ui/shell/kit'
import { globalToast } from '@/ui/shell/toast'
import { isPreviewFullscreen } from '../monitor/fullscreen'
import { buildShortcutBindings, isPassThroughKey, matchShortcutCommand } from './bindings'
import { isDialogOpen, isKeyOwnedByFocus, isTypingTarget, leaveField, shortcutsBlocked } from './focus'
import { createTypingWatch, QUICK_MS } from './typing'

const STOP_COMMANDS = new Set(['playback.stop', 'source.stop'])
/** These open a dialog, which would take the rest of a word that begins with their letter. */
const WAITING = new Set(['clip.audioGain'])
/** Any other would turn something on and off while its key is held, or add more and more. */
const GOES_ON = /\.(undo|redo|prev|next|nudge|zoom|programZoom)/

/** The open editor's commands for the application's menu. */
export const menuCommandsOf = (
  context: CommandContext,
  history: () => { canUndo: boolean; canRedo: boolean },
): MenuCommands => ({
  canRun(id) {
    if (id === 'edit.undo') return history().canUndo
    if (id === 'edit.redo') return history().canRedo
    const needs = getCommand(id)?.needs
    return (!needs || Boolean(context.ui?.[needs])) && isCommandEnabled(id, context.getState())
  },
  run: (id) => void runNow(context, id),
})

/** Gives the open editor its keyboard. Answers what takes it away again. */
export function installShortcuts(context: CommandContext): () => void {
  const readBindings = () => buildShortcutBindings(editorSettings.getAllShortcuts(), keyedCommands())
  let bindings = readBindings()
  const rebuild = () => {
    bindings = readBindings()
  }
  let heldStopKey: string | null = null
  /** It deleted what had the focus: pressed again it deletes no clip. */
  let deletedBy: string | null = null
  /** Backspace still means the letters of a field that was just left by a key, unless these were given up. */
  let hasTyped = false
  const typingWatch = createTypingWatch()
  let waiting: ReturnType<typeof setTimeout> | undefined
  const historyAt = () => context.ui?.historyMark?.()
  let beforeTyping = historyAt()

  const keyDown = (event: KeyboardEvent) => {
    clearTimeout(waiting)
    if (event.defaultPrevented || event.isComposing) return
    const field = [event.target, document.activeElement].find((one) => isTypingTarget(one, event.key))
    hasTyped = field ? event.key !== 'Escape' : hasTyped && event.key === 'Backspace'
    if ((field && matchShortcutCommand(event, bindings) !== 'file.save') || shortcutsBlocked()) return
    const isOwned = event.key === deletedBy || (hasTyped && !field) || isKeyOwnedByFocus(event)
    deletedBy = isOwned && /^(Delete|Backspace)$/.test(event.key) ? event.key : null
    if (isOwned) return
    // What is saved has what was typed, and one can write on.
    field?.dispatchEvent(new FocusEvent('focusout', { bubbles: true }))
    // It leaves the large picture then, and keeps the selection.
    if (event.key === 'Escape' && isPreviewFullscreen()) return
    const typing = typingWatch.press(event)
    if (typing === 'first') beforeTyping = historyAt()
    if (typing === 'begins') {
      beforeTyping?.()
      globalToast.info(
        'Das sah nach geschriebenem Text aus. Klicke zuerst in ein Textfeld; nichts wurde geändert.',
      )
    }
    if (typing === 'begins' || typing === 'goes on') {
      event.preventDefault()
      return
    }
    const id = matchShortcutCommand(event, bindings, isSourceScopeFocused() ? 'source' : null)
    const isHeld = event.repeat && heldStopKey === null && id !== null && !GOES_ON.test(id)
    if (id && WAITING.has(id) && !isHeld) waiting = setTimeout(() => runNow(context, id), QUICK_MS)
    else if (!id || !(isHeld || runNow(context, id, { kHeld: heldStopKey !== null }))) return
    event.preventDefault()
    if (!isPassThroughKey(event)) event.stopPropagation()
    if (STOP_COMMANDS.has(id)) heldStopKey = normalizeKeyName(event.key)
  }
  const keyUp = (event: KeyboardEvent) => {
    if (normalizeKeyName(event.key) === heldStopKey) heldStopKey = null
  }
  /** Behind whatever Escape ends in the field itself, or what it closes around it. */
  const leaveByEscape = (event: KeyboardEvent) => {
    const isOver = event.defaultPrevented || isDialogOpen()
    if (event.key === 'Escape' && event.target === document.activeElement && !isOver) leaveField()
  }
  const release = () => {
    heldStopKey = null
  }
  /** Text of the page stays marked wherever one presses next: on a clip, or a tool for it, that is what people copy. */
  const press = ({ target }: PointerEvent) => {
    deletedBy = null
    hasTyped = false
    const isOnClips = (target as Element).closest('[data-clip-id], .track-drop-target, [role=toolbar]')
    if (isOnClips && !isTypingTarget(target)) getSelection()?.empty()
  }

  const ends = [
    // Behind the tools on the picture, which listen on the window: a chosen point of theirs is meant first.
    listen(document, { keydown: keyDown, pointerdown: press }, true),
    listen(window, { keyup: keyUp }, true),
    listen(window, { keydown: leaveByEscape }),
    listen(window, { blur: release }),
    onShortcutsChanged(rebuild),
  ]
  return () => {
    clearTimeout(waiting)
    for (const end of ends) end()
  }
}
