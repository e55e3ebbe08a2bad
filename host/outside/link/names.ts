import { sanitizeName } from '@/common/names'

/** The name of a video as people see it, fit for a file. */
export const safeTitle = (title: string): string => (title.trim() ? sanitizeName(title) : 'Video')
