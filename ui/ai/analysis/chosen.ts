import type { MediaItem } from '@/common/project'

/** The medium that the dialog is about: a menu sets it before it opens the dialog. */
export const chosenMedium: { item: MediaItem | null } = { item: null }
