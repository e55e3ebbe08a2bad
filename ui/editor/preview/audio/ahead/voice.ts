import { cleaningOf, soundSourceOf } from '@/common/audio'
import type { JoinedSound, PlannedSound } from '@/common/timeline'
import {
  BALANCE,
  effectDelay,
  effectMemory,
  effectsAfterReading,
  isSaturationActive,
  openSound,
  RINGS_OUT,
  type SoundFiles,
  type SoundReader,
  type Stereo,
  withMakeup,
} from '@/ui/render/audio'
import { globalToast } from '@/ui/shell/toast'
import { registerClipAnalyser, unregisterClipAnalyser } from '../levels'
import { SoundStrip } from '../strip'
import { Automation, type ClockMap } from './automation'

/** Seconds that are read at once: more would hold up the picture. */
const BLOCK = 0.25
/** Seconds that are read in one go; what is heard later is read between the pictures. */
const SOON = 0.5
/** Nothing can start earlier than this from now on. */
export const LEAD = 0.02
/** A sound that begins in its middle rises, and one that is stopped falls, so that nothing clicks. */
const EDGE = 0.003

/** A sound that begins within this time is worth waiting for. */
const COMING = 0.1
/** Seconds for which a sound that is over may still be on its way to the speakers. */
const ON_ITS_WAY = 0.5
/** Milliseconds for which a clip's element keeps still although nothing is decoded yet. */
const PATIENCE = 250
/** Seconds in which an element that helped out falls silent again: both at once would be twice as loud. */
const HAND_OVER = 0.06

const endOf = ({ pieces }: PlannedSound) => pieces.at(-1)!.end

/** Whatever decides from a moment on when and how a sound's samples are read, but for its end. Its volume and most effects may change while it plays. */
function timingFrom({ clip, media, pieces, parts }: JoinedSound, now: number): string {
  const { speed, audio, toneParams, isToneGenerator } = clip
  const ahead = pieces
    .filter(({ end }) => end > now)
    .map(({ start, source, rate }) => [Math.max(0, start - now), source - start * rate, rate])
  return JSON.stringify([
    ...[ahead.flat().map((value) => Math.round(value * 1000)), soundSourceOf(clip, media)],
    ...[speed?.audio?.keepPitch, audio?.effects?.pitchShift],
    parts.filter((part) => endOf(part) > now).map(({ clip }) => cleaningOf(clip)),
    ...[isToneGenerator && toneParams, effectDelay(audio?.effects, 48_000)],
  ])
}

const told = new Set<string>()

/** A clip's element goes on without what FFmpeg does to its sound. */
function tellUncleaned({ clip }: PlannedSound): void {
  if (!cleaningOf(clip) || told.has(clip.id)) return
  told.add(clip.id)
  globalToast.warning(
    `„${clip.title || clip.name || 'Ein Clip'}“ ist unbereinigt zu hören: Sein Ton lässt sich nicht bereinigen.`,
  )
}

let voices = 0

/** Plays one clip's sound on the audio clock, to the sample where the timeline has it. */
export class Voice {
  private readonly strip: SoundStrip
  private readonly volume: Automation
  private readonly left: Automation
  private readonly right: Automation
  private readonly level: Automation
  private readonly playing = new Set<AudioBufferSourceNode>()
  private end = 0
  /** When its samples must be there to come out of its effects in time. */
  private readonly early: ClockMap
  /** Where the timeline goes back in a loop; nothing is heard behind it. */
  private last = Number.POSITIVE_INFINITY
  private readonly meterKey: string
  private reader: Promise<SoundReader> | null = null
  private measured: Promise<void>
  /** The next frame of the timeline to play, and the first one that was played. */
  private next: number
  private first = Number.POSITIVE_INFINITY
  private isFilling = false
  private isOver = false
  private hasFailed = false
  private readonly since = performance.now()

  constructor(
    private readonly context: AudioContext,
    private readonly files: SoundFiles,
    private sound: JoinedSound,
    /** Tells which frame of the context plays a time of the timeline. */
    private readonly at: ClockMap,
    from: number,
  ) {
    this.strip = new SoundStrip(context)
    this.strip.join(sound.trackId)
    this.measured = this.measure()
    this.volume = new Automation(this.strip.input.gain)
    this.left = new Automation(this.strip.balance.left.gain)
    this.right = new Automation(this.strip.balance.right.gain)
    this.level = new Automation(this.strip.level.gain)
    const { rate } = files
    this.next = Math.max(Math.round(sound.pieces[0]!.start * rate), Math.ceil(from * rate))
    this.setEnd()
    const late = effectDelay(effectsAfterReading(sound), rate) / rate
    this.early = (time) => at(time) - late
    // In a loop a clip's end still plays while its beginning is planned.
    this.meterKey = `${sound.layerKey}/${++voices}`
    registerClipAnalyser(this.meterKey, this.strip.analyser)
  }

  private setEnd() {
    const { sound, files } = this
    const rings = Math.min(RINGS_OUT, effectMemory(effectsAfterReading(sound)))
    this.end = Math.round((endOf(sound) + rings) * files.rate)
  }

  /** Whether a sound plays on what is heard here. It may end elsewhere, but not where it was read already. */
  goesOnAs(sound: JoinedSound, now: number): boolean {
    const isSameEnd = endOf(sound) === endOf(this.sound)
    const read = this.next / this.files.rate + BLOCK
    return (
      (isSameEnd || Math.min(endOf(sound), endOf(this.sound)) > read) &&
      timingFrom(sound, now) === timingFrom(this.sound, now)
    )
  }

