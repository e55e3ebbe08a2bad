import { distinct, searchable } from '@/common/basics'
import { type EditorState, isInClip, type Marker, type MarkerCategory, wholesOf } from '@/common/project'

export const DEFAULT_MARKER_COLOR = '#FFD700'

export const MARKER_CATEGORY_COLORS: Readonly<Record<MarkerCategory, string>> = {
  default: DEFAULT_MARKER_COLOR,
  chapter: '#6AA7FF',
  todo: '#FF6B6B',
  beat: '#A855F7',
}

/** Its own colour, else that of its kind. Gold is what each marker begins with; older chapters name one of the window's. */
export function markerColor({ color, category = 'default' }: Pick<Marker, 'color' | 'category'>): string {
  const isOwn = color?.startsWith('#') && color.toUpperCase() !== DEFAULT_MARKER_COLOR
  return isOwn ? color! : (MARKER_CATEGORY_COLORS[category] ?? DEFAULT_MARKER_COLOR)
}

export const MARKER_CATEGORY_LABELS: Record<string, string> = {
  default: 'Standard',
  chapter: 'Kapitel',
  todo: 'To-do',
  beat: 'Beat',
  clip: 'Clip-Marke',
}

/** A marker of the timeline or of a clip, as lists show it; times in timeline seconds. */
export interface MarkerRow {
  key: string
  kind: 'sequence' | 'clip'
  id: string
  clipId: string | null
  clipName: string
  name: string
  comment: string
  in: number
  out: number
  duration: number
  color: string
  category: string
}

const seconds = (value: unknown) => {
  const number = Number(value ?? 0)
  return Number.isFinite(number) ? number : 0
}

export function collectMarkerRows(state: Pick<EditorState, 'markers' | 'tracks'>): MarkerRow[] {
  const sequence = (state.markers ?? []).map((marker): MarkerRow => {
    const start = seconds(marker.time)
    const duration = Math.max(0, seconds(marker.duration))
    return {
      key: `seq:${marker.id}`,
      kind: 'sequence',
      id: marker.id,
      clipId: marker.clipId ?? null,
      clipName: '',
      name: marker.label || '',
      comment: marker.notes || '',
      in: start,
      out: start + duration,
      duration,
      color: markerColor(marker),
      category: marker.category || 'default',
    }
  })
  const clips = (state.tracks ?? []).flatMap((track) => track.clips ?? [])
  const inClips = clips.flatMap((clip) =>
    (clip.markers ?? [])
      .filter((marker) => isInClip(clip, marker))
      .map((marker): MarkerRow => {
        const time = seconds(clip.start) + seconds(marker.time)
        return {
          // Somebody may cut the clip while another one names its marker.
          key: `clip:${wholesOf(clip.id).at(-1)}:${marker.id}`,
          kind: 'clip',
          id: marker.id,
          clipId: clip.id,
          clipName: clip.title || clip.name || '',
          name: marker.label || '',
          comment: '',
          in: time,
          out: time,
          duration: 0,
          color: marker.color || DEFAULT_MARKER_COLOR,
          category: 'clip',
        }
      }),
  )
  return [...sequence, ...inClips].sort((a, b) => a.in - b.in || a.key.localeCompare(b.key))
}

export function filterMarkerRows(
  rows: MarkerRow[],
  { category = 'all', color = 'all', query = '' }: Partial<Record<'category' | 'color' | 'query', string>>,
): MarkerRow[] {
  const words = searchable(query.trim())
  return rows.filter(
    (row) =>
      (category === 'all' || row.category === category) &&
      (color === 'all' || row.color.toLowerCase() === color.toLowerCase()) &&
      [row.name, row.comment, row.clipName].some((text) => searchable(text).includes(words)),
  )
}

/** The colours in use, each in its first spelling. */
export const markerColors = (rows: MarkerRow[]): string[] => distinct(rows.map(({ color }) => color))
