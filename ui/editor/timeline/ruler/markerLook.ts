import { DEFAULT_MARKER_COLOR } from '@/common/markers'
import type { Marker, MarkerCategory } from '@/common/project'

export const MARKER_CATEGORIES: { id: MarkerCategory; color: string }[] = [
  { id: 'default', color: DEFAULT_MARKER_COLOR },
  { id: 'chapter', color: 'var(--color-accent)' },
  { id: 'todo', color: '#ff6b6b' },
  { id: 'beat', color: '#a855f7' },
]

export const markerColor = ({ color, category }: Marker) =>
  color || MARKER_CATEGORIES.find(({ id }) => id === category)?.color || DEFAULT_MARKER_COLOR

export function markerTitle({ isChapter, label, time, category }: Marker): string {
  const suffix = category && category !== 'default' ? ` [${category}]` : ''
  return `${isChapter ? '📖 ' : ''}${label || 'Marker'} (${time.toFixed(2)}s)${suffix}`
}
