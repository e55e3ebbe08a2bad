import type { Size } from '@/common/geometry'
import { diskCodeIn } from '@/common/reasons'
import { codeOf, createSerialQueue, freeMemory, messageOf } from '@/host/ground'
import { KILLED } from '@/host/ground/process'
import type { FrameRange } from '../windows/framePlan'

/** MiB that encoders, and windows beside them, take for pictures of this size. */
const OF_4K = 3840 * 2160
const MEMORY = { libx265: 1900, others: 650, window: 800 }

/** How many encoders the free memory has room for, and how many windows with one each. */
export async function roomFor({ width, height }: Size, encoder = '') {
  const free = ((await freeMemory()) * OF_4K) / (width * height)
  const each = encoder === 'libx265' ? MEMORY.libx265 : MEMORY.others
  const [encoders, windows] = [each, each + MEMORY.window].map((size) => Math.max(1, Math.floor(free / size)))
  return { encoders: encoders!, windows: windows! }
}

/** Where memory is short for good, the system ends one program after the other. */
export const MOST_KILLED = 5
export const isKilled = (error: unknown) => codeOf(error) === KILLED

/** What a program made that the system has ended is made once more. */
export async function againIfKilled<T>(make: () => Promise<T>): Promise<T> {
  for (let killed = 1; ; killed++)
    try {
      return await make()
    } catch (error) {
      if (!isKilled(error) || killed > MOST_KILLED) throw error
    }
}

/** No other piece would find room on such a disk either. */
const REFUSALS = ['ENOSPC', 'EDQUOT', 'EFBIG', 'EROFS']
const isRefused = (error: unknown) =>
  [codeOf(error), diskCodeIn(messageOf(error))].some((code) => REFUSALS.includes(code ?? ''))

interface PiecesOptions {
  /** Encoders that may run beside each other. */
  atOnce: number
  log(message: string): void
  /** Hears that the disk takes no more. */
  onRefused(error: unknown): void
  signal: AbortSignal
}

/** The pieces of a film that need no window while they are made. */
export function createPieces({ atOnce, log, onRefused, signal }: PiecesOptions) {
  const lanes = createSerialQueue(atOnce)
  const ranges: FrameRange[] = []
  const making: Promise<void>[] = []
  const failed: { piece: FrameRange; make(): Promise<void> }[] = []
  const made = () => Promise.all(making)
  return {
    ranges,
    /** `queue` lets fewer of its kind run at once. */
    add(piece: FrameRange, make: () => Promise<void>, queue?: typeof lanes) {
      ranges.push(piece)
      const run = () =>
        lanes.enqueue(() => {
          signal.throwIfAborted()
          return make()
        })
      const work = queue ? queue.enqueue(run) : run()
      making.push(
        work.catch((error) => {
          if (signal.aborted) return
          log(`frames ${piece.from} to ${piece.to} failed (${messageOf(error)})`)
          if (isRefused(error)) onRefused(error)
          failed.push({ piece, make })
        }),
      )
    },
    made,
    /** Makes once more what has failed, one piece at a time; what FFmpeg can't make is none of them any more. */
    async finish(): Promise<readonly FrameRange[]> {
      await made()
      const left: FrameRange[] = []
      for (const { piece, make } of failed) {
        signal.throwIfAborted()
        await againIfKilled(make).catch((error) => {
          if (signal.aborted || isKilled(error)) throw error
          log(`frames ${piece.from} to ${piece.to} are drawn (${messageOf(error)})`)
          left.push(...ranges.splice(ranges.indexOf(piece), 1))
        })
      }
      return left
    },
  }
}

export type Pieces = ReturnType<typeof createPieces>
