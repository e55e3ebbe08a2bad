import type { JoinedSound, Timeline } from '@/common/timeline'
import type { SoundFiles } from '@/ui/render/audio'
import { soundsBetween } from './soundsBetween'
import { LEAD, Voice } from './voice'
import { warm } from './warm'

/** Seconds that are planned ahead: for so long the page may be busy without a gap in the sound. */
export const AHEAD = 3
/** Seconds beyond them whose files are decoded already. */
const WARM_AHEAD = 10
/** Seconds of the timeline whose clips are looked at, and before whose end that is done anew. */
const WINDOW = 60
const WINDOW_REST = 10

/** The timeline as it is heard without a jump. A loop plays one pass after the other, and plans the next in time. */
export class Pass {
  private planned: JoinedSound[] = []
  private plannedUntil = Number.NEGATIVE_INFINITY
  /** Up to here files have been decoded, or are being so. */
  private warmUntil = Number.NEGATIVE_INFINITY
  private readonly voices = new Map<string, Voice>()

  constructor(
    private readonly context: AudioContext,
    private readonly files: SoundFiles,
    /** When the timeline is at 0, in seconds of the page's clock and of the audio context's. */
    readonly begins: number,
    private readonly zero: number,
    /** The timeline's time at which it begins, and behind which it is silent. */
    private readonly from: number,
    public to: number,
  ) {}

  private get now(): number {
    return Math.max(this.from, this.context.currentTime + LEAD - this.zero)
  }

  /** Whether the next pass has to be planned. */
  get endsSoon(): boolean {
    return this.zero + this.to < this.context.currentTime + AHEAD
  }

  /** Whether even its echoes are over. */
  get isOver(): boolean {
    return this.now >= this.to && this.voices.size === 0
  }

  plays(layerKey: string, time: number): boolean {
    return [...this.voices.values()].some((voice) => voice.plays(layerKey, time))
  }

  /** The timeline was edited. */
  forget(): void {
    this.plannedUntil = Number.NEGATIVE_INFINITY
  }

  stop(): void {
    for (const voice of this.voices.values()) voice.stop()
    this.voices.clear()
  }

  plan(timeline: Timeline): void {
    const { now, to, files, context } = this
    if (now + WINDOW_REST > this.plannedUntil) {
      this.plannedUntil = now + WINDOW
      this.planned = soundsBetween(timeline, now, this.plannedUntil)
      this.compare(now)
    }
    const horizon = Math.min(to, context.currentTime + LEAD - this.zero + AHEAD)
    if (horizon + WARM_AHEAD / 2 > this.warmUntil) {
      const from = Math.max(horizon, this.warmUntil)
      this.warmUntil = horizon + WARM_AHEAD
      warm(files, this.planned, from, Math.min(to, this.warmUntil))
    }
    for (const sound of now < to ? this.planned : []) {
      const { layerKey, pieces } = sound
      if (pieces[0]!.start >= horizon || pieces.at(-1)!.end <= now || this.voices.has(layerKey)) continue
      const voice = new Voice(context, files, sound, (time) => time + this.zero, now)
      this.voices.set(layerKey, voice)
    }
    for (const [layerKey, voice] of this.voices) {
      if (!voice.hasEnded(now)) voice.extend(now, horizon, to)
      else {
        voice.release()
        this.voices.delete(layerKey)
      }
    }
  }

  /** After an edit: what is heard differently goes on so, what lies elsewhere starts anew. */
  private compare(now: number): void {
    const before = [...this.voices]
    this.voices.clear()
    for (const [layerKey, voice] of before) {
      const sound = this.planned.find(
        (sound) => voice.goesOnAs(sound, now) && !this.voices.has(sound.layerKey),
      )
      if (sound) voice.change(sound, now)
      const isPlanned = this.planned.some(({ parts }) => parts.some((part) => part.layerKey === layerKey))
      if (sound || (!isPlanned && voice.isRinging(now))) this.voices.set(sound?.layerKey ?? layerKey, voice)
      else voice.stop()
    }
  }
}
