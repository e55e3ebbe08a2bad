import { useEffect, useSyncExternalStore } from 'react'
import { createOffer, createStore } from '@/common/store'
import { onShortcutsChanged } from '@/ui/settings'
import type { MenuEntry } from '@/ui/shell/kit'

/** A menu that a screen adds to the bar. One that the application has too, becomes one with it. */
export interface ScreenMenu {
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

const offered = createOffer<MenuCommands>()
const screenMenus = createOffer<ScreenMenus>()
/** Counts them. */
const changes = createStore(0)
const changed = () => changes.set((count) => count + 1)
onShortcutsChanged(changed)

function useLent<T>({ offer }: { offer(own: T): () => void }, own: T) {
  useEffect(() => {
    const takeAway = offer(own)
    changed()
    return () => {
      takeAway()
      changed()
    }
  }, [offer, own])
}

/** Lends the menu its commands while this screen shows. Pass the same record each time. */
export const useOfferToMenu = (commands: MenuCommands) => useLent(offered, commands)

/** Puts a screen's menus into the bar while it shows. Pass the same record each time. */
export const useScreenMenus = (menus: ScreenMenus) => useLent(screenMenus, menus)

/** The offered commands; draws anew when they or the user's keys change. */
export function useOffered(): MenuCommands | null {
  useSyncExternalStore(changes.subscribe, changes.get)
  return offered.get()
}

export function useMenusOfScreen(): ScreenMenus | null {
  useSyncExternalStore(changes.subscribe, changes.get)
  return screenMenus.get()
}
