import { clipEnd, type TimelineClip } from '@/common/project'

/** Which part of a lane's height something takes. */
interface RowPlace {
  row: number
  rows: number
}

export const WHOLE_HEIGHT: RowPlace = { row: 0, rows: 1 }

/** Clips that are heard at the same time share the height, so that each can be seen and clicked. */
export function rowPlaces(clips: readonly TimelineClip[]): Map<string, RowPlace> {
  const places = new Map<string, RowPlace>()
  let together: TimelineClip[] = []
  let ends: number[] = []
  const settle = () => {
    for (const { id } of together) places.get(id)!.rows = ends.length
    together = []
    ends = []
  }
  for (const clip of clips.toSorted((one, other) => one.start - other.start)) {
    const isFree = (end: number) => end <= clip.start + 0.001
    if (ends.every(isFree)) settle()
    const free = ends.findIndex(isFree)
    const row = free < 0 ? ends.length : free
    ends[row] = clipEnd(clip)
    together.push(clip)
    places.set(clip.id, { row, rows: 1 })
  }
  settle()
  return places
}
