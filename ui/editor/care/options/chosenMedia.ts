import type { MediaItem } from '@/common/project'
import { createStore } from '@/common/store'

/** The media that were chosen for a sequence. */
export const chosenMedia = createStore<readonly MediaItem[]>([])
