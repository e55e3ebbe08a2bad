import type { MediaItem } from '@/common/project'
import { createStore } from '@/common/store'

/** The media that were chosen for a sequence, and what follows once they lie in it. */
export const chosenMedia = createStore<{ items: readonly MediaItem[]; onPlaced?: () => void }>({ items: [] })
