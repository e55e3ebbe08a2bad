import { createWishes } from '@/common/async'
import {
  clipAudioOf,
  clipVolumeAt,
  LoudnessMeter,
  loudnessGainOffset,
  soundSourceOf,
  withAudioEffect,
} from '@/common/audio'
import { messageOf, sleep, tenths } from '@/common/basics'
import { compositionWith, type EditorAction, piecesOfTake, soundsMeant } from '@/common/editing'
import { clipById } from '@/common/editing/effects'
import type { AudioEffectParams, EditorState, MediaItem, TimelineClip } from '@/common/project'
import { currentProject } from '@/making/world/projects'
import { stopLastingWork, workOn } from '@/ui/editor/state'
import { Mixer } from '@/ui/render/mix'

export interface AutoLevel {
  enabled?: boolean
  measuredLUFS?: number
  targetLUFS?: number
  offsetDb?: number
  /** Set far quieter than what it lies beneath, it has the gain of that. */
  isLed?: boolean
}

/** Said where a clip stays clearly below its target since its loudest moments reach the limit. */
export const HELD_BY_PEAKS = 'Lauter geht es nicht, ohne dass die Spitzen übersteuern.'

export const isHeldByPeaks = ({ measuredLUFS = 0, offsetDb, targetLUFS }: AutoLevel) =>
  offsetDb !== undefined && targetLUFS !== undefined && targetLUFS - measuredLUFS - offsetDb >= 1

export const canMeasureClip = (clip: TimelineClip, media?: MediaItem) =>
  clip.type === 'precomp' ||
  Boolean(
    media &&
      media.hasAudio !== false &&
      soundSourceOf(clip, media).path &&
      globalThis.desktopApi?.ffmpegEncodeAPI,
  )

export function levelAction(
  state: EditorState,
  clipId: string,
  autoLevel: AudioEffectParams,
): EditorAction[] {
  const clip = clipById(state, clipId)
  const audio = clip && withAudioEffect(clipAudioOf(clip), 'autoLevel', autoLevel)
  return audio ? [{ type: 'UPDATE_CLIP_AUDIO', payload: { clipId, audio } }] : []
}

/** A clip as it is heard by itself, without what is about to be set. */
function alone(clip: TimelineClip): TimelineClip {
  const { autoLevel: _, ...effects } = clip.audio?.effects ?? {}
  const { fadeIn: __, fadeOut: ___, ...audio } = clipAudioOf(clip)
  const props = { ...clip.props, isDuckable: false }
  return { ...clip, crossfadeIn: null, crossfadeOut: null, props, audio: { ...audio, effects } }
}

const LOOKS = 100

/** Linear, over the whole clip: its volume may be drawn. */
function meanVolume(clip: TimelineClip): number {
  let power = 0
  for (let i = 0; i < LOOKS; i++) power += clipVolumeAt(clip, (clip.duration * (i + 0.5)) / LOOKS) ** 2
  return Math.sqrt(power / LOOKS)
}

/** Of sounds of one picture, the loudest leads those that are set far quieter, as a recorder does its camera. */
function leadersIn(clips: readonly TimelineClip[], { linkedPairs }: EditorState) {
  const pictures = new Map(linkedPairs.map(({ audioClipId, videoClipId }) => [audioClipId, videoClipId]))
  const pictureOf = ({ id }: TimelineClip) => pictures.get(id) ?? id
  const byVolume = clips.toSorted((a, b) => meanVolume(a) - meanVolume(b))
  const loudest = new Map(byVolume.map((clip) => [pictureOf(clip), clip]))
  return (clip: TimelineClip) => {
    const leader = loudest.get(pictureOf(clip))!
    return meanVolume(clip) < meanVolume(leader) / 2 ? leader : clip
  }
}

/** Loudness is that of some tenths of a second: of a shorter sound, as if it were heard again and again. */
const SHORTEST = 0.5
/** Samples that are measured in one go: a whole stretch would hold up the preview for a second. */
const AT_ONCE = 48_000

/** Hears a clip with its volume and effects, each sample divided by its mean volume, which it answers. */
async function hear(meter: LoudnessMeter, clip: TimelineClip, film: EditorState, signal: AbortSignal) {
  const volume = meanVolume(clip)
  if (volume === 0) return volume
  const { start: startSec, duration: durationSec } = clip
  const track = { id: 'alone', name: '', type: 'audio' as const, clips: [clip] }
  const { media, compositions } = film
  const mixer = new Mixer({ tracks: [track], media, compositions, startSec, durationSec })
  try {
    for await (const stretch of mixer.mix())
      for (let from = 0; from < stretch[0].length; from += AT_ONCE) {
        const part = stretch.map((samples) => samples.subarray(from, from + AT_ONCE))
        const heard = part.map((samples) => samples.map((sample) => sample / volume))
        for (let seconds = 0; seconds < SHORTEST; seconds += durationSec) meter.push(heard)
        await sleep(0)
        signal.throwIfAborted()
      }
  } finally {
    // Of an hour it is as large as a film.
    void mixer.close()
  }
  if (mixer.skipped.length > 0) throw new Error('sein Ton ist nicht lesbar')
  return volume
}

