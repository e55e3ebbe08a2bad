/*
 * Gives components the window's inner height or width and renders them again when a resize changes
 * it.
 */
import { useSyncExternalStore } from 'react'
import { listen } from '@/ui/shell/kit'

const followWindow = (changed: () => void) => listen(window, { resize: changed })

export const useWindowHeight = () => useSyncExternalStore(followWindow, () => window.innerHeight)

export const useWindowWidth = () => useSyncExternalStore(followWindow, () => window.innerWidth)
