import { useEffect, useSyncExternalStore } from 'react'
import type { MenuNeed } from '@/common/menu'

let offered: ReadonlySet<MenuNeed> = new Set()
const listeners = new Set<() => void>()

function offer(needs: readonly MenuNeed[]) {
  offered = new Set(needs)
  for (const listener of listeners) listener()
}

/** Tells the menu what it can do while this screen shows. Pass the same list each time. */
export function useOfferToMenu(needs: readonly MenuNeed[]) {
  useEffect(() => {
    offer(needs)
    return () => offer([])
  }, [needs])
}

export const useOffered = () =>
  useSyncExternalStore(
    (listener) => {
      listeners.add(listener)
      return () => void listeners.delete(listener)
    },
    () => offered,
  )
