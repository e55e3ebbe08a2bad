import { useEffect, useSyncExternalStore } from 'react'
import { editorSettings, onShortcutsDefined } from '@/ui/settings'

/** What the screen that shows now can do for the menu. */
export interface MenuCommands {
  canRun(command: string): boolean
  run(command: string): void
}

let offered: MenuCommands | null = null
let version = 0
const listeners = new Set<() => void>()

function changed() {
  version++
  for (const listener of listeners) listener()
}

/** Lends the menu its commands while this screen shows. Pass the same record each time. */
export function useOfferToMenu(commands: MenuCommands) {
  useEffect(() => {
    offered = commands
    changed()
    return () => {
      if (offered === commands) offered = null
      changed()
    }
  }, [commands])
}

function subscribe(listener: () => void) {
  listeners.add(listener)
  const others = [
    onShortcutsDefined(changed),
    ...(['shortcutChange', 'shortcutsReset', 'import'] as const).map((event) =>
      editorSettings.on(event, changed),
    ),
  ]
  return () => {
    listeners.delete(listener)
    for (const stop of others) stop()
  }
}

/** The offered commands; draws anew when they or the user's keys change. */
export function useOffered(): MenuCommands | null {
  useSyncExternalStore(subscribe, () => version)
  return offered
}
