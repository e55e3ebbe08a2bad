import { createListeners } from '@/common/store'
import { parseShortcut, type ShortcutValue } from './shortcutGrammar'

export type ShortcutMap = Record<string, ShortcutValue>

export interface KeyedCommand {
  id: string
  label: string
  /** As shipped, such as "Ctrl+Shift+K"; without one people can still give it a key. */
  keys?: string
  /** Second keys; they never take a combination that a binding already uses. */
  furtherKeys?: readonly string[]
  /** The part of the window whose focus the key needs; it may be another command's everywhere else. */
  scope?: string
}

const commands = new Map<string, KeyedCommand>()
const listeners = createListeners()

/** Commands bring their own keys, so that a new one is one entry in one place. */
export function defineShortcuts(defined: readonly KeyedCommand[]) {
  for (const command of defined) commands.set(command.id, command)
  listeners.tell()
}

export const onShortcutsDefined = listeners.subscribe

export const keyedCommands = (): KeyedCommand[] => [...commands.values()]

export const commandLabel = (id: string) => commands.get(id)?.label ?? id

/** Whether two commands listen for keys in the same part of the window. */
export function shareKeys(a: string, b: string): boolean {
  const scopeOf = (id: string) => commands.get(id)?.scope ?? 'global'
  return scopeOf(a) === scopeOf(b)
}

export const defaultShortcut = (id: string): ShortcutValue => parseShortcut(commands.get(id)?.keys)
