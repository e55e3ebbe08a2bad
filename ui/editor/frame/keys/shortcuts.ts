import {
  type CommandContext,
  getSourcePlayerTime,
  isSourceScopeFocused,
  registerBuiltInCommands,
  runCommand,
} from '@/ui/editor/commands'
import { editorSettings, normalizeKeyName, SHORTCUT_ALTERNATES } from '@/ui/settings'
import { isPreviewFullscreen } from '../monitor/fullscreen'
import { buildShortcutBindings, isPassThroughKey, matchShortcutCommand } from './bindings'
import { isKeyOwnedByFocus, isTypingTarget, shortcutsBlocked } from './focus'
import { subscribeMenuBridge } from './menuBridge'

/** A menu's accelerator and the page's own listener may both answer one key press. */
const MENU_KEY_DEDUP_MS = 400
const STOP_COMMANDS = new Set(['playback.stop', 'source.stop'])

type CommandSource = 'key' | 'menu'
type RunShortcutCommand = (id: string, source: CommandSource, options?: { kHeld?: boolean }) => boolean

let activeRunner: RunShortcutCommand | null = null

function createRunner(context: CommandContext): RunShortcutCommand {
  let last: { id: string; source: CommandSource; at: number } | null = null
  return (id, source, options) => {
    const now = performance.now()
    if (last?.id === id && last.source !== source && now - last.at < MENU_KEY_DEDUP_MS) return true
    const time = context.playhead?.getTime() ?? context.getState().playheadPosition ?? 0
    const handled = runCommand(id, context, { time, sourceTime: getSourcePlayerTime(), ...options })
    if (handled) last = { id, source, at: now }
    return handled
  }
}

/** Gives the open editor its keyboard and the host's menu. Answers what takes both away again. */
export function installShortcuts(context: CommandContext): () => void {
  registerBuiltInCommands()
  const run = createRunner(context)
  activeRunner = run
  subscribeMenuBridge((id) => {
    if (activeRunner && !isTypingTarget(document.activeElement) && !shortcutsBlocked())
      activeRunner(id, 'menu')
  })

  const readBindings = () => buildShortcutBindings(editorSettings.getAllShortcuts(), SHORTCUT_ALTERNATES)
  let bindings = readBindings()
  const rebuild = () => {
    bindings = readBindings()
  }
  let heldStopKey: string | null = null

  const keyDown = (event: KeyboardEvent) => {
    if (event.defaultPrevented || event.isComposing) return
    if (isTypingTarget(event.target, event.key) || isTypingTarget(document.activeElement, event.key)) return
    if (shortcutsBlocked() || isKeyOwnedByFocus(event)) return
    // It leaves the large picture then, and keeps the selection.
    if (event.key === 'Escape' && isPreviewFullscreen()) return
    const id = matchShortcutCommand(event, bindings, isSourceScopeFocused() ? 'source' : null)
    if (!id || !run(id, 'key', { kHeld: heldStopKey !== null })) return
    event.preventDefault()
    if (!isPassThroughKey(event)) event.stopPropagation()
    if (STOP_COMMANDS.has(id)) heldStopKey = normalizeKeyName(event.key)
  }
  const keyUp = (event: KeyboardEvent) => {
    if (normalizeKeyName(event.key) === heldStopKey) heldStopKey = null
  }
  const release = () => {
    heldStopKey = null
  }

  addEventListener('keydown', keyDown, true)
  addEventListener('keyup', keyUp, true)
  addEventListener('blur', release)
  const subscriptions = [
    editorSettings.on('shortcutChange', rebuild),
    editorSettings.on('shortcutsReset', rebuild),
    editorSettings.on('import', rebuild),
  ]
  return () => {
    removeEventListener('keydown', keyDown, true)
    removeEventListener('keyup', keyUp, true)
    removeEventListener('blur', release)
    for (const unsubscribe of subscriptions) unsubscribe()
    if (activeRunner === run) activeRunner = null
  }
}
