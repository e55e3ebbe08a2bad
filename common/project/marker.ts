export type MarkerCategory = 'default' | 'chapter' | 'todo' | 'beat'

/** A marker on the timeline; times in seconds. */
export interface Marker {
  id: string
  time: number
  duration?: number
  label?: string
  notes?: string
  color?: string
  category?: MarkerCategory
  isChapter?: boolean
  clipId?: string | null
}

/** A marker inside a clip; `time` counts from the clip's start. */
export type ClipMarker = Pick<Marker, 'id' | 'time' | 'label' | 'color'>
