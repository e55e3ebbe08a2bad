import { emptyTrack, holdsWords, type TimelineTrack } from '@/common/project'

const TOUCHING = 1e-6

const isFree = ({ clips }: TimelineTrack, start: number, end: number) =>
  !clips.some((clip) => start < clip.start + clip.duration - TOUCHING && end > clip.start + TOUCHING)

/** Below captions and texts, above all pictures. */
export function graphicTrackInsertIndex(tracks: readonly TimelineTrack[]): number {
  const index = tracks.findIndex((track) => !holdsWords(track))
  return index < 0 ? tracks.length : index
}

function newTrack(tracks: readonly TimelineTrack[], name: string): TimelineTrack {
  const base = `video_${name.toLowerCase().replace(/[^a-z0-9]+/g, '_')}`
  const taken = new Set(tracks.map(({ id }) => id))
  let id = base
  for (let n = 2; taken.has(id); n++) id = `${base}_${n}`
  return {
    ...emptyTrack({ id, name, type: 'video' }),
    // What is drawn there belongs to the picture below.
    syncLock: true,
  }
}

/** A track with room for a graphic: "Grafik", "Grafik 2" …, the first that is free, or a new one. */
export function findGraphicTrack(
  tracks: readonly TimelineTrack[],
  wantedName: string | null | undefined,
  start: number,
  end: number,
): { trackId: string; added?: { track: TimelineTrack; position: number } } {
  const base = wantedName?.trim() || 'Grafik'
  for (let n = 1; ; n++) {
    const name = n === 1 ? base : `${base} ${n}`
    const known = tracks.find(
      (track) => track.type === 'video' && track.name?.trim().toLowerCase() === name.toLowerCase(),
    )
    if (!known) {
      const track = newTrack(tracks, name)
      return { trackId: track.id, added: { track, position: graphicTrackInsertIndex(tracks) } }
    }
    if (!known.locked && !known.hidden && isFree(known, start, end)) return { trackId: known.id }
  }
}