  /** What is read is the same as before up to its end, but may sound different. */
  change(sound: JoinedSound, now: number): void {
    if (sound === this.sound) return
    if (endOf(sound) !== endOf(this.sound)) this.reader = null
    this.sound = sound
    this.setEnd()
    this.strip.join(sound.trackId)
    this.measured = this.measure()
    this.volume.cut(now, this.early)
    for (const automation of [this.left, this.right, this.level]) automation.cut(now, this.at)
  }

  /** Its effects, which may have to hear the clip before they are set. */
  private async measure(): Promise<void> {
    const { sound } = this
    const effects = effectsAfterReading(sound)
    if (!isSaturationActive(effects.distortion)) return this.strip.setEffects(effects)
    const measured = await withMakeup(this.files, sound, effects).catch(() => effects)
    if (sound === this.sound) this.strip.setEffects(measured)
  }

  /** Whether the timeline hears a clip from here at a time, so that its element keeps still. */
  plays(layerKey: string, time: number): boolean {
    if (!this.sound.parts.some((part) => part.layerKey === layerKey)) return false
    if (this.first === Number.POSITIVE_INFINITY)
      return !this.hasFailed && performance.now() - this.since < PATIENCE
    const { rate } = this.files
    return this.first <= (time + COMING) * rate && time * rate < this.next
  }

  /** Whether only its echoes are left. */
  isRinging(now: number): boolean {
    return now >= Math.min(this.end, this.last) / this.files.rate
  }

  /** Whether even its echoes are over. */
  hasEnded(now: number): boolean {
    const end = Math.min(this.end, this.last) / this.files.rate + ON_ITS_WAY
    return now > end + effectMemory(this.sound.clip.audio?.effects)
  }

  /** Plans on what is heard until a time of the timeline, and nothing behind `last`. */
  extend(now: number, to: number, last = Number.POSITIVE_INFINITY): void {
    this.last = Math.round(last * this.files.rate)
    const { volumeAt, panAt, levelAt } = this.sound
    const soon = now + SOON
    this.volume.extend(volumeAt, now, soon, this.early)
    this.left.extend((time) => BALANCE.left(panAt(time)), now, soon, this.at)
    this.right.extend((time) => BALANCE.right(panAt(time)), now, soon, this.at)
    this.level.extend(levelAt, now, soon, this.at)
    if (!this.isFilling && !this.hasFailed) void this.fill(soon, to)
  }

  private async fill(soon: number, to: number): Promise<void> {
    const { rate } = this.files
    const edge = Math.round(EDGE * rate)
    // Both ends of a loop lie over each other for a moment.
    const end = Math.min(this.end, this.last + edge)
    const until = Math.min(end, Math.ceil(to * rate))
    this.isFilling = true
    try {
      const reader = await (this.reader ??= openSound(this.files, this.sound))
      await this.measured
      while (this.next < until && !this.isOver) {
        const from = this.next
        const frames = Math.min(Math.round(BLOCK * rate), end - from)
        const samples = await reader.read(from, frames)
        if (this.isOver) return
        if (end < this.end) fall(samples, end - from, edge)
        this.play(samples, from)
        this.next = from + frames
        if (this.next > soon * rate) return
      }
    } catch (error) {
      this.hasFailed = true
      tellUncleaned(this.sound)
      console.warn(
        '[previewAudio] decode failed, clip stays on element audio:',
        this.sound.clip.id,
        (error as Error).message,
      )
    } finally {
      this.isFilling = false
    }
  }

  private play(samples: Stereo, from: number): void {
    const { rate } = this.files
    const start = this.early(from / rate)
    const isTakingOver = this.first === Number.POSITIVE_INFINITY && performance.now() - this.since >= PATIENCE
    const earliest = this.context.currentTime + LEAD + (isTakingOver ? HAND_OVER : 0)
    // What came too late is left out.
    const missed = Math.max(0, Math.ceil((earliest - start) * rate))
    const frames = samples[0].length - missed
    if (frames <= 0) return
    const begins = from + missed
    const isInside = begins > Math.round(this.sound.pieces[0]!.start * rate)
    if (isInside && (missed || this.first > from)) rise(samples, missed, Math.round(EDGE * rate))
    this.first = Math.min(this.first, begins)
    const buffer = new AudioBuffer({ numberOfChannels: 2, length: frames, sampleRate: rate })
    for (const side of [0, 1] as const) buffer.copyToChannel(samples[side].subarray(missed), side)
    const source = new AudioBufferSourceNode(this.context, { buffer })
    source.connect(this.strip.input)
    source.onended = () => {
      source.disconnect()
      this.playing.delete(source)
    }
    source.start(start + missed / rate)
    this.playing.add(source)
  }

  /** Falls silent at once. */
  stop(): void {
    if (this.isOver) return
    this.isOver = true
    const now = this.context.currentTime
    const { gain } = this.strip.level
    gain.cancelAndHoldAtTime(now)
    gain.linearRampToValueAtTime(0, now + EDGE)
    for (const source of this.playing) source.stop(now + EDGE + 0.001)
    this.release()
  }

  release(): void {
    this.isOver = true
    unregisterClipAnalyser(this.meterKey)
    setTimeout(() => this.strip.disconnect(), 50)
  }
}

function rise(samples: Stereo, from: number, frames: number): void {
  for (const channel of samples)
    for (let i = 0; i < frames && from + i < channel.length; i++) channel[from + i]! *= i / frames
}

/** Falls silent at the sample `end` of a block, or of one that follows. */
function fall(samples: Stereo, end: number, frames: number): void {
  for (const channel of samples)
    for (let i = Math.max(0, end - frames); i < channel.length; i++) channel[i]! *= (end - i) / frames
}
