import { millionths } from '@/common/basics'
import { pieceOf } from '@/common/editing'
import { clipEnd, type MediaItem, type TimelineClip, type TimelineTrack } from '@/common/project'
import type { DuzRecipe, RecipeSegment, RecipeText } from '@/common/recipe'
import { sourceRangeOf } from '@/common/speed'
import { textOf } from '@/common/text'
import type { RecipePreservedFields, SegmentMeta } from './preserved'

export interface EditedProject {
  tracks: readonly TimelineTrack[]
  media: readonly Pick<MediaItem, 'id' | 'name' | 'title' | 'type' | 'duration' | 'size'>[]
  preservedFields: RecipePreservedFields
  /** The backend's id of each medium; null for its only source. */
  sourceFileByMediaId: Readonly<Record<string, string | number | null>>
  /** Bytes of each of its files. */
  sizeByMediaId?: Readonly<Record<string, number>>
}

const byStart = (a: TimelineClip, b: TimelineClip) => a.start - b.start

/** The backend's id of a clip's source; undefined for one that it doesn't have. */
export function sourceFileOf(
  { mediaId, type }: Pick<TimelineClip, 'mediaId' | 'type'>,
  { media, preservedFields, sourceFileByMediaId, sizeByMediaId = {} }: EditedProject,
): string | number | null | undefined {
  // Colours, shapes and compositions have no medium either, and are no source.
  if (mediaId == null) return type === 'video' ? null : undefined
  const size = media.find(({ id }) => id === mediaId)?.size
  // Another file has taken the place of the one that it has.
  if ((sizeByMediaId[mediaId] || size) !== size) return undefined
  if (Object.hasOwn(sourceFileByMediaId, mediaId)) return sourceFileByMediaId[mediaId]
  return preservedFields.__source_files_original?.find(({ id }) => String(id) === mediaId)?.id
}

/** A clip that was cut in two is two pieces of one segment. */
function metaOf(clip: TimelineClip, project: EditedProject): Partial<SegmentMeta> {
  const all = project.preservedFields.__segmentMeta ?? {}
  if (all[clip.id]) return all[clip.id]!
  const file = sourceFileOf(clip, project) ?? null
  const at = sourceRangeOf(clip).in
  const isPiece = ({ __source: source }: SegmentMeta) =>
    String(source.file ?? null) === String(file) && source.from <= at && at < source.to
  return Object.values(all).find(isPiece) ?? {}
}

function segmentOf(clip: TimelineClip, project: EditedProject): RecipeSegment {
  const {
    __speed_original: speed,
    __had_transition_out: hadTransition,
    __source: _,
    ...kept
  } = metaOf(clip, project)
  const range = sourceRangeOf(clip)
  const length = project.media.find(({ id }) => id === clip.mediaId)?.duration || clip.originalDuration
  const end = Math.max(range.in, length ? Math.min(range.out, length) : range.out)
  const rate = clip.duration > 0 ? millionths((range.out - range.in) / clip.duration) : 1
  return {
    id: clip.id,
    source_file: sourceFileOf(clip, project) ?? null,
    start_time: millionths(clip.start),
    end_time: millionths(clipEnd(clip)),
    source_start_time: millionths(range.in),
    source_end_time: millionths(end),
    speed: { ...speed, rate },
    effects: (clip.effects ?? []) as unknown[],
    ...((clip.transitionOut || hadTransition) && { transition_out: clip.transitionOut ?? null }),
    ...kept,
  } as RecipeSegment
}

function overlayOf(clip: TimelineClip, { preservedFields }: EditedProject): RecipeText {
  const {
    __originalIndex: _,
    __caption_snapshot: caption,
    ...kept
  } = preservedFields.__textOverlayMeta?.[clip.id] ?? {}
  const { props = {} } = clip
  const times = { start_time: millionths(clip.start), end_time: millionths(clipEnd(clip)) }
  if (!caption)
    return {
      ...kept,
      // What was written here counts, not what came with it.
      content: String(props.text ?? props.content ?? textOf(clip)),
      ...times,
      style: (props.style ?? {}) as RecipeText['style'],
    }
  const content = textOf(clip)
  return { ...caption, content, ...times, props: { ...(clip.props ?? caption.props), text: content } }
}

/** What the film here shows; the rest was switched off. */
export const seenClips = (tracks: readonly TimelineTrack[]) =>
  tracks.filter(({ hidden }) => !hidden).flatMap(({ clips }) => clips.filter(({ disabled }) => !disabled))
const isText = ({ type }: TimelineClip) => type === 'text'
export const videoClips = (tracks: readonly TimelineTrack[]) =>
  seenClips(tracks.filter(({ type }) => type === 'video')).filter((clip) => !isText(clip))
export const textClips = (tracks: readonly TimelineTrack[]) => seenClips(tracks).filter(isText)

/** Less than that is rounding. */
const NOTHING_S = 1e-4

/** The backend shows one picture after the other: what lies on top is seen, and what it covers is left out. */
export function onePicture(project: EditedProject): { seen: TimelineClip[]; covered: TimelineClip[] } {
  const seen: TimelineClip[] = []
  const covered: TimelineClip[] = []
  // The first track lies on top.
  for (const clip of videoClips(project.tracks)) {
    if (sourceFileOf(clip, project) === undefined) continue
    const [start, end] = [clip.start, clipEnd(clip)]
    const above = seen.filter((one) => clipEnd(one) > start + NOTHING_S && one.start < end - NOTHING_S)
    if (above.length === 0) {
      seen.push(clip)
      continue
    }
    covered.push(clip)
    const froms = [start, ...above.map(clipEnd)].toSorted((a, b) => a - b)
    const tos = [...above.map((one) => one.start), end].toSorted((a, b) => a - b)
    const free = froms.flatMap((from, index) => (tos[index]! - from > NOTHING_S ? [[from, tos[index]!]] : []))
    for (const [index, [from, to]] of free.entries())
      seen.push(pieceOf(clip, from! - start, to! - start, index ? `${clip.id}_${index + 1}` : clip.id))
  }
  return { seen: seen.toSorted(byStart), covered }
}

/** The edited project in the backend's own words, with everything in it that the editor doesn't know. */
export function serializeRecipe(project: EditedProject): DuzRecipe {
  const { tracks, preservedFields } = project
  if (!Array.isArray(tracks)) throw new Error('serializeRecipe: tracks must be an array')
  const { __source_files_original, __segmentMeta: _, __textOverlayMeta: texts, ...kept } = preservedFields
  const place = (clip: TimelineClip) => texts?.[clip.id]?.__originalIndex ?? Infinity
  const segments = onePicture(project).seen.map((clip) => segmentOf(clip, project))
  const overlays = textClips(tracks)
    .toSorted((a, b) => place(a) - place(b) || byStart(a, b))
    .map((clip) => overlayOf(clip, project))
  const total = Math.max(0, ...[...segments, ...overlays].map(({ end_time }) => end_time ?? 0))
  const timeline = kept.timeline as DuzRecipe['timeline']
  return structuredClone({
    ...kept,
    ...((timeline || total > 0) && { timeline: { ...timeline, total_duration: total } }),
    source_files: [...(__source_files_original ?? [])],
    segments,
    text_overlays: overlays,
  })
}
