import { beyondFile, sourceLengthOf } from '@/common/editing'
import {
  type EditorState,
  isFreeDurationClip,
  isRemapped,
  type MediaItem,
  sourceRange,
  type TimelineClip,
} from '@/common/project'
import { clipTimeToSourceTime, clipWays, playedSourceLength } from '@/common/speed'
import { sourceLimits } from '@/common/timeline'

/** Trim limit of clips that no source bounds. */
export const ONE_DAY = 86_400

/** What a clip shows of its source, in source seconds. */
export interface SourceStretch {
  in: number
  out: number
  from: number
  to: number
  /** Source seconds that pass in one timeline second. */
  rate: number
  /** Nothing bounds it, as in a text. */
  free: boolean
  /** Whether the clip's edges may lie anywhere: past the keyframes of a time remap it stands still. */
  endless: boolean
  /** The source time at a second of the clip and back, past its edges too. */
  toSource(time: number): number
  toClip(source: number): number
}

export function sourceStretch(clip: TimelineClip, media?: Pick<MediaItem, 'duration'>): SourceStretch {
  const start = clip.inPoint ?? clip.sourceIn ?? 0
  if (isFreeDurationClip(clip)) {
    // Graphics and moving pictures run on after a cut, so they also have a place where they begin.
    const played = playedSourceLength(clip)
    const rate = played > 0 && clip.duration > 0 ? played / clip.duration : 1
    const toSource = (time: number) => start + time * rate
    const toClip = (time: number) => (time - start) / rate
    const free = { free: true, endless: true, rate, toSource, toClip }
    return { in: start, out: toSource(clip.duration), from: 0, to: ONE_DAY, ...free }
  }
  // From the clip's length rather than its stored out point, which older edits left behind.
  const out = clipTimeToSourceTime(clip, clip.duration, media?.duration)
  const { from, to } = sourceLimits(clip, media?.duration || clip.originalDuration || 0)
  const rate = clip.duration > 0 && out > start ? (out - start) / clip.duration : 1
  return {
    in: start,
    out,
    from: Math.min(start, from),
    to: Math.max(out, to),
    rate,
    free: false,
    endless: isRemapped(clip),
    ...clipWays({ ...clip, ...sourceRange(start, out) }),
  }
}

/** The same for a clip of the film; past a short working file it goes on in what was filmed. */
export function stretchIn(
  state: Pick<EditorState, 'media' | 'compositions'>,
  clip: TimelineClip,
): SourceStretch {
  const stretch = sourceStretch(clip, { duration: sourceLengthOf(state, clip) })
  const { before, behind } = beyondFile(state, clip)
  return { ...stretch, from: stretch.from - before, to: stretch.to + behind }
}
