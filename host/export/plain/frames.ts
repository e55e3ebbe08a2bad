import { type ExportSurfaceMeta, frameTime } from '@/common/export'
import { filePathOf } from '@/common/media/address'
import {
  clipEnd,
  type ExportTimelinePayload,
  holdsLooks,
  type MediaItem,
  type TimelineClip,
  type TimelineTrack,
  type Transition,
} from '@/common/project'
import {
  type ActiveClip,
  exportedTimeline,
  frameIndexAt,
  isEmpty,
  isUntouched,
  mediaFrameRate,
  SAME_INSTANT,
  visibleClipsAt,
} from '@/common/timeline'
import type { FrameRange } from '../windows/framePlan'

/** Frames of a film that are one source's own pictures, one after another: FFmpeg alone makes the same of them. */
export interface PlainStretch extends FrameRange {
  source: string
  /** The source's frame that the first one shows. */
  sourceFrame: number
  /** The source is a film of the same making: its pictures are taken over without encoding them again. */
  isFinished?: true
}

/** Tracks that draw nothing themselves and may change what lies under them. */
const covers = (track: TimelineTrack) => !track.hidden && holdsLooks(track)

function edgesOf(clip: TimelineClip): number[] {
  const lengths = [clip.transitionIn, clip.transitionOut, clip.transition]
    .filter((transition): transition is Transition => Boolean(transition))
    .map(({ duration }) => duration || 0.5)
  return [clip.start, clipEnd(clip)].flatMap((edge) => [
    edge,
    ...lengths.flatMap((length) => [edge - length, edge - length / 2, edge + length / 2, edge + length]),
  ])
}

/** A further encoder, and a further place where windows begin anew, must be worth it. */
const LEAST_FRAMES = 24

const isDrawnAsIs = (use: ActiveClip) =>
  use.trackGauge === 100 && !use.transitionIn && !use.transitionOut && !use.crossfadeUnderlay

function fillsFrame(medium: MediaItem, film: ExportSurfaceMeta) {
  const { width, height, interpretation, masterClipEffects, url } = medium
  return (
    width === film.width &&
    height === film.height &&
    mediaFrameRate(medium) === mediaFrameRate({ fps: film.fps }) &&
    Boolean(url?.startsWith('local-media:')) &&
    [interpretation, masterClipEffects].every(isEmpty)
  )
}

/** Where FFmpeg alone may make a film, in its order; the sources themselves are still to be looked at. */
export function plainStretches(payload: ExportTimelinePayload, film: ExportSurfaceMeta): PlainStretch[] {
  const { tracks, editorState } = payload
  const isScaled = film.width !== film.canvasWidth || film.height !== film.canvasHeight
  if (editorState.linearLightWorkflow || isScaled) return []
  const timeline = exportedTimeline(payload)
  const clips = new Map(tracks.flatMap((track) => track.clips.map((clip) => [clip.id, clip] as const)))
  const coverings = tracks.filter(covers).flatMap((track) => track.clips)

  /** The source and its frame that a film's frame shows; null where anything else can be seen. */
  const plainAt = (frame: number) => {
    const time = frameTime(film, frame)
    const [use, ...others] = visibleClipsAt(timeline, time).filter(({ guideLayer }) => !guideLayer)
    const clip = use && clips.get(use.id)
    if (!clip || others.length > 0 || clip.type !== 'video' || !isDrawnAsIs(use) || !isUntouched(clip))
      return null
    if (!use.mediaItem || !fillsFrame(use.mediaItem, film)) return null
    if (coverings.some((cover) => cover.start <= time && time <= clipEnd(cover))) return null
    return { source: filePathOf(use.mediaItem.url), sourceFrame: frameIndexAt(use.clipTime, film.fps) }
  }

  const edges = tracks
    .flatMap((track) => track.clips.flatMap(edgesOf))
    .map((time) => Math.ceil((time - film.startSec - SAME_INSTANT) * film.fps))
    .filter((frame) => frame > 0 && frame < film.totalFrames)
  const marks = [...new Set([0, ...edges, film.totalFrames])].sort((one, other) => one - other)
  const found: PlainStretch[] = []
  for (const [i, to] of marks.entries()) {
    const from = marks[i - 1]
    const first = from === undefined ? null : plainAt(from)
    if (from === undefined || !first) continue
    // Nothing begins or ends in between, so a few frames speak for all.
    const isPlain = [Math.floor((from + to) / 2), to - 1].every((frame) => {
      const shown = plainAt(frame)
      return shown?.source === first.source && shown.sourceFrame - first.sourceFrame === frame - from
    })
    if (!isPlain) continue
    const last = found.at(-1)
    const goesOn =
      last?.to === from &&
      last.source === first.source &&
      first.sourceFrame - last.sourceFrame === from - last.from
    if (goesOn) last.to = to
    else found.push({ from, to, ...first })
  }
  return found.filter(({ from, to }) => to - from >= LEAST_FRAMES)
}
