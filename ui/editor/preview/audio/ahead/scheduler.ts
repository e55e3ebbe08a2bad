import type { PlannedSound, Timeline } from '@/common/timeline'
import type { ClockAnchor } from '@/ui/editor/state'
import { AUDIO_BLOCK, openSound } from '@/ui/render/audio'
import { getSharedAudioContext, listen, resumeAudio } from '../graph'
import { DecodedAudioCache } from './decodedSounds'
import { soundsBetween } from './soundsBetween'
import { LEAD, timingOf, Voice } from './voice'

const TICK_MS = 25
/** Seconds that are planned ahead: for so long the page may be busy without a gap in the sound. */
const AHEAD = 3
/** Seconds beyond them whose files are decoded already. */
const WARM_AHEAD = 10
/** Seconds of the timeline whose clips are looked at, and before whose end that is done anew. */
const WINDOW = 60
const WINDOW_REST = 10
/** The clocks of picture and sound may differ by this many seconds before the sound is set anew. */
const SAME_CLOCK = 0.015

/** How far the clock of the audio context is ahead of the page's, in seconds, as it is heard. */
function clockOffset(context: AudioContext): number {
  const { contextTime, performanceTime } = context.getOutputTimestamp()
  if (contextTime && performanceTime) return contextTime - performanceTime / 1000
  return context.currentTime - performance.now() / 1000 - (context.outputLatency || context.baseLatency || 0)
}

/** Plays the timeline's sound from decoded samples, planned ahead on the audio clock. */
export class AudioClipScheduler {
  private timeline: Timeline | null = null
  private planned: PlannedSound[] = []
  private plannedUntil = Number.NEGATIVE_INFINITY
  /** Up to here files have been decoded, or are being so. */
  private warmUntil = Number.NEGATIVE_INFINITY
  private readonly voices = new Map<string, Voice>()
  private getAnchor: (() => ClockAnchor | null) | null = null
  private anchor: ClockAnchor | null = null
  private offset = 0
  private timer: ReturnType<typeof setInterval> | undefined
  private cache: DecodedAudioCache | null = null

  setTimeline(timeline: Timeline): void {
    this.timeline = timeline
    this.plannedUntil = Number.NEGATIVE_INFINITY
  }

  start(getAnchor: () => ClockAnchor | null): void {
    this.getAnchor = getAnchor
    this.timer ??= setInterval(() => this.tick(), TICK_MS)
    this.tick()
  }

  stop(): void {
    clearInterval(this.timer)
    this.timer = undefined
    this.stopAll()
  }

  stopAll(): void {
    this.anchor = null
    this.warmUntil = Number.NEGATIVE_INFINITY
    for (const voice of this.voices.values()) voice.stop()
    this.voices.clear()
  }

  /** Whether a clip is heard from here at a time of the timeline. */
  plays(layerKey: string, time: number): boolean {
    return this.voices.get(layerKey)?.covers(time) ?? false
  }

  /** Lets a moment of the timeline be heard while it stands still, as under a dragged playhead. */
  touch(time: number, seconds: number): void {
    const context = getSharedAudioContext()
    if (!context || !this.timeline || this.timer !== undefined) return
    const files = this.filesFor(context)
    if (files.isBusy) return
    setTimeout(listen(), seconds * 1000)
    const zero = context.currentTime + LEAD - time
    for (const sound of soundsBetween(this.timeline, time, time + seconds)) {
      if (sound.pieces[0]!.start > time || sound.pieces.at(-1)!.end <= time) continue
      const voice = new Voice(context, files, sound, (moment) => moment + zero, time)
      voice.extend(time, time + seconds)
      setTimeout(() => voice.stop(), seconds * 1000)
    }
  }

  /** Decodes what is heard first when the timeline plays on from a time. */
  prefetch(time: number): void {
    const context = getSharedAudioContext()
    if (!context || !this.timeline) return
    this.warm(this.filesFor(context), soundsBetween(this.timeline, time, time + AHEAD), time, time + AHEAD)
  }

  /** Has a stretch of sounds decoded, for later. */
  private warm(files: DecodedAudioCache, sounds: readonly PlannedSound[], from: number, to: number): void {
    for (const sound of sounds) {
      const first = Math.ceil(Math.max(from, sound.pieces[0]!.start) * files.rate)
      const last = Math.floor(Math.min(to, sound.pieces.at(-1)!.end) * files.rate) - 1
      if (last < first) continue
      openSound(files, sound)
        .then((reader) => Promise.all([reader.read(first, 1), reader.read(last, 1)]))
        // What can't be decoded is told when it is played.
        .catch(() => {})
    }
  }

  private filesFor(context: AudioContext): DecodedAudioCache {
    if (this.cache?.rate !== context.sampleRate) this.cache = new DecodedAudioCache(context.sampleRate)
    return this.cache
  }

  tick(): void {
    const context = getSharedAudioContext()
    const anchor = this.getAnchor?.()
    if (!context || !anchor || !this.timeline) return
    if (context.state !== 'running') {
      resumeAudio()
      return
    }
    if (anchor.rate !== 1) {
      this.stopAll()
      return
    }
    const offset = clockOffset(context)
    const isSame =
      this.anchor?.perfMs === anchor.perfMs &&
      this.anchor.timeline === anchor.timeline &&
      Math.abs(offset - this.offset) < SAME_CLOCK
    if (!isSame) {
      this.stopAll()
      this.anchor = { ...anchor }
      this.offset = offset
    }
    const { rate } = this.filesFor(context)
    // On whole blocks: what is played piece by piece has no seams, and effects hear it as they do in a film.
    const block = AUDIO_BLOCK / rate
    const zero = Math.round((anchor.perfMs / 1000 - anchor.timeline + this.offset) / block) * block
    this.plan(context, (time) => time + zero, context.currentTime + LEAD - zero)
  }

  private plan(context: AudioContext, at: (time: number) => number, now: number): void {
    if (now + WINDOW_REST > this.plannedUntil) {
      this.plannedUntil = now + WINDOW
      this.planned = soundsBetween(this.timeline!, now, this.plannedUntil)
      this.compare(now)
    }
    const horizon = now + AHEAD
    if (horizon + WARM_AHEAD / 2 > this.warmUntil) {
      const from = Math.max(horizon, this.warmUntil)
      this.warmUntil = horizon + WARM_AHEAD
      this.warm(this.filesFor(context), this.planned, from, this.warmUntil)
    }
    for (const sound of this.planned) {
      const { layerKey, pieces } = sound
      if (pieces[0]!.start >= horizon || pieces.at(-1)!.end <= now || this.voices.has(layerKey)) continue
      this.voices.set(layerKey, new Voice(context, this.filesFor(context), sound, at, now))
    }
    for (const [layerKey, voice] of this.voices) {
      if (!voice.hasEnded(now)) voice.extend(now, horizon)
      else {
        voice.release()
        this.voices.delete(layerKey)
      }
    }
  }

  /** After an edit: what is heard differently goes on so, what lies elsewhere starts anew. */
  private compare(now: number): void {
    const planned = new Map(this.planned.map((sound) => [sound.layerKey, sound]))
    for (const [layerKey, voice] of this.voices) {
      const sound = planned.get(layerKey)
      if (sound && timingOf(sound) === voice.timing) voice.change(sound, now)
      else if (sound || !voice.isRinging(now)) {
        voice.stop()
        this.voices.delete(layerKey)
      }
    }
  }
}
