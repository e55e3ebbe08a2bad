import { basename, join } from 'node:path'
import { cleaningOf, readFrom, type SoundCleaning, soundSourceOf } from '@/common/audio'
import { byId, getOrMake, groupedBy, inRuns } from '@/common/basics'
import type { AudioSegmentRef, SegmentedClip } from '@/common/export'
import { toLocalMediaUrl } from '@/common/media/address'
import type { ExportTimelinePayload, TimelineClip, TimelineTrack } from '@/common/project'
import { type PlannedSound, planSounds } from '@/common/timeline'
import { createSerialQueue, messageOf, pathExists } from '@/host/ground'
import {
  cleaningFilters,
  failureOf,
  heardFrom,
  listenTo,
  runProgram,
  soundInTime,
  streamsOf,
} from '@/host/media'
import { restoreReversed } from '@/host/media-handlers'
import { throwIfAborted } from '../messages/failures'

/** Keeps rounding from cutting off a clip's last samples. */
const PAD_SECONDS = 0.5
const CONCURRENCY = 3
/** Starting a program takes longer than a cut: so many share one. */
const MOST_TOGETHER = 12
/** Seconds before the film begins whose echoes may still be heard in it. */
const ECHO_SECONDS = 300

interface Cut {
  source: string
  /** Seconds into the file. */
  start: number
  length: number
  cleaning?: SoundCleaning
  target: string
  /** Null for one that failed. */
  result: 'made' | 'none' | null
}

interface SegmentOptions {
  tmpDir: string
  ffmpeg: string
  log?: (message: string) => void
  signal?: AbortSignal
}

/**
 * Mono stays mono and more channels lose nothing, as pages play them; FFmpeg by itself makes both quieter. A file without
 * a single sample, from behind a sound's end, can't be read.
 */
const AS_LOUD = 'aformat=channel_layouts=stereo|mono,apad=whole_len=1'

async function buildSegmentArgs(cuts: readonly Cut[]): Promise<string[]> {
  const chains = await Promise.all(
    cuts.map(async ({ source, start, length, cleaning }, i) => {
      const { microphones, pictureDelay } = await streamsOf(source)
      const cleaned = await cleaningFilters(
        { filePath: source, sourceIn: start, duration: length, cleaning },
        i,
      )
      const filters = [soundInTime(pictureDelay), AS_LOUD, ...cleaned]
      return `${heardFrom(microphones, i)}${filters.join()}[heard${i}]`
    }),
  )
  return [
    ...['-hide_banner', '-nostdin', '-v', 'error'],
    ...cuts.flatMap(({ source, start }) => listenTo(source, start)),
    ...['-filter_complex', chains.join(';')],
    ...cuts.flatMap(({ length, target }, i) => [
      ...['-map', `[heard${i}]`, '-t', length.toFixed(3)],
      ...['-ar', '48000', '-c:a', 'pcm_f32le', '-f', 'wav', '-y', target],
    ]),
  ]
}

/** Cuts many sounds with few programs. One that can't be cut is found by halves, and costs no other. */
async function makeCuts(cuts: readonly Cut[], { ffmpeg, log = () => {}, signal }: SegmentOptions) {
  const queue = createSerialQueue(CONCURRENCY)
  const silent = new Set<string>()
  const look = async (source: string) => {
    throwIfAborted(signal)
    // What can't be read is told when it is cut.
    const streams = await streamsOf(source).catch(() => null)
    if (streams && !streams.sound) silent.add(source)
  }
  const sources = new Set(cuts.map(({ source }) => source))
  await Promise.all([...sources].map((source) => queue.enqueue(() => look(source))))
  for (const cut of cuts) if (silent.has(cut.source)) cut.result = 'none'

  const make = async (some: readonly Cut[]): Promise<void> => {
    const failure = await queue.enqueue(async () => {
      throwIfAborted(signal)
      try {
        const result = await runProgram(ffmpeg, await buildSegmentArgs(some), { signal })
        return failureOf('FFmpeg', result) && (result.stderr.trim() || failureOf('FFmpeg', result))
      } catch (error) {
        return messageOf(error)
      }
    })
    throwIfAborted(signal)
    if (!failure) {
      for (const cut of some) cut.result = 'made'
      return
    }
    const [cut] = some
    if (some.length > 1 || !cut) return makeParts(some, Math.ceil(some.length / 2))
    log(`audio segment failed for ${basename(cut.source)} @${cut.start}s: ${failure.slice(-300)}`)
  }
  const makeParts = async (some: readonly Cut[], size: number) => {
    await Promise.all(inRuns(some, ({ length }) => length < size).map(make))
  }
  const heard = cuts.filter(({ result }) => result !== 'none')
  await makeParts(heard, Math.min(MOST_TOGETHER, Math.max(1, Math.ceil(heard.length / CONCURRENCY))))
}

