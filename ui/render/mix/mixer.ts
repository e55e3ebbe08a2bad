import { applyGain, LimitedLoudness, PeakLimiter } from '@/common/audio'
import type { SegmentedClip } from '@/common/export'
import type { Composition, LoudnessTarget, TimelineTrack, TrackControls } from '@/common/project'
import {
  type JoinedSound,
  joinedSounds,
  type PlannedMedia,
  type PlannedSound,
  planSounds,
} from '@/common/timeline'
import {
  AUDIO_BLOCK,
  type ClipAudioEffects,
  ExtractedSounds,
  effectDelay,
  effectMemory,
  effectsAfterReading,
  openSound,
  RINGS_OUT,
  type SoundReader,
  type Stereo,
  withMakeup,
} from '@/ui/render/audio'
import { renderStretch } from './stretch'

export interface MixOptions {
  tracks: readonly TimelineTrack[]
  media: readonly PlannedMedia[]
  compositions?: readonly Composition[]
  trackControls?: TrackControls | null
  durationSec: number
  startSec?: number
  sampleRate?: number
  /** Percent. */
  masterVolume?: number
  /** Brings the whole range to a loudness; it is then mixed twice, once to measure it. */
  loudnessTarget?: Pick<LoudnessTarget, 'targetLUFS' | 'truePeakLimit'> | null
  /** From 0 to 1, with the measuring. */
  onProgress?(done: number): void
}

const MIX_RATE = 48_000
/** Seconds that are mixed at once: an hour would not fit into memory. */
const STRETCH = 20
/** Echoes that ring longer are cut at the seams, where nobody hears them any more. */
const LONGEST_MEMORY = 300

const startOf = ({ pieces }: PlannedSound) => pieces[0]!.start
const endOf = ({ pieces }: PlannedSound) => pieces.at(-1)!.end
const memoryOf = (sound: PlannedSound) => Math.min(LONGEST_MEMORY, effectMemory(effectsAfterReading(sound)))

/** The sounds that belong to a range, first ones first. */
function collectMixClips(options: MixOptions): JoinedSound[] {
  const { tracks, media, compositions, trackControls, startSec = 0, durationSec } = options
  const mediaById = new Map(media.map((item) => [item.id, item]))
  const hasSound = ({ clip }: PlannedSound) => {
    const { audioSegment } = clip as SegmentedClip
    return !(audioSegment && 'none' in audioSegment)
  }
  // A clip that ends before the range may still ring in it.
  const isInRange = (sound: PlannedSound) =>
    startOf(sound) < startSec + durationSec && endOf(sound) + memoryOf(sound) > startSec
  const sounds = planSounds({ tracks, mediaById, compositions, trackControls }).filter(hasSound)
  return joinedSounds(sounds).filter(isInRange)
}

/** A sound with what the mixer needs to know of it again and again. */
interface Voice {
  sound: JoinedSound
  /** All but its pitch, which is changed before. */
  effects: ClipAudioEffects
  measured?: Promise<ClipAudioEffects>
  reader: Promise<SoundReader | null> | null
  first: number
  end: number
  /** Frames before a moment that its effects still hear. */
  memory: number
  /** Frames by which they are late. */
  late: number
}

/** Mixes a range stretch by stretch. Sounds that can't be read are told and left out. */
export class Mixer {
  readonly rate: number
  readonly sounds: readonly JoinedSound[]
  readonly skipped: PlannedSound[] = []
  private readonly files: ExtractedSounds
  private readonly voices: Voice[]

  constructor(private readonly options: MixOptions) {
    this.rate = options.sampleRate ?? MIX_RATE
    this.files = new ExtractedSounds(this.rate)
    this.sounds = collectMixClips(options)
    this.voices = this.sounds.map((sound) => {
      const effects = effectsAfterReading(sound)
      const late = effectDelay(effects, this.rate)
      const memory = memoryOf(sound)
      return {
        sound,
        effects,
        reader: null,
        first: Math.round(startOf(sound) * this.rate),
        end: Math.round((endOf(sound) + Math.min(memory, RINGS_OUT)) * this.rate),
        memory: Math.ceil(memory * this.rate) + late,
        late,
      }
    })
  }

