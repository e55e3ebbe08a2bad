/*
 * Builds a marker's one-line title from its label, time, chapter flag and category.
 */
import type { Marker } from '@/common/project'

export function markerTitle({ isChapter, label, time, category }: Marker): string {
  const suffix = category && category !== 'default' ? ` [${category}]` : ''
  return `${isChapter ? '📖 ' : ''}${label || 'Marker'} (${time.toFixed(2)}s)${suffix}`
}
