import { type ExportSource, type HdrMode, renderRangeOf } from '@/common/export'
import { stretchOf } from '@/common/export/interchange'
import { type HdrInfo, hdrInfoOf } from '@/common/media'
import type { EditorState } from '@/common/project'
import { drawnClips } from '@/common/timeline'

type Footage = Pick<EditorState, 'tracks' | 'media'> & Partial<Pick<EditorState, 'compositions'>>

/** Seconds for which each medium is shown, also within other compositions. */
function shownMedia({ tracks, compositions }: Footage): Map<string, number> {
  const shown = new Map<string, number>()
  for (const { mediaId, duration } of drawnClips(tracks, compositions))
    if (mediaId) shown.set(mediaId, (shown.get(mediaId) ?? 0) + duration)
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

/** What to propose for a film: HDR when most of what it shows has more light than usual. */
export function proposedHdr(project: Footage & Omit<ExportSource, keyof Footage>): HdrMode | undefined {
  const state = { ...project, tracks: stretchOf(project.tracks, renderRangeOf(project)) }
  const shown = shownMedia(state)
  let [bright, all] = [0, 0]
  for (const medium of state.media) {
    const seconds = shown.get(medium.id) ?? 0
    all += seconds
    if (MODES[hdrInfoOf(medium).transferFunction]) bright += seconds
  }
  return bright > all / 2 ? hdrFootageOf(state)?.mode : undefined
}
