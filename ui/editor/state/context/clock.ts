import { clamp, mayFail, numberIn } from '@/common/basics'
import { createListeners } from '@/common/store'
import { onFrame } from '@/common/time'
import type { FrameRun } from '@/ui/render/frame-cache'
import type { FrameCache, RenderFrame } from './ramPreview'

const MAX_RATE = 8
const MIN_RATE = 0.1
const AT_END = 0.001
/** Milliseconds that sound takes to the speakers: a clock that ran off at once would leave out the first word. */
export const SOUND_ON_ITS_WAY = 80

export interface ClockAnchor {
  perfMs: number
  timeline: number
  rate: number
  /** Where it goes back, and where to, when it plays in a loop. */
  loop?: { from: number; to: number }
}

export interface ClockOptions {
  fps?: number
  /** Length of the project in seconds. */
  duration?: number
  frameCache?: FrameCache
  /** Milliseconds for which it waits at the place from which it plays. */
  startsAfter?: number
  /** Time source and frame requests of the page, unless a test drives them. */
  now?: () => number
  requestFrame?: (callback: (timestamp: number) => void) => number
  cancelFrame?: (id: number) => void
}

/**
 * The editor's playback clock. It runs outside of React: a screen subscribes to the time and draws only
 * itself, and whoever needs more than a frame's precision computes it from the anchor.
 */
export class PlayheadClock {
  private position = 0
  private published = 0
  private isPlaying = false
  private frameRate: number
  private rate = 1
  private anchor: { ms: number; position: number } | null = null
  private lastPublish: number | null = null
  private bound = 0
  private duration = 0
  private loop = { enabled: false, start: null as number | null, end: null as number | null }
  private playRangeEnd: number | null = null
  /** Where the playhead stays after it. */
  private restsAt = 0
  /** Of each playback that somebody starts; a faster one by key lasts until the next pause. */
  private chosenRate = 1
  private frameRequest: number | null = null
  private readonly time = createListeners()
  private readonly status = createListeners()
  private readonly startsAfter: number
  private readonly now: () => number
  private readonly requestFrame: (callback: (timestamp: number) => void) => number
  private readonly cancelFrame: (id: number) => void

  private ramRun = 0
  private ramKey = ''
  readonly ramPreviewCache: FrameCache | null
  /** How often it was put to another place, by whomever; playing alone does not count. */
  moves = 0
  ramPreviewMode = false
  ramPreviewProgress = 0
  cachedRange: FrameRun | null = null
  cachedRanges: FrameRun[] = []

  constructor(options: ClockOptions = {}) {
    this.frameRate = options.fps || 30
    this.startsAfter = options.startsAfter ?? 0
    this.now = options.now ?? (() => performance.now())
    this.requestFrame = options.requestFrame ?? ((callback) => requestAnimationFrame(callback))
    this.cancelFrame = options.cancelFrame ?? ((id) => cancelAnimationFrame(id))
    this.ramPreviewCache = options.frameCache ?? null
    this.setDuration(options.duration ?? 0)
  }

  get currentTime() {
    return this.published
  }
  get playing() {
    return this.isPlaying
  }
  get atEnd() {
    return this.bound > 0 && this.published >= this.bound - AT_END
  }
  get fps() {
    return this.frameRate
  }
  get playbackRate() {
    return this.rate
  }
  /** How fast it plays, or will play. */
  get speed() {
    return this.isPlaying ? this.rate : this.chosenRate
  }

  getTime = () => this.published

  /** Where an edit goes: on a frame, also while it plays. */
  getEditTime = () => (this.isPlaying ? onFrame(this.published, this.frameRate) : this.published)

  getClockAnchor = (): ClockAnchor | null => {
    if (!this.isPlaying || !this.anchor) return null
    const [from, to] = this.limits()
    return {
      perfMs: this.anchor.ms,
      timeline: this.anchor.position,
      rate: this.rate,
      ...(this.loops && { loop: { from, to } }),
    }
  }

  /** Called on every published time, and when playing starts or stops. */
  subscribeTime = this.time.subscribe

  /** Called when anything but the time changes: playing, rate, frame rate, RAM preview. */
  subscribeStatus = this.status.subscribe

