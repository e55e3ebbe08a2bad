import { filePathOf } from '@/common/media'
import { createStore } from '@/common/store'
import type { SourcePlayer } from '@/ui/editor/commands'

const MAX_SHUTTLE_RATE = 8
const AT_END_S = 0.001
/** Asked for its very first moment, a player may still show the frame before. */
const INTO_FRAME_S = 0.001
/** Sound that is so far from its picture is heard to be late. */
const OUT_OF_STEP_S = 0.08

interface TransportOptions {
  duration: number
  fps: number
  initialTime?: number | null
}

/** Plays one medium apart from the timeline, through an element or, for pictures, by the clock alone. */
export class SourceTransport implements SourcePlayer {
  readonly view = createStore({ time: 0, rate: 0 })
  duration: number
  fps: number
  #element: HTMLMediaElement | null = null
  #sound: HTMLMediaElement | null = null
  #frame = 0
  #hasGrown = false
  #delay = 0
  #range: { to: number; restsAt: number } | null = null

  constructor({ duration, fps, initialTime }: TransportOptions) {
    this.duration = duration
    this.fps = fps
    this.#show(initialTime ?? 0)
  }

  /** The medium may get another file while it is open. */
  fit(duration: number, fps: number) {
    this.#hasGrown ||= duration > this.duration
    this.duration = duration
    this.fps = fps
    if (this.getTime() > duration) this.seek(duration)
  }

  get playing() {
    return this.view.get().rate !== 0
  }

  getTime = () => this.view.get().time

  /** Takes the element that shows or sounds the medium, and lets go of it with null. */
  attach = (element: HTMLMediaElement | null) => {
    if (!element) this.stop()
    this.#element = element
    this.place()
  }

  /** Takes the element that sounds for a film which can't be heard itself. */
  attachSound = (element: HTMLMediaElement | null) => {
    this.#sound?.pause()
    this.#sound = element
    if (this.view.get().rate > 0) this.#startSound()
  }

  #startSound() {
    const sound = this.#sound
    if (!sound) return
    sound.currentTime = this.getTime()
    sound.playbackRate = this.view.get().rate
    // The film plays on without it.
    sound.play().catch(() => {})
  }

  /** Brings the element to where the transport stands. In its file pictures may come later than they count. */
  place = (delay = this.#delay) => {
    this.#delay = delay
    const time = this.getTime()
    const element = this.#element
    if (!element) return
    // Of a recording that still grows some places can't be read; others can, once it is opened anew.
    if (element.error) return element.load()
    // A player knows a recording as long as it was when it was opened.
    if (this.#hasGrown && time > element.duration - AT_END_S) {
      this.#hasGrown = false
      globalThis.zerquillWindow?.noteChange(filePathOf(element.src))
    }
    element.currentTime = time && Math.min(time + delay + INTO_FRAME_S, this.duration)
    // Another file begins paused, such as a light copy that got ready.
    if (element.paused && this.view.get().rate > 0) this.#start(element)
  }

  #start(element: HTMLMediaElement) {
    element.playbackRate = this.view.get().rate
    // A pause that came before the first frame is no failure.
    element.play().catch((error: Error) => error.name === 'AbortError' || this.stop())
    this.#startSound()
  }

  seek = (time: number) => {
    if (!Number.isFinite(time)) return
    // Whoever goes elsewhere meanwhile wants to see that place.
    this.#range = null
    this.#show(time)
    this.place()
  }

  toggle = () => (this.playing ? this.stop() : this.play())
  play = () => this.#playAt(1)
  pause = () => this.stop()
  playRange = (from: number, to: number, restsAt = to) => {
    this.seek(from)
    this.play()
    this.#range = { to, restsAt }
  }

  /** Pressed again, the same direction doubles the speed. */
  shuttle = (direction: -1 | 1) => {
    const { rate } = this.view.get()
    const speed = rate * direction > 0 ? Math.min(Math.abs(rate) * 2, MAX_SHUTTLE_RATE) : 1
    this.#playAt(direction * speed)
  }

  stop = () => {
    cancelAnimationFrame(this.#frame)
    const { rate } = this.view.get()
    if (!rate) return
    this.view.set(({ time }) => ({ time, rate: 0 }))
    const element = this.#element
    element?.pause()
    this.#sound?.pause()
    // Forwards the film has gone on since the last tick. Either way its picture may be another than that of its time.
    if (element && rate > 0) this.#show(element.currentTime - (element.ended ? 0 : this.#delay))
    this.place()
  }

  /** The element tells of its end also where somebody goes back from there. */
  elementEnded = () => {
    if (this.view.get().rate > 0) this.#end()
  }

  #end() {
    this.stop()
    this.seek(this.#range?.restsAt ?? Number.NaN)
  }

  step = (frames: number) => {
    this.stop()
    this.seek(this.getTime() + frames / (this.fps > 0 ? this.fps : 30))
  }

  #show(time: number) {
    const within = Math.min(Math.max(0, time), Math.max(0, this.duration))
    this.view.set((view) => (view.time === within ? view : { ...view, time: within }))
  }

  #playAt(rate: number) {
    cancelAnimationFrame(this.#frame)
    const element = this.#element
    this.#range = null
    if (rate > 0 && this.getTime() >= this.duration - AT_END_S) this.seek(0)
    this.view.set(({ time }) => ({ time, rate }))
    if (element && rate > 0) this.#start(element)
    else {
      element?.pause()
      this.#sound?.pause()
    }
    this.#frame = requestAnimationFrame((now) => this.#tick(now, now))
  }

  #tick(now: number, last: number) {
    const { time, rate } = this.view.get()
    const element = this.#element
    if (element && rate > 0) {
      const at = element.paused ? time : element.currentTime - this.#delay
      this.#show(at)
      const sound = this.#sound
      if (sound && !sound.seeking && Math.abs(sound.currentTime - at) > OUT_OF_STEP_S * rate)
        sound.currentTime = at
    } else {
      this.#show(time + ((now - last) / 1000) * rate)
      if (!element?.seeking) this.place()
      const end = rate > 0 ? this.duration : 0
      if (this.getTime() === end) return this.#end()
    }
    if (this.#range && this.getTime() >= this.#range.to) return this.#end()
    this.#frame = requestAnimationFrame((next) => this.#tick(next, now))
  }
}
