import { useSyncExternalStore } from 'react'
import type { CommandId } from '@/common/menu'
import { createStore } from '@/common/store'
import { readKeyboard } from './keyboard'
import { editorSettings } from './settingsStore'
import { onShortcutsDefined } from './shortcutDefaults'
import { shortcutLabel } from './shortcutLabel'

/** Counts them. */
const keyChanges = createStore(0)
const changed = () => keyChanges.set((count) => count + 1)

onShortcutsDefined(changed)
editorSettings.subscribe(changed)
readKeyboard().then(changed, (error) => console.warn('The keyboard can not be read', error))

/** Tells of every change of a key, the user's own and those of new commands. */
export const onShortcutsChanged = keyChanges.subscribe

/** The key by which a command runs now; '' without one. */
export const keyOf = (command: CommandId): string => shortcutLabel(editorSettings.getShortcut(command))

/** A tooltip with the key of its command: "Rückgängig (Strg+Z)". */
export function withKey(name: string, command: CommandId | undefined): string {
  const key = command && keyOf(command)
  return key ? `${name} (${key})` : name
}

/** `withKey` for what stays on the screen: draws anew when a key changes. */
export function useWithKey(): typeof withKey {
  useSyncExternalStore(keyChanges.subscribe, keyChanges.get)
  return withKey
}