  /** Follows the project's length. While playing the end only moves back, never under the playhead. */
  setDuration = (duration: number) => {
    const changed = duration !== this.duration
    this.duration = duration
    if (duration > 0 && (!this.isPlaying || duration >= this.bound)) this.bound = duration
    if (!changed) return
    if (this.bound > 0) {
      if (this.position > this.bound) this.moveTo(this.bound)
    } else {
      this.moveTo(0)
      this.setPlaying(false)
    }
  }

  play = (maximum?: number) => {
    if (maximum !== undefined && maximum > 0) this.bound = maximum
    if (!(this.bound > 0)) {
      console.warn(
        '[usePlayhead] play() ignored — projectDuration is 0. maxDurationRef:',
        this.bound,
        maximum,
      )
      return
    }
    this.setRate(this.chosenRate)
    const [lower, upper] = this.limits()
    if (this.position >= upper - AT_END) {
      this.position = lower
      this.publish()
    }
    this.reanchor(this.now() + this.startsAfter)
    this.setPlaying(true)
  }

  pause = () => {
    this.playRangeEnd = null
    this.shuttleStop()
  }

  stop = () => {
    this.pause()
    this.moveTo(0)
  }

  seek = (time: number) => {
    if (!Number.isFinite(time)) return
    // Whoever goes elsewhere meanwhile wants to see that place.
    this.playRangeEnd = null
    this.moveTo(time)
    if (this.isPlaying) this.reanchor(this.now() + this.startsAfter)
  }

  setFPS = (fps: number) => {
    if (!(fps > 0) || fps === this.frameRate) return
    this.frameRate = fps
    this.invalidateRAMCache()
    this.status.tell()
  }

  // Clips seldom last whole frames: from between two of them it goes to the one beside, where edits go, too.
  stepForward = () => this.moveTo((Math.floor(this.position * this.frameRate + 1e-3) + 1) / this.frameRate)
  stepBackward = () => this.moveTo((Math.ceil(this.position * this.frameRate - 1e-3) - 1) / this.frameRate)

  setPlaybackRate = (rate: number) => {
    this.chosenRate = clamp(Number(rate) || 1, MIN_RATE, MAX_RATE)
    this.rate = this.chosenRate
    this.status.tell()
    if (this.isPlaying) this.reanchor()
  }

  shuttleForward = () =>
    this.shuttle(!this.isPlaying || this.rate <= 0 ? 1 : Math.min(MAX_RATE, this.rate * 2))
  shuttleReverse = () =>
    this.shuttle(!this.isPlaying || this.rate >= 0 ? -1 : Math.max(-MAX_RATE, this.rate * 2))
  shuttleStop = () => {
    this.setRate(1)
    // Rests where the picture it shows begins, so that a cut made there lies between two pictures.
    if (this.isPlaying) this.position = Math.floor(this.position * this.frameRate + 1e-3) / this.frameRate
    this.setPlaying(false)
  }

  setLoop = ({ enabled, start, end }: { enabled: boolean; start?: number | null; end?: number | null }) => {
    this.loop = { enabled: Boolean(enabled), start: numberIn(start), end: numberIn(end) }
  }

  setPlayRangeEnd = (time: number | null | undefined, restsAt = time) => {
    const end = numberIn(time)
    this.playRangeEnd = end !== null && end > 0 ? end : null
    this.restsAt = numberIn(restsAt) ?? 0
  }

  /** Renders a range into memory, then plays it. The cache counts its frames from the range's start. */
  startRAMPreview = async (renderFrame: RenderFrame, range?: { start?: number; end?: number }) => {
    const cache = this.ramPreviewCache
    const start = range?.start ?? 0
    const duration = (range?.end ?? this.bound) - start
    if (!cache || !(duration > 0)) return
    const key = `${start}@${this.frameRate}`
    if (key !== this.ramKey) this.invalidateRAMCache()
    this.ramKey = key

    const run = ++this.ramRun
    const cancelled = () => run !== this.ramRun
    this.shuttleStop()
    this.setRam(true, 0)
    const count = Math.ceil(duration * this.frameRate - 1e-6)
    for (let index = 0; index < count && !cancelled(); index++) {
      if (!cache.has(index)) {
        await mayFail(`[RAMPreview] Frame ${index} failed:`, async () => {
          const frame = await renderFrame(index, start + index / this.frameRate)
          // A frame that comes after the cache was dropped would show an old picture.
          if (frame && this.ramKey === key) cache.put(index, frame)
          else frame?.close()
        })
      }
      if (!cancelled()) this.setRam(true, (index + 1) / count)
    }
    this.cachedRange = cache.getCachedRange()
    this.cachedRanges = cache.getCachedRanges()
    if (cancelled()) return this.status.tell()
    this.setRam(false, this.ramPreviewProgress)
    this.moveTo(start)
    this.reanchor()
    this.setPlaying(true)
  }

