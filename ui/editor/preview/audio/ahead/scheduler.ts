import type { Timeline } from '@/common/timeline'
import type { ClockAnchor } from '@/ui/editor/state'
import { AUDIO_BLOCK } from '@/ui/render/audio'
import { getSharedAudioContext, listen, resumeAudio } from '../graph'
import { DecodedAudioCache } from './decodedSounds'
import { AHEAD, Pass } from './pass'
import { soundsBetween } from './soundsBetween'
import { LEAD, Voice } from './voice'
import { warm } from './warm'

const TICK_MS = 25
/** The clocks of picture and sound may differ by this many seconds before the sound is set anew. */
const SAME_CLOCK = 0.015
/** Seconds by which the same moment may differ after it was worked out in another way. */
const SAME_MOMENT = 1e-4
/** Shorter loops are not planned ahead: there would be dozens at once. */
const SHORTEST_LOOP = 0.25

/** How far the clock of the audio context is ahead of the page's, in seconds, as it is heard. */
function clockOffset(context: AudioContext): number {
  const { contextTime, performanceTime } = context.getOutputTimestamp()
  if (contextTime && performanceTime) return contextTime - performanceTime / 1000
  return context.currentTime - performance.now() / 1000 - (context.outputLatency || context.baseLatency || 0)
}

type Loop = NonNullable<ClockAnchor['loop']>

/** A playhead behind its loop jumps there at once. */
const loopOf = ({ loop, timeline }: ClockAnchor): Loop | null =>
  loop && timeline < loop.to && loop.to - loop.from >= SHORTEST_LOOP ? loop : null

/** Plays the timeline's sound from decoded samples, planned ahead on the audio clock. */
export class AudioClipScheduler {
  private timeline: Timeline | null = null
  /** Those that still ring, the one that is heard, and in a loop those that follow. */
  private passes: Pass[] = []
  private loop: Loop | null = null
  private getAnchor: (() => ClockAnchor | null) | null = null
  private offset = 0
  /** How far the sound's clock was set ahead of the page's. */
  private ahead = 0
  private timer: ReturnType<typeof setInterval> | undefined
  private cache: DecodedAudioCache | null = null

  setTimeline(timeline: Timeline): void {
    this.timeline = timeline
    for (const pass of this.passes) pass.forget()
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
    for (const pass of this.passes) pass.stop()
    this.passes = []
  }

  /** Whether a clip is heard from here at a time of the timeline. */
  plays(layerKey: string, time: number): boolean {
    return this.passes.some((pass) => pass.plays(layerKey, time))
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
    warm(this.filesFor(context), soundsBetween(this.timeline, time, time + AHEAD), time, time + AHEAD)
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
    const begins = anchor.perfMs / 1000 - anchor.timeline
    const offset = clockOffset(context)
    const current = this.passes.find((pass) => Math.abs(pass.begins - begins) < SAME_MOMENT)
    if (!current || Math.abs(offset - this.offset) > SAME_CLOCK || !this.takeLoop(loopOf(anchor), begins)) {
      this.stopAll()
      this.loop = loopOf(anchor)
      this.offset = offset
      // On whole blocks: what is played piece by piece has no seams, and effects hear it as they do in a film.
      const block = AUDIO_BLOCK / context.sampleRate
      this.ahead = Math.round((begins + offset) / block) * block - begins
      this.add(context, begins, anchor.timeline)
    }
    while (this.loop && this.passes.at(-1)!.endsSoon) {
      const { from, to } = this.loop
      this.add(context, this.passes.at(-1)!.begins + to - from, from)
    }
    for (const pass of this.passes) pass.plan(this.timeline)
    if (this.passes[0]!.isOver) this.passes.shift()
  }

  private add(context: AudioContext, begins: number, from: number): void {
    const { sampleRate } = context
    const zero = Math.round((begins + this.ahead) * sampleRate) / sampleRate
    const to = this.loop?.to ?? Number.POSITIVE_INFINITY
    this.passes.push(new Pass(context, this.filesFor(context), begins, zero, from, to))
  }

  /** Follows the loop's marks while it plays. False when what is planned already would be wrong. */
  private takeLoop(loop: Loop | null, begins: number): boolean {
    const known = this.loop
    if (known?.from === loop?.from && known?.to === loop?.to) return true
    const planned = performance.now() / 1000 - begins + 2 * AHEAD
    if (this.passes.length > 1 || Math.min(known?.to ?? planned, loop?.to ?? planned) < planned) return false
    this.loop = loop
    this.passes[0]!.to = loop?.to ?? Number.POSITIVE_INFINITY
    return true
  }
}
