import { useEffect, useSyncExternalStore } from 'react'
import { onShortcutsChanged } from '@/ui/settings'
import type { MenuEntry } from '@/ui/shell/kit'

/** A menu that a screen adds to the bar. One that the application has too, becomes one with it. */
interface ScreenMenu {
  label: string
  /** Made when the menu opens. */
  entries(): MenuEntry[]
}

/** What the screen that shows now can do for the menu. */
export interface MenuCommands {
  canRun(command: string): boolean
  run(command: string): void
}

export interface ScreenMenus {
  menus: readonly ScreenMenu[]
  /** Commands that stand in these menus already. */
  commands: readonly string[]
}

let offered: MenuCommands | null = null
let screenMenus: ScreenMenus | null = null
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
  const stop = onShortcutsChanged(changed)
  return () => {
    listeners.delete(listener)
    stop()
  }
}

/** The offered commands; draws anew when they or the user's keys change. */
export function useOffered(): MenuCommands | null {
  useSyncExternalStore(subscribe, () => version)
  return offered
}

/** Puts a screen's menus into the bar while it shows. Pass the same record each time. */
export function useScreenMenus(menus: ScreenMenus) {
  useEffect(() => {
    screenMenus = menus
    changed()
    return () => {
      if (screenMenus === menus) screenMenus = null
      changed()
    }
  }, [menus])
}

export function useMenusOfScreen(): ScreenMenus | null {
  useSyncExternalStore(subscribe, () => version)
  return screenMenus
}
