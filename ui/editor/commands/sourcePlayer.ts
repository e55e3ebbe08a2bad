import { attempt } from '@/common/basics'
import { createOffer } from '@/common/store'

/** What is played before and behind a place that people look at. */
export const AROUND_S = 2

/** The player of the source monitor, registered while it shows a medium. */
export interface SourcePlayer {
  getTime(): number
  seek(time: number): void
  toggle(): void
  /** Pauses and moves by frames, backwards when negative. */
  step(frames: number): void
  shuttle(direction: -1 | 1): void
  stop(): void
  /** Stands at `restsAt` then. */
  playRange(from: number, to: number, restsAt?: number): void
  pause(): void
}

/** Setting one answers what takes it away again, unless another one has come since. */
export const { get: getSourcePlayer, offer: setSourcePlayer } = createOffer<SourcePlayer>()

export const getSourcePlayerTime = (): number | undefined =>
  attempt(() => {
    const time = getSourcePlayer()?.getTime()
    return Number.isFinite(time) ? time : undefined
  })

const MONITOR = '[data-shortcut-scope="source"]'

/** Whether the keyboard focus lies in the source monitor. */
export const isSourceScopeFocused = () => Boolean(globalThis.document?.activeElement?.closest(MONITOR))

/** Whoever opens a medium goes on with its keys, also if it was open already. */
export const focusSource = () =>
  globalThis.document?.querySelector<HTMLElement>(MONITOR)?.focus({ preventScroll: true })
