import { clamp, getOrMake, millionths, thousandths } from '@/common/basics'
import { actionWith, type EditorAction, isHeld, newSourceOf } from '@/common/editing'
import { filePathOf, hdrInfoOf } from '@/common/media'
import type { EditorState, MediaItem, TimelineClip } from '@/common/project'
import { exactFrameRate } from '@/common/time'
import { clipWindow, runsForwards } from '@/common/timeline'
import type { PersistedMedium } from '@/making/world/media'

/** Seconds of the source that are kept around each stretch. */
export const MARGIN_S = 2
/** Stretches that lie no further apart share a file. */
export const JOIN_GAP_S = 60
/** Only sources of which less is used are worth it. */
export const USED_SHARE = 0.1
const LARGEST_SHARE = 0.9

/** A clip and the stretch of its source that it plays. */
export interface Use {
  clip: TimelineClip
  a: number
  b: number
}

export interface UseGroup {
  a: number
  b: number
  clips: TimelineClip[]
}

/** Stretches near to each other, together. */
export function groupUses(uses: readonly Use[]): UseGroup[] {
  const groups: UseGroup[] = []
  for (const { clip, a, b } of [...uses].sort((one, other) => one.a - other.a)) {
    const last = groups.at(-1)
    if (last && a - last.b <= JOIN_GAP_S) {
      last.b = Math.max(last.b, b)
      last.clips.push(clip)
    } else groups.push({ a, b, clips: [clip] })
  }
  return groups
}

function usesByMedium({ tracks, media }: Pick<EditorState, 'tracks' | 'media'>) {
  const lengths = new Map(media.map(({ id, duration }) => [id, duration ?? 0]))
  const uses = new Map<string, Use[]>()
  // A locked clip keeps its file, so that a short one would be cut for nobody.
  const free = tracks.flatMap((track) => track.clips.filter((clip) => !isHeld(track, clip)))
  for (const clip of free) {
    const window =
      clip.type === 'video' && clip.mediaId && runsForwards(clip)
        ? clipWindow(clip, lengths.get(clip.mediaId))
        : null
    if (window) getOrMake(uses, clip.mediaId!, () => []).push({ clip, a: window.start, b: window.end })
  }
  return uses
}

/** A file that began between two pictures of its source would show each of them too early. */
export function pictureStart(seconds: number, fps: number | undefined): number {
  if (!fps) return thousandths(seconds)
  const rate = exactFrameRate(fps)
  return Math.floor((Math.floor(seconds * rate + 1e-6) / rate) * 1e6) / 1e6
}

/** Whether a working file shows all that its source does: it has ordinary light and colours, and no transparency. */
const isWholeInPieces = (media: MediaItem) =>
  !hdrInfoOf(media).isHDR && !media.traits?.hasAlpha && /^(yuvj?420p|nv12)?$/.test(media.pixelFormat ?? '')

/** The pieces that are worth cutting out of long sources. */
export function excerptSpans(state: Pick<EditorState, 'tracks' | 'media'>) {
  return [...usesByMedium(state)].flatMap(([mediaId, uses]) => {
    const media = state.media.find(({ id }) => id === mediaId) ?? null
    const first = uses[0]!.clip
    const length = media?.duration || first.originalDuration || 0
    const used = uses.reduce((sum, { a, b }) => sum + b - a, 0)
    const source = filePathOf(media?.path || first.path || media?.url || first.url)
    if (!(length > 0) || used >= length * USED_SHARE || !source) return []
    if (media && !isWholeInPieces(media)) return []
    return groupUses(uses).flatMap(({ a, b, clips }) => {
      const startS = pictureStart(clamp(a - MARGIN_S, 0, length), media?.fps)
      const endS = thousandths(clamp(b + MARGIN_S, 0, length))
      if (endS - startS >= length * LARGEST_SHARE) return []
      return [{ mediaId, media, source, startS, endS, clipIds: clips.map(({ id }) => id) }]
    })
  })
}

export type ExcerptSpan = ReturnType<typeof excerptSpans>[number]

interface RepointOptions {
  /** Laid over the new medium. */
  meta?: Partial<MediaItem> | null
  /** How far inside of the span's source a clip's own source begins. */
  shiftOf?: (clip: TimelineClip) => number
}

/** Adds the new file to the media and has the clips play it, each at the same picture as before. */
export function repointActions(
  state: Pick<EditorState, 'tracks' | 'media'>,
  span: ExcerptSpan,
  saved: PersistedMedium,
  name: string,
  { meta, shiftOf = () => 0 }: RepointOptions = {},
): EditorAction[] {
  const { duration: given, ...more } = meta ?? {}
  const duration = thousandths(given ?? span.endS - span.startS)
  const { width, height, fps, thumbnail, masterClipEffects } = span.media ?? {}
  const item = {
    name,
    type: 'video',
    ...saved,
    width,
    height,
    fps,
    thumbnail,
    masterClipEffects,
    duration,
    source: 'excerpt',
    excerptOf: span.mediaId,
    excerptStartS: span.startS,
    ...more,
  } as MediaItem
  const ids = new Set(span.clipIds)
  const clips = state.tracks.flatMap((track) => track.clips).filter((clip) => ids.has(clip.id))
  return [
    { type: 'ADD_MEDIA', payload: item },
    ...clips.flatMap((clip): EditorAction[] => {
      const window = clipWindow(clip, span.media?.duration)
      if (!window) return []
      const shift = (shiftOf(clip) || 0) - span.startS
      return [
        actionWith('REPLACE_CLIP_SOURCE', {
          clipId: clip.id,
          ...newSourceOf(item),
          // Rounded to thousandths of a second, a cut would show the picture beside it.
          newInPoint: Math.max(0, millionths(window.start + shift)),
          newOutPoint: millionths(window.end + shift),
          sameTakeFrom: -shift,
        }),
      ]
    }),
  ]
}
