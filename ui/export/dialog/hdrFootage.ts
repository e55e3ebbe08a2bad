import type { HdrMode } from '@/common/export'
import { type HdrInfo, hdrInfoOf } from '@/common/media'
import type { EditorState, TimelineTrack } from '@/common/project'
import { compositionOf } from '@/common/timeline'

type Footage = Pick<EditorState, 'tracks' | 'media'> & Partial<Pick<EditorState, 'compositions'>>

/** Ids of what the clips show, also of those within other compositions. */
function shownMedia({ tracks, compositions }: Footage): Set<string | null | undefined> {
  const shown = new Set<string | null | undefined>()
  const seen = new Set<TimelineTrack[]>()
  const look = (tracks: TimelineTrack[]) => {
    if (seen.has(tracks)) return
    seen.add(tracks)
    for (const clip of tracks.filter(({ hidden }) => !hidden).flatMap(({ clips }) => clips)) {
      shown.add(clip.mediaId)
      const inner = compositionOf(clip, compositions)
      if (inner) look(inner.tracks)
    }
  }
  look(tracks)
  return shown
}

const MODES: Readonly<Partial<Record<HdrInfo['transferFunction'], HdrMode>>> = { pq: 'hdr10', hlg: 'hlg' }

/** The kind of HDR film that fits the film's footage; null when that has no more light than usual. */
export function hdrFootageOf(state: Footage) {
  const shown = shownMedia(state)
  for (const medium of state.media) {
    const { transferFunction, maxCLL, maxFALL } = hdrInfoOf(medium)
    const mode = MODES[transferFunction]
    if (mode && shown.has(medium.id)) return { mode, lightLevels: { maxCLL, maxFALL } }
  }
  return null
}
