/*
 * Makes a title usable as file name; a blank one becomes "Video".
 */
import { sanitizeName } from '@/common/names'

export const safeTitle = (title: string): string => (title.trim() ? sanitizeName(title) : 'Video')
