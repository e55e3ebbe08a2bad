import { useSyncExternalStore } from 'react'
import type { CommandId } from '@/common/menu'
import { createListeners } from '@/common/store'
import { readKeyboard } from './keyboard'
import { editorSettings } from './settingsStore'
import { onShortcutsDefined } from './shortcutDefaults'
import { shortcutLabel } from './shortcutLabel'

let version = 0
const listeners = createListeners()

function changed() {
  version++
  listeners.tell()
}

onShortcutsDefined(changed)
for (const event of ['shortcutChange', 'shortcutsReset', 'import'] as const) editorSettings.on(event, changed)
readKeyboard().then(changed, (error) => console.warn('The keyboard can not be read', error))

/** Tells of every change of a key, the user's own and those of new commands. */
export const onShortcutsChanged = listeners.subscribe

/** The key by which a command runs now; '' without one. */
export const keyOf = (command: CommandId): string => shortcutLabel(editorSettings.getShortcut(command))

/** A tooltip with the key of its command: "Rückgängig (Strg+Z)". */
export function withKey(name: string, command: CommandId | undefined): string {
  const key = command && keyOf(command)
  return key ? `${name} (${key})` : name
}

/** `withKey` for what stays on the screen: draws anew when a key changes. */
export function useWithKey(): typeof withKey {
  useSyncExternalStore(onShortcutsChanged, () => version)
  return withKey
}
