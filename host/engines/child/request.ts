import { defer, whenSilent } from '@/common/async'
import { attempt } from '@/common/basics'
import { EngineError, type SidecarMessage, type SidecarSettings } from './settings'

const STALL_TIMEOUT_MS = 15 * 60_000

export interface RequestOptions {
  /** Gets every progress line whole. */
  onProgress?: (message: SidecarMessage) => void
  signal?: AbortSignal
  /** Longest silence about this request; 0 for none. */
  stallTimeoutMs?: number
}

export interface Request {
  resolve(data: unknown): void
  reject(error: Error): void
  /** Hears each progress line about the request. */
  heard(message: SidecarMessage): void
}

interface Engine {
  /** Whether the engine was there to be told. */
  tell(message: SidecarMessage): boolean
  kill(): void
  log(text: string): void
  tail(characters: number): string
  closed(): void
}

/** One question to the engine, with its limits of silence and its cancelling. */
export function openRequest(
  id: string,
  cmd: string,
  { onProgress, signal, stallTimeoutMs }: RequestOptions,
  { words, onAbort, deadCode, stallMs = STALL_TIMEOUT_MS }: SidecarSettings,
  engine: Engine,
) {
  const { promise, resolve, reject } = defer<unknown>()
  const longestSilence = stallTimeoutMs ?? stallMs
  let stall: NodeJS.Timeout | undefined
  let grace: NodeJS.Timeout | undefined
  let lastStage: string | undefined

  const close = () => {
    engine.closed()
    clearTimeout(stall)
    clearTimeout(grace)
    signal?.removeEventListener('abort', abort)
  }
  const request: Request = {
    resolve: (data) => {
      close()
      resolve(data)
    },
    reject: (error) => {
      close()
      reject(error)
    },
    heard: (message) => {
      lastStage = message.stage ?? lastStage
      watch()
      // The listener's own trouble.
      attempt(() => onProgress?.(message))
    },
  }

  const watch = () => {
    clearTimeout(stall)
    if (longestSilence > 0) stall = whenSilent(longestSilence, giveUp).timer.unref()
  }
  const giveUp = () => {
    const silent = { command: cmd, stage: lastStage, minutes: Math.round(longestSilence / 60_000) }
    request.reject(new EngineError(words.stalled(silent, engine.tail), 'ESTALL'))
    // A wedged process is not slow: only a fresh one helps.
    engine.kill()
  }
  const abort = () => {
    if (onAbort.tellsEngine) engine.tell({ id, cmd: 'cancel' })
    if (!onAbort.waitsMs) return request.reject(new EngineError(words.aborted, 'EABORT'))
    grace = setTimeout(() => {
      engine.log(`job ${id} ignored cancel for ${onAbort.waitsMs}ms — killing engine`)
      engine.kill()
    }, onAbort.waitsMs)
  }

  const begin = (params: object) => {
    if (signal?.aborted) {
      if (!onAbort.waitsMs) return abort()
      return request.reject(new EngineError('Cancelled before starting', 'ECANCELLED'))
    }
    signal?.addEventListener('abort', abort, { once: true })
    watch()
    if (!engine.tell({ id, cmd, params })) request.reject(new EngineError(words.notRunning, deadCode))
  }
  return { promise, request, begin }
}