  get frames() {
    return Math.ceil(this.options.durationSec * this.rate - 1e-6)
  }

  /** Takes back what was written to be read; nothing can be mixed any more. */
  close() {
    return this.files.close()
  }

  private open(voice: Voice) {
    const { sound, memory } = voice
    voice.reader ??= openSound(this.files, sound, memory).catch((error) => this.skip(sound, error))
    return voice.reader
  }

  private skip(sound: PlannedSound, error: Error): null {
    console.warn('[audioMixer] skip clip — decode failed:', sound.clip.id, error.message)
    if (!this.skipped.includes(sound)) this.skipped.push(sound)
    return null
  }

  async *mix(): AsyncGenerator<Stereo> {
    const { loudnessTarget } = this.options
    if (!loudnessTarget) return yield* this.stretches()
    const heard = new LimitedLoudness(this.rate)
    for await (const stretch of this.stretches(0, 0.5)) heard.push(stretch)
    const { targetLUFS, truePeakLimit } = loudnessTarget
    // Voices have peaks far above their loudness: with room for them alone, hardly any film would reach its target.
    const { decibels, isLimited } = heard.gainFor(targetLUFS, truePeakLimit)
    const limiter = isLimited ? new PeakLimiter(this.rate, truePeakLimit) : null
    for await (const stretch of this.stretches(0.5, 1)) {
      applyGain(stretch, decibels)
      yield limiter ? (limiter.push(stretch) as Stereo) : stretch
    }
    if (limiter) yield limiter.end() as Stereo
  }

  /** Its progress runs from `begun` to `done`. */
  private async *stretches(begun = 0, done = 1): AsyncGenerator<Stereo> {
    const start = Math.round((this.options.startSec ?? 0) * this.rate)
    const end = start + this.frames
    const gain = Math.max(0, (this.options.masterVolume ?? 100) / 100)
    let rendering: Promise<Stereo> | null = null
    for (let from = start; from < end; ) {
      const near = this.voices.filter(
        ({ first, end, memory }) => first < from + STRETCH * this.rate && end + memory > from,
      )
      const memory = Math.max(0, ...near.map(({ memory }) => memory))
      // What has to be heard again before each stretch must not take longer than the stretch.
      const to = Math.min(end, from + Math.max(STRETCH * this.rate, memory))
      // Compressors work block by block: all stretches, and the preview, cut the timeline into the same ones.
      const origin = Math.floor((from - memory) / AUDIO_BLOCK) * AUDIO_BLOCK
      const parts = await Promise.all(
        this.voices
          .filter((voice) => voice.first < to && voice.end + voice.memory > from)
          .map((voice) => this.part(voice, from, to)),
      )
      const next = renderStretch(
        parts.filter((part) => part !== null),
        { origin, from, to, rate: this.rate, gain },
      )
      // Whoever stops listening must not leave a failure behind.
      next.catch(() => {})
      // One stretch is read and begun while the one before is still mixed.
      if (rendering) yield await rendering
      this.options.onProgress?.(begun + ((done - begun) * (from - start)) / (end - start))
      rendering = next
      from = to
    }
    if (rendering) yield await rendering
  }

  private async part(voice: Voice, from: number, to: number) {
    const { sound, effects, memory, late } = voice
    const first = Math.max(voice.first, from - memory + late)
    const last = Math.min(voice.end, to + late)
    if (last <= first) return null
    try {
      const reader = await this.open(voice)
      voice.effects = await (voice.measured ??= withMakeup(this.files, sound, effects))
      const samples = await reader?.read(first, last - first)
      return samples ? { sound, effects: voice.effects, first, late, samples } : null
    } catch (error) {
      voice.reader = Promise.resolve(null)
      return this.skip(sound, error as Error)
    }
  }
}
