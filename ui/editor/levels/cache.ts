import { downloadMedia, TooLargeError } from './download'
import { amplitudesOf, LEVEL_FPS } from './levels'

export interface AudioLevels {
  /** One value for each film frame, 0 to 1; empty when they could not be had. */
  amplitudes: Float32Array
  fps: number
  duration: number
  disabled?: boolean
  tooLarge?: boolean
}

const CACHED_ITEMS = 32

const cache = new Map<string, AudioLevels>()
/** Each with the request that counts: forgetting an item makes older ones stale. */
const running = new Map<string, symbol>()
let queue: Promise<unknown> = Promise.resolve()
let decoder: AudioContext | null = null

const log = (...values: unknown[]) => console.debug('[VU-DEBUG]', ...values)

const empty = (flags: Partial<AudioLevels> = {}): AudioLevels => ({
  amplitudes: new Float32Array(0),
  fps: LEVEL_FPS,
  duration: 0,
  ...flags,
})

function store(mediaId: string, levels: AudioLevels) {
  cache.delete(mediaId)
  cache.set(mediaId, levels)
  while (cache.size > CACHED_ITEMS) cache.delete(cache.keys().next().value!)
}

/** Off unless a page asks for it: it reads every file whole. */
const isSwitchedOn = () =>
  (globalThis as { ZRQ_ENABLE_VU_PRECOMPUTE?: unknown }).ZRQ_ENABLE_VU_PRECOMPUTE === true

async function compute(mediaId: string, address: string): Promise<AudioLevels> {
  try {
    log('download', mediaId)
    const bytes = await downloadMedia(address)
    if (!decoder || decoder.state === 'closed') decoder = new AudioContext()
    const buffer = await decoder.decodeAudioData(bytes)
    log('decoded', mediaId, buffer.duration)
    if (!buffer.numberOfChannels) return empty()
    return { amplitudes: amplitudesOf(buffer), fps: LEVEL_FPS, duration: buffer.duration }
  } catch (error) {
    log('failed', mediaId, error)
    return empty(error instanceof TooLargeError ? { tooLarge: true } : {})
  }
}

/** Starts to compute an item's levels, one item after the other; the result lands in the cache. */
export function precomputeAudioLevels(mediaId: string, address: string | null | undefined) {
  if (cache.has(mediaId) || running.has(mediaId) || !address) return
  if (!isSwitchedOn()) {
    store(mediaId, empty({ disabled: true }))
    return
  }
  const request = Symbol(mediaId)
  running.set(mediaId, request)
  queue = queue.then(async () => {
    const levels = await compute(mediaId, address)
    if (running.get(mediaId) !== request) return
    running.delete(mediaId)
    store(mediaId, levels)
  })
}

export const audioLevelAt = (mediaId: string, time: number): number =>
  cache.get(mediaId)?.amplitudes[Math.floor(time * LEVEL_FPS)] ?? 0

export const hasAudioLevels = (mediaId: string) => cache.has(mediaId)

/** For a medium that stands for another sound now. */
export function forgetAudioLevels(mediaId: string) {
  cache.delete(mediaId)
  running.delete(mediaId)
}
