/*
 * Asks the ComfyUI server about itself: whether it answers, which jobs it holds and which model
 * files its loaders offer. It can also take a job back or free the card's memory. The queue is
 * read in one place, and a null from there means "unknown", not "empty"; each caller decides what
 * to make of that. Failures mostly come back as values instead of errors, so callers look at the
 * result.
 */
import { succeeds } from '@/common/async'
import { messageOf } from '@/common/basics'
import { comfyPost, comfyRequest, REQUEST_TIMEOUTS_MS, reasonOf } from './request'

export interface ComfyProbeResult {
  ok: boolean
  /**
   * 'unreachable' means no connection, 'http-error' an answer with a status other than 200,
   * 'bridge-error' a thrown error whose message does not speak of a missing connection.
   */
  code: 'ok' | 'unreachable' | 'http-error' | 'bridge-error'
  /** The name of the card, or what is wrong. */
  detail?: string
  /**
   * In units of 1024² bytes. Null after a failure, or when the server gives no number.
   */
  vramFreeMb?: number | null
}

interface SystemStats {
  devices?: { name?: string; vram_free?: number }[]
}

export async function probe(): Promise<ComfyProbeResult> {
  const failed = (code: ComfyProbeResult['code'], detail: string) => ({
    ok: false,
    code,
    detail,
    vramFreeMb: null,
  })
  try {
    const answer = await comfyRequest<SystemStats | null>('/system_stats', {}, REQUEST_TIMEOUTS_MS.small)
    // Must come before the status check: a timed-out answer carries status 0 and would otherwise
    // be reported as "HTTP 0".
    if (answer.transportError) return failed('unreachable', reasonOf(answer))
    if (answer.status !== 200) return failed('http-error', `HTTP ${answer.status}`)
    // Only the first device counts. Without one the probe still succeeds, with 'ComfyUI' as the
    // detail and null as the memory.
    const device = answer.body?.devices?.[0]
    const free = device?.vram_free
    // For example 8589934592 free bytes become 8192. The typeof test keeps a true 0 apart from a
    // missing value.
    return {
      ok: true,
      code: 'ok',
      detail: device?.name || 'ComfyUI',
      vramFreeMb: typeof free === 'number' ? Math.round(free / 1024 ** 2) : null,
    }
  } catch (error) {
    const message = messageOf(error)
    const isDown = /ECONNREFUSED|ENOTFOUND|EHOSTUNREACH/.test(message)
    return failed(isDown ? 'unreachable' : 'bridge-error', message || 'keine Verbindung')
  }
}

/** A job as the server lists it. */
type QueueEntry = unknown[] | { prompt_id?: string }

interface Queue {
  queue_running?: QueueEntry[]
  queue_pending?: QueueEntry[]
}

async function readQueue(): Promise<Queue | null> {
  const asked = comfyRequest<Queue | null>('/queue', {}, REQUEST_TIMEOUTS_MS.small)
  // A rejected request, a transport error and a status other than 200 all end as null.
  const answer = await asked.catch(() => null)
  return answer?.status === 200 && !answer.transportError ? answer.body : null
}

/**
 * Zeros together with ok false mean that the queue could not be read, not that it is empty.
 */
export async function queueStatus(): Promise<{ ok: boolean; running: number; pending: number }> {
  const queue = await readQueue()
  return {
    ok: queue !== null,
    running: queue?.queue_running?.length ?? 0,
    pending: queue?.queue_pending?.length ?? 0,
  }
}

/**
 * An entry is either an array with the id in second place or an object with prompt_id. A missing
 * list holds nothing.
 */
const holds = (entries: QueueEntry[] | undefined, id: string) =>
  entries?.some((entry) => (Array.isArray(entry) ? entry[1] : entry.prompt_id) === id) ?? false

/** Also true when the queue cannot be read: a job is only lost when the server says so. */
export async function isStillQueued(id: string): Promise<boolean> {
  const queue = await readQueue()
  return queue === null || holds(queue.queue_running, id) || holds(queue.queue_pending, id)
}

/** Takes a job back. Only when it runs itself is the running job stopped: the next one may be another's. */
export async function cancelPrompt(id: string): Promise<void> {
  const { small } = REQUEST_TIMEOUTS_MS
  await comfyPost('/queue', { delete: [id] }, small).catch(() => {})
  // Read after the delete, so that it shows whether the job is running by now. An unreadable queue
  // leads to no interrupt.
  const queue = await readQueue()
  if (holds(queue?.queue_running, id)) await comfyPost('/interrupt', {}, small).catch(() => {})
}

/** Unloads the models, so that others get the card's memory. */
export const freeMemory = ({ unloadModels = true } = {}): Promise<boolean> =>
  succeeds(comfyPost('/free', { unload_models: unloadModels, free_memory: true }, REQUEST_TIMEOUTS_MS.free))

/** The loaders whose choices together are the files that the server has. */
export const FILE_LOADERS: readonly (readonly [loader: string, input: string])[] = [
  ['UNETLoader', 'unet_name'],
  ['CLIPLoader', 'clip_name'],
  ['VAELoader', 'vae_name'],
  ['CheckpointLoaderSimple', 'ckpt_name'],
  ['LoraLoaderModelOnly', 'lora_name'],
  ['DualCLIPLoader', 'clip_name1'],
  ['CLIPVisionLoader', 'clip_name'],
  ['AudioEncoderLoader', 'audio_encoder_name'],
  ['UpscaleModelLoader', 'model_name'],
  ['LatentUpscaleModelLoader', 'model_name'],
  ['HunyuanModelLoader', 'model_name'],
]

/**
 * The choices come either as [['a', 'b']] or as ['COMBO', { options: ['a', 'b'] }].
 */
type Choices = [string[]] | ['COMBO', { options?: string[] }?] | undefined
type LoaderInfo = Record<string, { input?: { required?: Record<string, Choices> } }> | null

/**
 * Asks all loaders at once. One that answers with an error adds nothing, and a file offered by
 * several loaders appears once in the set.
 */
export async function availableModelFiles(): Promise<Set<string>> {
  const lists = await Promise.all(
    FILE_LOADERS.map(async ([loader, input]) => {
      const answer = await comfyRequest<LoaderInfo>(`/object_info/${loader}`, {}, REQUEST_TIMEOUTS_MS.small)
      if (answer.status !== 200 || answer.transportError) return []
      const [first, more] = answer.body?.[loader]?.input?.required?.[input] ?? []
      if (Array.isArray(first)) return first
      return (first === 'COMBO' && more?.options) || []
    }),
  )
  return new Set(lists.flat())
}
