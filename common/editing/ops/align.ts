import { thousandths } from '@/common/basics'
import { freePartOf } from '@/common/frame'
import { type Span, toEqualGaps } from '@/common/geometry'
import { clipAtTime, ownWays, savedPictureAt, throughMatrix } from '@/common/layout'
import { type EditorState, hasPlace, mediumOf, type Point, type TimelineClip } from '@/common/project'
import { type ActiveClip, parentAmong } from '@/common/timeline'
import { findClip, mapAllClips } from './find'
import { heldClips } from './locks'
import { sizeOf } from './marks'
import { changed } from './spreadPlace'

type AlignType = 'left' | 'centerH' | 'right' | 'top' | 'centerV' | 'bottom' | 'distributeH' | 'distributeV'

export interface Align {
  clipIds: string[]
  alignType: AlignType
  canvasWidth?: number
  canvasHeight?: number
  /** The moment at which they are seen so; other clips may lead them elsewhere at another one. */
  time?: number
  /** The edges of clips as they are drawn, in canvas pixels from its top left. */
  drawn?: Record<string, { x: number; y: number; width: number; height: number }>
}

/** Pixels. */
const NOTHING = 1e-6
const POSITIONS = { x: 'posX', y: 'posY' } as const

const around = (middle: number, length: number): Span => ({
  low: middle - length / 2,
  high: middle + length / 2,
})

/** The edges of a clip along one axis, from the canvas's middle. */
function spanOf(
  state: EditorState,
  clip: TimelineClip,
  axis: 'x' | 'y',
  canvas: { x: number; y: number },
  drawn: Align['drawn'],
): Span {
  const box = drawn?.[clip.id]
  const side = axis === 'x' ? 'width' : 'height'
  if (box) return around(box[axis] + (box[side] - canvas[axis]) / 2, box[side])
  const medium = mediumOf(clip, state.media)
  const frame = { width: canvas.x, height: canvas.y }
  const place = savedPictureAt({ ...clip, animation: undefined }, medium, frame)
  const length = ['text', 'sticker', 'shape', 'graphic'].includes(clip.type) ? sizeOf(clip)[side] : null
  if (!place) return around(clip.props?.[POSITIONS[axis]] ?? 0, length ?? 0)
  if (length !== null) return around(throughMatrix(place.matrix, { x: 0.5, y: 0.5 })[axis], length)
  const { x0, y0, x1, y1 } = place.seen
  const corners = [x0, x1].flatMap((x) => [y0, y1].map((y) => throughMatrix(place.matrix, { x, y })[axis]))
  return { low: Math.min(...corners), high: Math.max(...corners) }
}

/** How far each clip moves, so that all of them lie on one line or equally far from each other. */
function alignedBy(type: AlignType, spans: ReadonlyMap<string, Span>): Map<string, number> {
  const all = [...spans]
  const middleOf = ({ low, high }: Span) => (low + high) / 2
  if (type.startsWith('distribute')) return toEqualGaps(spans)
  const low = Math.min(...all.map(([, span]) => span.low))
  const high = Math.max(...all.map(([, span]) => span.high))
  if (type === 'left' || type === 'top') return new Map(all.map(([id, span]) => [id, low - span.low]))
  if (type === 'right' || type === 'bottom') return new Map(all.map(([id, span]) => [id, high - span.high]))
  return new Map(all.map(([id, span]) => [id, (low + high) / 2 - middleOf(span)]))
}

/** A small picture takes the box that it is limited to along. */
function withBox(clip: TimelineClip, axis: 'x' | 'y', percent: number): TimelineClip {
  const box = freePartOf(clip.props)
  if (!box) return clip
  return { ...clip, props: { ...clip.props, clipRect: { ...box, [axis]: thousandths(box[axis] + percent) } } }
}

/** What moves keeps its way. */
const moved = (clip: TimelineClip, way: Point) =>
  (['x', 'y'] as const)
    .filter((axis) => Math.abs(way[axis]) >= NOTHING)
    .reduce((next, axis) => changed(next, POSITIONS[axis], (value) => value + way[axis]), clip)

export function align(state: EditorState, payload: Align): EditorState {
  const { alignType, clipIds, drawn, time } = payload
  const axis = ['left', 'centerH', 'right', 'distributeH'].includes(alignType) ? 'x' : 'y'
  const canvas = { x: payload.canvasWidth || 1920, y: payload.canvasHeight || 1080 }
  const clips = clipIds
    .map((id) => findClip(state.tracks, id)?.clip)
    .filter((clip) => clip !== undefined && hasPlace(clip))
  if (clips.length < 2) return state
  const spans = new Map(clips.map((clip) => [clip!.id, spanOf(state, clip!, axis, canvas, drawn)]))
  const moves = alignedBy(alignType, spans)
  const held = heldClips(state.tracks)
  // Where none but locked ones would move, trying it tells people why nothing happens.
  if ([...moves].some(([id, by]) => Math.abs(by) >= NOTHING && !held.has(id)))
    for (const id of held) moves.delete(id)
  const all = state.tracks.flatMap((track) => track.clips)
  const isThere = ({ start, duration }: TimelineClip) =>
    time === undefined || (start <= time && time < start + duration)
  const active = (clip: TimelineClip) => clipAtTime(clip as ActiveClip, time ?? clip.start)
  const leaders = all.filter(isThere).map(active)
  /** How far the clip that this one follows takes it along. */
  const ledBy = (clip: TimelineClip, ways = 0): number => {
    const leader = ways < all.length ? parentAmong(clip, all) : undefined
    return leader ? (moves.get(leader.id) ?? ledBy(leader, ways + 1)) : 0
  }
  const { fps, tracks } = state
  /** Other clips, a surface or its depth may scale and turn the ways of a clip's own place. */
  const ownWay = (clip: TimelineClip, by: number) => {
    const at = time ?? clip.start
    const scene = { width: canvas.x, height: canvas.y, time: at, fps, clips: leaders, tracks }
    return ownWays({ ...active(clip), animation: undefined }, scene)({ x: 0, y: 0, [axis]: by })
  }
  return mapAllClips(state, (clip) => {
    const by = moves.has(clip.id) ? moves.get(clip.id)! - ledBy(clip) : 0
    if (Math.abs(by) < NOTHING) return clip
    return withBox(moved(clip, ownWay(clip, by)), axis, (100 * moves.get(clip.id)!) / canvas[axis])
  })
}
