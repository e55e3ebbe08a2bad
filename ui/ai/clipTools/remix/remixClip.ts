import { actionWith, type EditorAction, endOfPictures, heldClips } from '@/common/editing'
import { findClip, type TimelineClip, type TimelineTrack } from '@/common/project'
import { sourceRangeOf, speedAdjustedDuration } from '@/common/speed'
import { addAIResultToMediaLibrary } from '@/making/generation'
import type { ToolTask } from '../MediaTool'
import { inOneStep, markerAction } from '../results'
import { asRecorded, loadAudioSource } from '../source'
import { analyzeMusic } from './analyse'
import { encodeWav16, renderSections } from './render'
import { fittingSections } from './retime'

const SAMPLE_RATE = 48_000
/** Seconds of silence that nobody hears at an end. */
const SHORT_S = 0.1

/** How long a second of a clip's music lasts in it. */
const paceOf = ({ speed }: TimelineClip) => speedAdjustedDuration(1, speed)

/** Seconds until the next piece of its track, which goes on sounding. */
function roomOf(tracks: readonly TimelineTrack[], clip: TimelineClip): number {
  const own = tracks.find(({ clips }) => clips.some(({ id }) => id === clip.id))
  const later = own?.clips.map(({ start }) => start).filter((start) => start > clip.start) ?? []
  return Math.min(...later) - clip.start
}

/**
 * Seconds of music from the clip's start to the film's last picture, else for the clip as it is now; no more than there
 * is room for.
 */
export function targetLength(tracks: TimelineTrack[], clip: TimelineClip): number {
  const end = endOfPictures({ tracks })
  const wanted = end > clip.start ? end - clip.start : clip.duration
  return Math.min(wanted, roomOf(tracks, clip)) / paceOf(clip)
}

/** A fade that was drawn at the end of the music goes along with that: all after it would be silent. */
function fadeAtEnd({ id: clipId, duration, keyframes }: TimelineClip, end: number): EditorAction[] {
  const drawn = keyframes?.volume ?? []
  const fade = drawn.slice(-2).map((key) => ({ ...key, time: key.time + end - duration }))
  const [from, to] = fade
  if (to?.value !== 0 || to.time < end - SHORT_S || from!.time < 0) return []
  const before = drawn.slice(0, -2).filter(({ time }) => time < from!.time)
  return [actionWith('SET_KEYFRAMES', { clipId, property: 'volume', keyframes: [...before, ...fade] })]
}

/** Makes a clip's music as long as the film, from its own parts. */
export async function remixClip(task: ToolTask): Promise<void> {
  const { clip, signal, throwIfCancelled, step } = task
  const project = inOneStep(task.project, 'Auto-Remix')
  const target = targetLength(project.state().tracks, clip)
  step('Analysiere', 15)
  const { clip: song, media } = asRecorded(project.state().media, clip, task.media, task.media?.remixOf)
  const bytes = await (await loadAudioSource(song, media)).arrayBuffer()
  throwIfCancelled()
  const decoded = await new OfflineAudioContext(2, 1, SAMPLE_RATE).decodeAudioData(bytes)
  throwIfCancelled()
  // Who has cut off its beginning doesn't want that back.
  const from = sourceRangeOf(song).in
  const channels = Array.from({ length: decoded.numberOfChannels }, (_, at) =>
    decoded.getChannelData(at).subarray(Math.round(from * SAMPLE_RATE)),
  )
  const { sections, duration } = analyzeMusic(channels[0]!, SAMPLE_RATE)
  step('Remix', 60)
  const track = renderSections(
    { sampleRate: SAMPLE_RATE, channels },
    fittingSections(sections, duration, target),
  )
  const whole = track.channels[0]!.length / SAMPLE_RATE
  throwIfCancelled()
  const address = URL.createObjectURL(encodeWav16(track))
  try {
    const name = `${media?.name ?? clip.title ?? 'Musik'} (Remix)`
    const kept = await addAIResultToMediaLibrary(project, address, 'audio', name, signal)
    const { tracks } = project.state()
    const now = findClip(tracks, clip.id)?.clip
    if (now?.mediaId !== clip.mediaId || now?.duration !== clip.duration || heldClips(tracks).has(clip.id))
      throw new Error(
        'Der Clip wurde inzwischen geändert, gesperrt oder gelöscht. Der Remix liegt bei den Medien.',
      )
    // Its parts are whole bars, and may be a little longer than the film or the room for them.
    const duration = Math.min(Math.min(whole, target) * paceOf(clip), roomOf(tracks, now))
    const marker = { mediaId: kept.mediaId, url: kept.url, duration }
    const remixOf = media ? { mediaId: media.id, from } : undefined
    project.apply([
      { type: 'UPDATE_MEDIA', payload: { mediaId: kept.mediaId, updates: { remixOf } } },
      // Before the new source, which ends what was made for the old one.
      ...markerAction(project, clip.id, 'aiRemix', marker),
      // Its length comes before that: a trim also cuts the source, and the new one is to be heard whole.
      actionWith('TRIM_CLIP', { clipId: clip.id, newStart: now.start, newDuration: duration }),
      actionWith('REPLACE_CLIP_SOURCE', {
        clipId: clip.id,
        newMediaId: kept.mediaId,
        newUrl: kept.url ?? undefined,
        newPath: kept.path ?? undefined,
        newInPoint: 0,
        newOutPoint: duration / paceOf(clip),
        newSourceDuration: whole,
      }),
      ...fadeAtEnd(now, duration),
    ])
  } finally {
    URL.revokeObjectURL(address)
  }
}
