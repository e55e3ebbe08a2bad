import { basename, isAbsolute, join } from 'node:path'
import {
  clipAudioSourceSpan,
  clipCarriesAudio,
  clipLoudnessPoints,
  isTrackAudible,
  trackLevelOf,
} from '@/common/audio'
import type { AudioSegmentRef, SegmentedClip } from '@/common/export'
import { filePathOf, toLocalMediaUrl } from '@/common/media/address'
import type {
  ExportMedia,
  ExportTimelinePayload,
  TimelineClip,
  TimelineTrack,
  TrackControls,
} from '@/common/project'
import { createSerialQueue, failureOf, runProgram } from '@/host/media'
import { throwIfAborted } from './failures'

/** Keeps rounding from cutting off a clip's last samples. */
const PAD_SECONDS = 0.5
const CONCURRENCY = 3

interface Cut {
  source: string
  /** Seconds into the file. */
  start: number
  /** None for a clip without a length: it plays to the end of its file. */
  length: number | null
}

export interface SegmentOptions {
  tmpDir: string
  ffmpeg: string
  log?: (message: string) => void
  signal?: AbortSignal
}

/** The file on this machine behind a clip; the clip's own reference goes first. */
export function localFileOf(clip: TimelineClip, media?: ExportMedia): string | null {
  for (const address of [clip.url, media?.url, clip.path, media?.path, clip.src]) {
    const path = filePathOf(address)
    if (isAbsolute(path)) return path
  }
  return null
}

/** What to cut for a clip, and the source time at which that begins. */
function cutOf(clip: TimelineClip, media?: ExportMedia): (Cut & { offset: number }) | null {
  const { start, end } = clipAudioSourceSpan(clip, media)
  const offset = Math.max(0, start)
  const length = clip.duration > 0 ? end - offset + PAD_SECONDS : null
  if (clip.isReversed && clip.reversedMediaPath) {
    // The reversed copy begins where the clip does.
    const begin = clip.reversedSourceIn ?? clip.inPoint ?? clip.sourceIn ?? 0
    return { source: clip.reversedMediaPath, start: Math.max(0, offset - begin), length, offset }
  }
  const source = localFileOf(clip, media)
  return source ? { source, start: offset, length, offset } : null
}

export const buildSegmentArgs = ({ source, start, length }: Cut, target: string): string[] => [
  ...['-hide_banner', '-nostdin', '-v', 'error'],
  ...(start > 0 ? ['-ss', start.toFixed(3)] : []),
  ...['-i', source],
  ...(length === null ? [] : ['-t', length.toFixed(3)]),
  ...['-map', '0:a:0', '-vn', '-ac', '2', '-ar', '48000', '-c:a', 'pcm_s16le', '-f', 'wav', '-y', target],
]

export const isNoAudio = (errorText: string) =>
  /matches no streams|does not contain any stream/i.test(errorText)

const SOUNDING_TRACKS = new Set(['audio', 'video'])

/** The clips that the mixer will play, which are all that should be heard in the film. */
export function heardClips(
  tracks: readonly TimelineTrack[],
  media: ReadonlyMap<string, ExportMedia>,
  controls?: TrackControls | null,
): TimelineClip[] {
  return tracks
    .filter((track) => !track.hidden && SOUNDING_TRACKS.has(track.type))
    .filter((track) => isTrackAudible(track, tracks, controls))
    .flatMap((track) =>
      (track.clips ?? []).filter(
        (clip) =>
          clipCarriesAudio(clip, media.get(clip.mediaId ?? '')) &&
          clipLoudnessPoints(clip, trackLevelOf(track, controls)).some(({ gain }) => gain > 0),
      ),
    )
}

/**
 * Cuts each clip's sound into a small file: the mixer holds files whole, and sources may be gigabytes long.
 * Answers a new payload, and how many clips got their sound or failed to.
 */
export async function prepareAudioSegments(payload: ExportTimelinePayload, options: SegmentOptions) {
  const { tmpDir, ffmpeg, log = () => {}, signal } = options
  const media = new Map(payload.media.map((item) => [item.id, item]))
  const { trackControls, compositions = [] } = payload.editorState
  const heard = [
    ...heardClips(payload.tracks, media, trackControls),
    ...compositions.flatMap(({ tracks }) => heardClips(tracks, media)),
  ]

  const queue = createSerialQueue(CONCURRENCY)
  const cuts = new Map<string, Promise<string | 'none' | null>>()
  const make = (cut: Cut, target: string) =>
    queue.enqueue(async () => {
      throwIfAborted(signal)
      const result = await runProgram(ffmpeg, buildSegmentArgs(cut, target), { signal })
      throwIfAborted(signal)
      const failure = failureOf('FFmpeg', result)
      if (!failure) return target
      if (isNoAudio(result.stderr)) return 'none'
      const detail = (result.stderr.trim() || failure).slice(-300)
      log(`audio segment failed for ${basename(cut.source)} @${cut.start}s: ${detail}`)
      return null
    })

  const segments = new Map<TimelineClip, AudioSegmentRef>()
  let failed = 0
  await Promise.all(
    heard.map(async (clip) => {
      const cut = cutOf(clip, media.get(clip.mediaId ?? ''))
      if (!cut) return
      const key = JSON.stringify([cut.source, cut.start, cut.length])
      const made = cuts.get(key) ?? make(cut, join(tmpDir, `aseg-${cuts.size}.wav`))
      cuts.set(key, made)
      const file = await made
      if (file === null) failed++
      else
        segments.set(
          clip,
          file === 'none' ? { none: true } : { url: toLocalMediaUrl(file)!, offset: cut.offset },
        )
    }),
  )

  const withSegments = (tracks: readonly TimelineTrack[]): TimelineTrack[] =>
    tracks.map((track) => ({
      ...track,
      clips: track.clips?.map((clip): TimelineClip & SegmentedClip => {
        const audioSegment = segments.get(clip)
        return audioSegment ? { ...clip, audioSegment } : clip
      }),
    }))
  return {
    payload: {
      ...payload,
      tracks: withSegments(payload.tracks),
      editorState: {
        ...payload.editorState,
        ...(compositions.length > 0 && {
          compositions: compositions.map((inner) => ({ ...inner, tracks: withSegments(inner.tracks) })),
        }),
      },
    },
    cut: [...segments.values()].filter((segment) => 'url' in segment).length,
    failed,
  }
}
