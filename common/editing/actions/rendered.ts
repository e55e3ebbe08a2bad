import { GIVING_WAY } from '@/common/audio'
import { pick } from '@/common/basics'
import {
  clipFieldsWhere,
  dropFields,
  type EditorState,
  isFreeDurationClip,
  isRemapped,
  type SpeedSettings,
  TIED_FIELDS,
  type TimelineClip,
  wholeSource,
} from '@/common/project'
import {
  curveWays,
  playedPiece,
  sourceRangeOf,
  speedCurveOf,
  speedCurveValueAt,
  withSourceRange,
} from '@/common/speed'
import { isEmpty, isUntouched, withoutColours } from '@/common/timeline'
import { pieceOf } from '../ops/cut'
import { findClip } from '../ops/find'
import { meanRate } from '../ops/limits'
import { replaceClips } from '../ops/replace'
import { retime, timesAsFast } from '../ops/retime'
import { placing, step } from '../reducer/definition'

interface Render {
  clipId: string
  /** The film of the clip alone, as long as the clip. */
  mediaId: string
  format: string
}

/** What lies between clips and what people wrote stays with the clip; the rest is in its film. */
const OUTER = clipFieldsWhere('of', 'between', 'start', 'end', 'note')

function renderedClip(clip: TimelineClip, { mediaId, format }: Render, state: EditorState): TimelineClip {
  const medium = state.media.find(({ id }) => id === mediaId)
  const { id, start, duration } = clip
  return {
    ...pick(clip, OUTER),
    id,
    start,
    ...wholeSource(duration),
    type: medium?.type === 'audio' ? 'audio' : 'video',
    mediaId,
    url: medium?.url,
    path: medium?.path,
    thumbnail: medium?.thumbnail,
    props: {
      isRendered: true,
      originalMediaId: clip.mediaId,
      renderFormat: format,
      ...pick({ ...clip.props }, GIVING_WAY),
    },
    renderedFrom: clip,
  }
}

function replaceWithRender(state: EditorState, render: Render): EditorState {
  const clip = findClip(state.tracks, render.clipId)?.clip
  if (!clip || clip.renderedFrom) return state
  return replaceClips(state, (other) => (other === clip ? [renderedClip(clip, render, state)] : undefined))
}

/** Both change their speed: a curve through so many places leads to the pictures that were seen. */
const PLACES = 60

/** The speed of a clip whose film is played along a curve. */
function speedThrough(inner: SpeedSettings | undefined, outer: SpeedSettings): SpeedSettings {
  const [own, along] = [speedCurveOf(inner), speedCurveOf(outer)!]
  const rate = inner?.rate || 1
  if (!own && rate === 1) return outer
  const { toSource } = curveWays(along)
  const points = Array.from({ length: PLACES + 1 }, (_, i) => {
    const t = i / PLACES
    return { t, v: speedCurveValueAt(along, t) * (own ? speedCurveValueAt(own, toSource(t)) : rate) }
  })
  return { ...outer, mode: 'curve', curve: { points, easing: 'linear' } }
}

/** A piece of an original as its film plays it: faster, along a curve, or on a way through it that somebody has drawn. */
function playedAs(shown: TimelineClip, film: TimelineClip): TimelineClip {
  const { speed, duration, timeRemap } = film
  if (isRemapped(film) && !isRemapped(shown))
    return { ...withSourceRange(timesAsFast(shown, meanRate(film))), timeRemap, duration }
  if (!speed || !speedCurveOf(speed) || isFreeDurationClip(shown) || isRemapped(shown))
    return timesAsFast(shown, meanRate(film))
  const through = speedThrough(shown.speed, speed)
  return { ...retime(withSourceRange(shown), through, duration), speed: through, duration }
}

/** The original where its film lies now; of a film that was cut, the same part. */
export function originalOf(clip: TimelineClip): TimelineClip | null {
  const { renderedFrom: original, id, start, takeFrom = 0 } = clip
  if (!original) return null
  // Its film may have been drawn out; there is no more than the original.
  const played = isRemapped(original) ? playedPiece(clip) : sourceRangeOf(clip)
  const length = Math.min(played.out - played.in, original.duration)
  // A tool may have made a file of a part of its film.
  const from = Math.min(played.in + takeFrom, original.duration - length)
  const isWhole = from < 1e-6 && original.duration - length < 1e-6
  const shown = isWhole ? original : pieceOf(original, from, from + length, id)
  const asFast = playedAs(shown, clip)
  // Its links are those of today, also where there is none any more, and its sound may have been taken out since.
  const silent = clip.audio?.muted && { audio: { ...asFast.audio, muted: true } }
  return { ...dropFields(asFast, TIED_FIELDS), ...silent, ...pick(clip, OUTER), id, start }
}

/**
 * The original of a film that was rendered for a frame with other bars, or other places for what lies in it; nothing
 * where the film fills any frame as well, or somebody has gone on working on it.
 */
export function originalForFrame(clip: TimelineClip, fillsFrame: boolean): TimelineClip | null {
  const { renderedFrom: original, locked, takeOf } = clip
  if (!original || locked || takeOf || clip.type === 'audio') return null
  if (fillsFrame && isUntouched(withoutColours(original))) return null
  const { isRendered, originalMediaId, renderFormat, ...props } = clip.props ?? {}
  const isAsRendered = isEmpty(clip.keyframes) && isEmpty(props.quality)
  return isAsRendered && isUntouched({ ...dropFields(clip, OUTER), props }) ? originalOf(clip) : null
}

function restoreOriginal(state: EditorState, { clipId }: { clipId: string }): EditorState {
  const clip = findClip(state.tracks, clipId)?.clip
  const original = clip && originalOf(clip)
  if (!original) return state
  return replaceClips(state, (other) => (other === clip ? [original] : undefined))
}

export const renderedActions = {
  REPLACE_WITH_RENDER: placing(step(replaceWithRender, 'Durch gerendertes Video ersetzen')),
  RESTORE_RENDERED_CLIP: placing(step(restoreOriginal, 'Gerenderten Clip zurücksetzen')),
}