/** Two speakers may each have a microphone, left and right in one file. */
function voiceOf({ id, mediaId, audio }: TimelineClip): string {
  const { enabled, mode } = audio?.effects?.channelFill ?? {}
  return `${mediaId ?? id} ${enabled ? mode : ''}`
}

/** The same wish for another sound. */
export function levelAnew({ audio }: TimelineClip, clip: TimelineClip, project?: Wanted['project']) {
  const level = audio?.effects?.autoLevel as (AutoLevel & Partial<Wanted>) | undefined
  return level?.enabled && !level.isLed ? levelClips([clip], { maxPeak: -1, ...level, project }) : undefined
}

interface Wanted {
  /** Neither louder than this, nor with higher peaks than that. */
  targetLUFS?: number
  maxPeak: number
  project?: Parameters<typeof compositionWith>[0]
}

const idsOf = (clips: readonly TimelineClip[]) => clips.map(({ id }) => id)
export const levelWork = (clips: readonly TimelineClip[]) => `loudness|${idsOf(clips)}`

/** Of two wishes for a clip the later one holds; others that are measured with it go on. */
const wish = createWishes()
export function stopLevelling(clips: readonly TimelineClip[]) {
  stopLastingWork(levelWork(clips))
  wish(...idsOf(clips))
}

export async function levelClips(clips: readonly TimelineClip[], wanted: Wanted) {
  stopLevelling(clips)
  const told = await workOn(levelWork(clips), ({ signal }) => level(clips, wanted, signal)).catch(
    (error) => ({ failures: messageOf(error), isHeld: false }),
  )
  return told ?? { failures: '', isHeld: false }
}

/**
 * Makes clips as loud as wanted, with their volume and effects. Pieces of one voice's recording that are chosen together
 * get one gain: the same voice would jump from one to the next. All come out alike, as loud as the one that has the
 * highest peaks can be; what lies beneath them stays as far beneath. Answers what to tell.
 */
async function level(clips: readonly TimelineClip[], wanted: Wanted, signal: AbortSignal) {
  const { targetLUFS, maxPeak, project = currentProject.get()! } = wanted
  const isWished = wish(...idsOf(clips))
  // Measuring takes a while, in which the clips may have changed and another composition been opened.
  const film = compositionWith(project, clips[0]!.id)
  const { media } = film.state()
  const leaderOf = leadersIn(clips, film.state())
  const leading = clips.filter((clip) => leaderOf(clip) === clip)
  const failures: string[] = []
  const voices: { integrated: number; gain: number; heard: [clip: TimelineClip, volume: number][] }[] = []
  for (const voice of new Set(leading.map(voiceOf))) {
    const pieces = leading.filter((clip) => voiceOf(clip) === voice)
    const medium = media.find(({ id }) => id === pieces[0]!.mediaId)
    const meter = new LoudnessMeter(48_000, 2)
    const heard: [clip: TimelineClip, volume: number][] = []
    for (const clip of pieces)
      try {
        if (!canMeasureClip(clip, medium)) throw new Error('keine lokale Datei mit Ton')
        const volume = await hear(meter, alone(clip), film.state(), signal)
        if (!Number.isFinite(meter.integrated) || volume === 0) throw new Error('Clip ist stumm')
        heard.push([clip, volume])
      } catch (reason) {
        signal.throwIfAborted()
        failures.push(`${clip.title || clip.name || clip.id}: ${(reason as Error).message}`)
      }
    const { integrated, truePeakDb } = meter
    const gain = loudnessGainOffset(integrated, truePeakDb, targetLUFS ?? Number.POSITIVE_INFINITY, maxPeak)
    if (heard.length > 0) voices.push({ integrated, gain, heard })
  }
  const reached = targetLUFS === undefined ? [] : voices.map(({ integrated, gain }) => integrated + gain)
  const levels = voices.flatMap(({ integrated, gain, heard }) =>
    heard.map(([clip, volume]): [TimelineClip, AutoLevel & AudioEffectParams] => {
      const own = 20 * Math.log10(volume)
      const offsetDb = tenths(Math.min(gain, ...reached.map((level) => level - integrated)) - own)
      return [clip, { enabled: true, targetLUFS, maxPeak, measuredLUFS: integrated + own, offsetDb }]
    }),
  )
  const now = film.state()
  const levelOf = new Map(levels)
  const actions = clips.flatMap((one) => {
    const leader = leaderOf(one)
    const level = isWished(one.id) && levelOf.get(leader)
    const sounds = piecesOfTake(now, one).flatMap(({ clip }) => soundsMeant(now, clip))
    return level ? sounds.flatMap(({ id }) => levelAction(now, id, { ...level, isLed: leader !== one })) : []
  })
  if (actions.length > 0) film.apply(actions)
  return { failures: failures.join(' · '), isHeld: levels.some(([, level]) => isHeldByPeaks(level)) }
}
