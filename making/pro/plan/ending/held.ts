import { trackByPlanName } from '@/common/editing'
import { keyframeValueAt } from '@/common/keyframes'
import {
  type ClipAnimation,
  type ClipProps,
  clipEnd,
  type EditorState,
  type TimelineClip,
  type TimelineTrack,
} from '@/common/project'
import { sourceRangeOf } from '@/common/speed'

/** Seconds of source that the held picture stretches. */
const ENDING_SOURCE_S = 0.5
const SMALLEST_S = 0.04

/** The clip that the film ends with; `talk` passes over an ending that was built before. */
export function lastMainClip(
  state: Pick<EditorState, 'tracks'>,
  { talk = false } = {},
): { track: TimelineTrack; clip: TimelineClip } | null {
  const track = trackByPlanName(state, 'Main Track')
  const clips = (track?.clips ?? []).filter(
    ({ type, isEnding }) => (type === 'video' || type === 'image') && !(talk && isEnding),
  )
  const latest = Math.max(...clips.map(clipEnd))
  const clip = clips.find((one) => clipEnd(one) === latest)
  return track && clip ? { track, clip } : null
}

/** What follows in the source, else its last half second, else the clip's own. */
function heldStretch(clip: TimelineClip, length: number | undefined): { from: number; to: number } {
  const { in: start, out } = sourceRangeOf(clip)
  let [from, to] = [out, out + ENDING_SOURCE_S]
  if (length && to > length) {
    to = Math.max(start, length)
    from = Math.max(start, to - ENDING_SOURCE_S)
    if (to - from < 0.05) [from, to] = [Math.max(start, out - ENDING_SOURCE_S), out]
  }
  return { from, to: Math.max(to, from + SMALLEST_S) }
}

/** The look that keyframes have led to by the clip's end. */
const lastLook = ({ keyframes = {}, duration }: TimelineClip): ClipProps =>
  Object.fromEntries(
    Object.entries(keyframes)
      .filter(([, list]) => list.length > 0 && list.every(({ value }) => typeof value === 'number'))
      .map(([name]) => [name, keyframeValueAt(keyframes, name, duration)]),
  )

/** The last picture, that goes on very slowly and without a sound. */
export function heldClip(
  clip: TimelineClip,
  length: number | undefined,
  { id, holdS, animation }: { id: string; holdS: number; animation?: ClipAnimation },
): TimelineClip {
  const { from, to } = heldStretch(clip, length)
  const isStill = clip.type === 'image'
  // Backwards, the last picture is the first of the source.
  const frozenAt = clip.isFreezeFrame
    ? (clip.freezeSourceTime ?? sourceRangeOf(clip).in)
    : clip.isReversed
      ? sourceRangeOf(clip).in
      : undefined
  const source = isStill ? holdS : to - from
  const range = isStill ? { in: 0, out: holdS } : { in: from, out: to }
  return {
    id,
    type: clip.type,
    title: `${clip.title || 'Clip'} · Ende`,
    start: clipEnd(clip),
    duration: holdS,
    mediaId: clip.mediaId,
    url: clip.url,
    path: clip.path,
    thumbnail: clip.thumbnail,
    inPoint: range.in,
    sourceIn: range.in,
    outPoint: range.out,
    sourceOut: range.out,
    originalDuration: source,
    ...(frozenAt !== undefined && { isFreezeFrame: true, freezeSourceTime: frozenAt }),
    ...(!isStill && { speed: { mode: 'standard', rate: source / holdS } }),
    props: { ...clip.props, ...lastLook(clip), volume: 0 },
    audio: { ...clip.audio, volume: 0, muted: true },
    ...(clip.effectInstances && { effectInstances: clip.effectInstances }),
    ...(clip.effects && { effects: clip.effects }),
    ...(clip.blendMode && { blendMode: clip.blendMode }),
    ...(clip.bezierMasks && { bezierMasks: clip.bezierMasks }),
    isEnding: true,
    ...(animation && { animation }),
  }
}