/** Seconds; a drawn volume may rise for a moment only, however long the clip is. */
const LOOKED_AT_EVERY = 0.05

const isSilent = ({ pieces, volumeAt, levelAt }: PlannedSound): boolean =>
  pieces.every(({ start, end }) => {
    const samples = Math.ceil((end - start) / LOOKED_AT_EVERY)
    for (let sample = 0; sample <= samples; sample++) {
      const time = start + ((end - start) * sample) / samples
      if (volumeAt(time) * levelAt(time) > 0) return false
    }
    return true
  })

/** Source seconds that a clip plays in a film, wherever it is nested; null when it isn't heard there. */
function heardSpan(uses: readonly PlannedSound[], startSec: number, endSec: number) {
  // How loud saturation makes a clip depends on all of it.
  const isSaturated = uses.some(({ clip }) => clip.audio?.effects?.distortion)
  const echoesFrom = isSaturated ? Number.NEGATIVE_INFINITY : startSec - ECHO_SECONDS
  const spans = uses
    .filter((use) => !isSilent(use))
    .flatMap(({ pieces }) => pieces)
    .filter(({ start, end }) => start < endSec && end > startSec - ECHO_SECONDS)
    .map(({ start, end, source, rate }) =>
      [Math.max(start, echoesFrom), Math.min(end, endSec)].map((time) => source + (time - start) * rate),
    )
  if (spans.length === 0) return null
  const from = Math.max(0, Math.min(...spans.map(([from]) => from!)))
  return { from, to: Math.max(...spans.map(([, to]) => to!)) }
}

/**
 * Cuts each clip's sound into a small file: sources may be gigabytes long, or in a form that pages can't read.
 * Answers a new payload, and how many clips got their sound or failed to.
 */
export async function prepareAudioSegments(payload: ExportTimelinePayload, options: SegmentOptions) {
  const { tmpDir } = options
  const { tracks, editorState, startSec, endSec } = payload
  const mediaById = byId(payload.media)
  const sounds = planSounds({ ...editorState, tracks, mediaById }).filter(({ clip }) => !clip.isToneGenerator)
  const usesOf = groupedBy(sounds, ({ clip }) => clip)

  const cuts = new Map<string, Cut>()
  const segments = new Map<TimelineClip, AudioSegmentRef>()
  const cutOf = new Map<TimelineClip, { cut: Cut; offset: number }>()
  for (const [clip, uses] of usesOf) {
    const span = heardSpan(uses, startSec, endSec)
    if (!span) {
      segments.set(clip, { none: true })
      continue
    }
    const { path: source, begins } = soundSourceOf(clip, uses[0]!.media)
    if (!source) continue
    if (source === clip.reversedMediaPath && !(await pathExists(source))) await restoreReversed(source)
    const cleaning = cleaningOf(clip, begins)
    const start = readFrom(span.from - begins, cleaning)
    const length = span.to - begins - start + PAD_SECONDS
    const key = JSON.stringify([source, start, length, cleaning])
    const target = join(tmpDir, `aseg-${cuts.size}.wav`)
    const cut = getOrMake(cuts, key, () => ({ source, start, length, cleaning, target, result: null }))
    cutOf.set(clip, { cut, offset: begins + start })
  }
  await makeCuts([...cuts.values()], options)
  let failed = 0
  for (const [clip, { cut, offset }] of cutOf) {
    if (cut.result === 'made') segments.set(clip, { url: toLocalMediaUrl(cut.target)!, offset })
    else if (cut.result === 'none') segments.set(clip, { none: true })
    else failed++
  }

  const withSegments = (tracks: readonly TimelineTrack[]): TimelineTrack[] =>
    tracks.map((track) => ({
      ...track,
      clips: track.clips?.map((clip): TimelineClip & SegmentedClip => {
        const audioSegment = segments.get(clip)
        return audioSegment ? { ...clip, audioSegment } : clip
      }),
    }))
  const compositions = editorState.compositions?.map((inner) => ({
    ...inner,
    tracks: withSegments(inner.tracks),
  }))
  return {
    payload: {
      ...payload,
      tracks: withSegments(tracks),
      editorState: { ...editorState, ...(compositions && { compositions }) },
    },
    cut: [...segments.values()].filter((segment) => 'url' in segment).length,
    failed,
  }
}
