import { whenSilent } from '@/common/async'
import type { HttpAnswer } from '@/host/ground/http'
import type { LogFile } from '@/host/ground/log'

export const STREAM_LIMITS = {
  /** Silence of the connection until the headers. */
  connectMs: 8000,
  /** From the headers to the first text: the model may have to be loaded. */
  firstTextMs: 300_000,
  /** Between two pieces from the network. */
  gapMs: 120_000,
}

const { firstTextMs, gapMs } = STREAM_LIMITS
/** Said in the console at the start, for whoever waits for a model. */
export const limitsText = `FIRST_CHUNK_TIMEOUT_MS=${firstTextMs} IDLE_CHUNK_TIMEOUT_MS=${gapMs}`

export const NO_TEXT = new Error('No text')
export const IDLE = new Error('Stream idle')

/** The pieces of an answer, which breaks off when text or any sign of life stays away for too long. */
export function watched({ body }: HttpAnswer, limits: typeof STREAM_LIMITS, log?: LogFile) {
  const { timer: firstText } = whenSilent(limits.firstTextMs, () => body.destroy(NO_TEXT))
  let gap: ReturnType<typeof whenSilent> | undefined
  let rest = ''
  return {
    async *pieces(): AsyncGenerator<Buffer> {
      for await (const piece of body as AsyncIterable<Buffer>) {
        gap ??= whenSilent(limits.gapMs, () => body.destroy(IDLE))
        gap.heard()
        if (log) {
          const text = piece.toString()
          rest = `${rest}${text}`.split('\n').at(-1)!.slice(0, 200)
          log.log(`chunk bytes=${piece.length}  preview=${JSON.stringify(text.slice(0, 120))}`)
        }
        yield piece
      }
    },
    textCame: () => clearTimeout(firstText),
    rest: () => JSON.stringify(rest),
    end() {
      clearTimeout(firstText)
      clearTimeout(gap?.timer)
    },
  }
}
