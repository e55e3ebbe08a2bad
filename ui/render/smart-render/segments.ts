import { clipEnd, type TimelineClip, type TimelineTrack } from '@/common/project'

const SMART_RENDER_SEGMENT_SECONDS = 5

export const smartRenderSegmentSeconds = () => SMART_RENDER_SEGMENT_SECONDS

export type SegmentHashes = Record<number, string>

export interface SmartRenderSegment {
  index: number
  /** Seconds. */
  start: number
  end: number
  hash: string
  /** Differs from the last export, or was not in it. */
  changed: boolean
}

/** Short, and the same in every run: it is stored between exports. */
export function djb2Base36(text: string): string {
  let hash = 5381
  for (let i = 0; i < text.length; i++) hash = (Math.imul(hash, 33) + text.charCodeAt(i)) | 0
  return hash.toString(36)
}

const json = (value: unknown, missing: unknown) => JSON.stringify(value ?? missing)

type OlderClip = TimelineClip & { opacity?: number; rollCrawl?: unknown; responsive?: unknown }

export function segmentClipFingerprint(clip: TimelineClip): string {
  const { opacity, rollCrawl, responsive, effectInstances = [] } = clip as OlderClip
  const effects = effectInstances.map(({ effectId, enabled, params, keyframes }) => ({
    ...{ id: effectId, enabled, params, kf: keyframes },
  }))
  return [
    ...[clip.id, clip.type, clip.mediaId ?? '', clip.start, clip.duration, clip.inPoint ?? 0],
    ...[json(clip.props, {}), json(clip.speed, {}), JSON.stringify(effects), json(clip.keyframes, {})],
    ...[clip.blendMode ?? 'normal', opacity ?? 100],
    clip.isFreezeFrame ? `freeze:${clip.freezeSourceTime}` : '',
    ...[json(rollCrawl, ''), json(responsive, ''), clip.stabilization?.status ?? ''],
  ].join('|')
}

/** Cuts a timeline into stretches of 5 s and tells which of them changed since the hashes were taken. */
export function computeSmartRenderSegments(
  tracks: readonly TimelineTrack[],
  totalDuration: number,
  previous: SegmentHashes = {},
): { segments: SmartRenderSegment[]; hashes: SegmentHashes } {
  const flags = tracks.map(({ id, muted, hidden }) => `track:${id}:${muted}:${hidden}`)
  const clips = tracks.flatMap((track) => track.clips ?? [])
  const segments = Array.from(
    { length: Math.ceil(totalDuration / SMART_RENDER_SEGMENT_SECONDS) },
    (_, index) => {
      const start = index * SMART_RENDER_SEGMENT_SECONDS
      const end = Math.min(start + SMART_RENDER_SEGMENT_SECONDS, totalDuration)
      const inside = clips.filter((clip) => clip.start < end && clipEnd(clip) > start)
      const hash = djb2Base36([...inside.map(segmentClipFingerprint), ...flags].sort().join('::'))
      return { index, start, end, hash, changed: previous[index] !== hash }
    },
  )
  return { segments, hashes: Object.fromEntries(segments.map(({ index, hash }) => [index, hash])) }
}

interface StoredFrame {
  /** Of the segment. */
  hash: string
  frame: number
  width: number
  height: number
  /** The clips that can be seen; a segment's hash leaves out some of what they show, such as texts. */
  clips: readonly TimelineClip[]
  /** When the files of the clips were changed last. */
  sourceDates: readonly number[]
}

/** Under what a rendered frame is stored. Only one found under this key may stand in for a new one. */
export const smartRenderFrameKey = ({ hash, frame, width, height, clips, sourceDates }: StoredFrame) =>
  `${hash}_f${frame}_${width}x${height}_${djb2Base36(JSON.stringify([clips, sourceDates]))}`