  stopRAMPreview = () => {
    this.ramRun++
    this.setRam(false, 0)
  }

  /** To be called when the timeline's picture changes: the kept frames no longer show it. */
  invalidateRAMCache = () => {
    this.ramKey = ''
    if (!this.ramPreviewCache) return
    this.ramPreviewCache.clear()
    this.cachedRange = null
    this.cachedRanges = []
    this.status.tell()
  }

  dispose = () => {
    this.ramRun++
    this.setPlaying(false)
  }

  private shuttle(rate: number) {
    if (!(this.bound > 0)) return
    this.setRate(rate)
    this.reanchor()
    this.setPlaying(true)
  }

  private moveTo(time: number) {
    const upper = this.bound > 0 ? Math.min(time, this.bound) : time
    const next = Math.max(0, upper)
    if (next === this.position) return
    this.position = next
    this.moves++
    this.publish()
  }

  private reanchor(ms = this.now()) {
    this.anchor = { ms, position: this.position }
  }

  private publish() {
    this.published = this.position
    this.time.tell()
  }

  private setRate(rate: number) {
    if (rate === this.rate) return
    this.rate = rate
    this.status.tell()
  }

  private setRam(mode: boolean, progress: number) {
    this.ramPreviewMode = mode
    this.ramPreviewProgress = progress
    this.status.tell()
  }

  private setPlaying(playing: boolean) {
    if (playing === this.isPlaying) return
    this.isPlaying = playing
    if (playing) {
      this.lastPublish = null
      this.frameRequest = this.requestFrame(this.tick)
    } else {
      if (this.frameRequest !== null) this.cancelFrame(this.frameRequest)
      this.frameRequest = null
      // The end may have moved forward while playing held it back.
      if (this.duration > 0) this.bound = this.duration
      this.published = this.position
    }
    this.status.tell()
    this.time.tell()
  }

  /** Another stretch than the marked one is played once. */
  private get loops() {
    return this.loop.enabled && (this.playRangeEnd === null || this.playRangeEnd === this.loop.end)
  }

  private limits(): [number, number] {
    const start = this.loop.start ?? 0
    const end = Math.min(this.loop.end ?? this.bound, this.bound)
    // Marks without loop playback must not stop the picture behind them.
    if (this.loops && end > start) return [start, end]
    return [0, this.playRangeEnd === null ? this.bound : Math.min(this.playRangeEnd, this.bound)]
  }

  private readonly tick = (timestamp: number) => {
    if (!this.isPlaying || !this.anchor) return
    if (!(this.bound > 0)) return this.endAt(0)
    // A frame's timestamp may lie before the start that a key press made in the same frame.
    const elapsed = Math.max(0, timestamp - this.anchor.ms) / 1000
    const time = this.anchor.position + elapsed * this.rate
    const [lower, upper] = this.limits()
    const length = upper - lower

    if (this.rate > 0 && time >= upper) {
      if (!this.loops || length <= 0)
        return this.endAt(this.playRangeEnd === null ? upper : Math.min(upper, this.restsAt))
      this.wrapTo(lower + ((time - Math.max(upper, this.anchor.position)) % length), timestamp)
    } else if (this.rate < 0 && time <= lower) {
      if (!this.loops || length <= 0) return this.endAt(lower)
      this.wrapTo(upper - ((Math.min(lower, this.anchor.position) - time) % length), timestamp)
    } else {
      this.position = Math.min(this.bound, Math.max(0, time))
      if (this.lastPublish === null || timestamp - this.lastPublish >= 1000 / this.frameRate - 0.5) {
        this.lastPublish = timestamp
        this.publish()
      }
    }
    if (this.isPlaying) this.frameRequest = this.requestFrame(this.tick)
  }

  private wrapTo(time: number, timestamp: number) {
    this.position = time
    this.reanchor(timestamp)
    this.lastPublish = timestamp
    this.publish()
  }

  private endAt(time: number) {
    this.frameRequest = null
    this.position = time
    this.playRangeEnd = null
    this.setRate(1)
    this.setPlaying(false)
  }
}
