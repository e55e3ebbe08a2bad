import { useSyncExternalStore } from 'react'

const followWindow = (changed: () => void) => {
  window.addEventListener('resize', changed)
  return () => window.removeEventListener('resize', changed)
}

export const useWindowHeight = () => useSyncExternalStore(followWindow, () => window.innerHeight)

export const useWindowWidth = () => useSyncExternalStore(followWindow, () => window.innerWidth)
