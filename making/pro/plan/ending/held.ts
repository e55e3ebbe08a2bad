import { filterValues, isNumber, mapValues, pick } from '@/common/basics'
import { trackByPlanName } from '@/common/editing'
import { keyframeValueAt } from '@/common/keyframes'
import { lastPictureTime } from '@/common/plan'
import {
  type ClipAnimation,
  type ClipProps,
  clipEnd,
  clipIs,
  type EditorState,
  type MediaItem,
  sourceRange,
  type TimelineClip,
  type TimelineTrack,
} from '@/common/project'
import { mediaFrameRate } from '@/common/timeline'

const USUAL_FPS = 25

/** The clip that the film ends with; `talk` passes over an ending that was built before. */
export function lastMainClip(
  state: Pick<EditorState, 'tracks'>,
  { talk = false } = {},
): { track: TimelineTrack; clip: TimelineClip } | null {
  const track = trackByPlanName(state, 'Main Track')
  const clips = (track?.clips ?? []).filter((one) => clipIs(one, 'fitted') && !(talk && one.isEnding))
  const latest = Math.max(...clips.map(clipEnd))
  const clip = clips.find((one) => clipEnd(one) === latest)
  return track && clip ? { track, clip } : null
}

/** The look that keyframes have led to by the clip's end. */
const lastLook = ({ keyframes = {}, duration }: TimelineClip): ClipProps =>
  mapValues(
    filterValues(keyframes, (list) => list.length > 0 && list.every(({ value }) => isNumber(value))),
    (_, name) => keyframeValueAt(keyframes, name, duration),
  )

/** The clip's own last picture, that stands without a sound. */
export function heldClip(
  clip: TimelineClip,
  medium: MediaItem | undefined,
  { id, holdS, animation }: { id: string; holdS: number; animation?: ClipAnimation },
): TimelineClip {
  const isStill = clip.type === 'image' && !clip.isFreezeFrame
  const picture = isStill ? 0 : lastPictureTime(clip, medium)
  const source = isStill ? holdS : 1 / (mediaFrameRate(medium) ?? USUAL_FPS)
  return {
    id,
    ...pick(clip, ['type', 'mediaId', 'compositionId', 'url', 'path', 'thumbnail']),
    title: `${clip.title || 'Clip'} · Ende`,
    start: clipEnd(clip),
    duration: holdS,
    ...sourceRange(picture, picture + source),
    originalDuration: source,
    ...(!isStill && {
      isFreezeFrame: true,
      freezeSourceTime: picture,
      speed: { mode: 'standard', rate: source / holdS },
    }),
    props: { ...clip.props, ...lastLook(clip), volume: 0 },
    audio: { ...clip.audio, volume: 0, muted: true },
    ...pick(clip, ['effectInstances', 'effects', 'blendMode', 'bezierMasks']),
    isEnding: true,
    ...(animation && { animation }),
  }
}
