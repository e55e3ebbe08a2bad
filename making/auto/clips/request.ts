/*
 * Orders one clip from an engine and stays with it until there is a URL or no hope of one.
 * `requestClip` runs the loop: it first waits for an order that is still open, else `ask` places a
 * new one with the options that the provider understands. Each new order comes back through
 * `onOrder`, which the loop remembers and passes to the caller, so that a later try or a later
 * start can resume it. Failures are sorted into those that end the loop at once and those worth
 * another try.
 */
import { abortableSleep } from '@/common/async'
import { messageOf } from '@/common/basics'
import { nearestDuration, startFrameParams, type VideoEngine } from '@/common/generation'
import type { Picture } from '@/common/media'
import type { ClipDirections, VideoOptions } from '@/making/generation'
import { isCancel } from '@/making/model'
import { explainFailure, isKeptThere, isUnderWay, NoResultError, ServiceError } from '@/making/world/services'
import type { ClipOptions, VideoClient } from '../deps'
import type { CompiledShotPrompt } from '../prompts/compiled'
import type { ClipOrder } from '../records'
import { ClipFault, codeOf, errorSignature, isBillingFault, isBrokenPipeFault, isVramFault } from './faults'
import { pollBudgetSeconds, softPollBudgetSeconds } from './patience'

interface ClipRequest {
  compiled: CompiledShotPrompt
  engine: VideoEngine
  client?: VideoClient
  seconds: number
  ratioId: string
  start?: Picture | null
  identity?: Picture | null
  end?: Picture | null
  /** A recording that a person speaks. */
  voice?: Pick<VideoOptions, 'audioBase64' | 'audioMimeType'> | null
  /** Only for the server of this machine. */
  local: ClipDirections
  /** What a service works on since an earlier start of the run. */
  order?: ClipOrder
  onOrder(order: ClipOrder): void
  signal: AbortSignal
  onProgress(percent: number): void
}

const MOST_TRIES = 4
const FIRST_WAIT_MS = 2000
const LATER_WAIT_MS = 6000

/** Each service names its options in its own way. */
function optionsFor(request: ClipRequest, seed: number, seconds: number): ClipOptions {
  const { engine, ratioId, compiled, start, identity, end, voice, local, signal } = request
  // The closing picture is dropped for engines that take no last frame, even if the caller has
  // one.
  const pictures = startFrameParams(engine, start, identity, engine.lastFrame ? end : null)
  const size = { duration: seconds, aspectRatio: ratioId }
  const common = {
    ...size,
    signal,
    onEvent: local.onEvent,
    // The seed is stored with the job, because a resumed clip has to report the seed it was
    // ordered with, not the current one.
    onJob: (job: object) => request.onOrder({ engineId: engine.id, job, seed, at: Date.now() }),
  }
  const maxPollSeconds = pollBudgetSeconds(engine, seconds)
  switch (engine.provider) {
    // Later spreads win: `local` can replace the fields above it, and the pictures and the voice
    // can replace those of `local`. A voice that is null or not supported spreads to nothing.
    case 'comfy':
      return {
        model: engine.id,
        ...size,
        negativePrompt: compiled.negative,
        seed,
        maxPollSeconds,
        softPollSeconds: softPollBudgetSeconds(engine, seconds),
        keepLoaded: true,
        ...local,
        ...pictures,
        ...(engine.audioDriven && voice),
        signal,
      }
    // The seed is sent only to engines that take one; the default case sends none. The result
    // names a seed all the same.
    case 'fal':
      return { ...common, ...(engine.seed && { seed }), maxPollSeconds, ...pictures }
    default:
      return { model: engine.id, ...common, maxPollSeconds, ...pictures }
  }
}

const tell =
  ({ signal, onProgress }: ClipRequest) =>
  (percent: number) => {
    // Services whose clients know no signal end here.
    signal.throwIfAborted()
    onProgress(percent)
  }

async function ask(request: ClipRequest, seed: number, seconds: number): Promise<string> {
  const { engine, client, compiled } = request
  if (!client) throw new Error(`Kein Client für ${engine.provider} konfiguriert.`)
  const { prompt, negative } = compiled
  // Comfy gets the negative prompt as an option of its own; for the others it has to go into the
  // text.
  const text = negative && engine.provider !== 'comfy' ? `${prompt}\nAVOID: ${negative}` : prompt
  const { url } = await client.generate(text, optionsFor(request, seed, seconds), tell(request))
  if (!url) throw new Error(`${engine.name} lieferte keine Video-URL.`)
  return url
}

/** The clip that was ordered last, and is paid for; null when nothing will come of it. */
async function waitAgain(request: ClipRequest, { job }: ClipOrder) {
  try {
    return await request.client!.resume!(job, tell(request))
  } catch (error) {
    // An order still under way is thrown on, not given up: the loop keeps it and waits for it
    // again, where null would place a second order. Other failures give null, and a new order
    // follows in the same try.
    if (request.signal.aborted || isCancel(error) || isUnderWay(error)) throw error
    return null
  }
}

/** What no further try would mend. */
function endingFault(error: unknown, message: string): ClipFault | null {
  // These become a `ClipFault`, whose code tells the caller more than this one clip's failure.
  if (isVramFault(error)) return new ClipFault('vram', message)
  if (codeOf(error) === 'stalled') return new ClipFault('stalled', message)
  return isBrokenPipeFault(error) ? new ClipFault('comfy-restart', message) : null
}

/**
 * One clip from one engine, with the seconds that it was asked for. What fails in ever the same way isn't asked for
 * again.
 */
export async function requestClip(request: ClipRequest) {
  const { engine, compiled, signal } = request
  // The engine's nearest length, which may differ from the one wanted; it is returned so that the
  // caller knows what was asked for.
  const seconds = nearestDuration(engine, request.seconds)
  const failed = new Set<string>()
  const canWaitAgain = request.client?.resume !== undefined
  const known = request.order?.engineId === engine.id && isKeptThere(request.order)
  // An earlier order counts only if the client can resume, the engine is the same and the service
  // still keeps the job.
  let order = (canWaitAgain && known && request.order) || null
  const onOrder = (next: ClipOrder) => {
    if (!canWaitAgain) return
    order = next
    request.onOrder(next)
  }
  // An order without a time gets the present one, and the caller is told, so that its age can be
  // measured from here on.
  if (order && !order.at) onOrder({ ...order, at: Date.now() })
  let isLost = false
  // Keeps the seed an unsigned 32-bit number: -1 becomes 4294967295, and one more than that
  // becomes 0.
  let seed = compiled.seed >>> 0
  for (let attempts = 1; ; attempts++) {
    signal.throwIfAborted()
    try {
      const url = order && (await waitAgain(request, order))
      if (url) return { url, seed: order!.seed, attempts, seconds }
      // Cleared before asking, so that a request failing before it has a job doesn't lead back to
      // the dead one. If `ask` fails after ordering, `onOrder` has set the new job and the next
      // try waits for it first.
      order = null
      return { url: await ask({ ...request, onOrder }, seed, seconds), seed, attempts, seconds }
    } catch (error) {
      if (signal.aborted || isCancel(error)) throw error
      const reason = error instanceof ServiceError ? explainFailure(error) : messageOf(error)
      const message = `Shot konnte nicht erzeugt werden (${engine.name}): ${reason}`
      console.warn(`[autovideo] ${engine.name} attempt ${attempts} failed:`, messageOf(error))
      const ending = endingFault(error, message)
      if (ending) throw ending
      // Numbers don't count: "job 12 failed" and "job 15 failed" are the same failure, and the
      // second one ends the loop.
      const signature = errorSignature(error)
      const isOver = isBillingFault(error) || error instanceof NoResultError || attempts >= MOST_TRIES
      // A job that the server lost was never refused.
      const isFirstLoss = codeOf(error) === 'job-lost' && !isLost
      if (isOver || (failed.has(signature) && !isFirstLoss)) throw new Error(message, { cause: error })
      // The first loss leaves the seed and the list of failures alone. A second is treated like
      // other failures, so the same message a third time ends it.
      if (isFirstLoss) isLost = true
      else {
        failed.add(signature)
        seed = (seed + 1) >>> 0
      }
      // Four tries wait 2, 6 and 6 seconds between them; a stop cuts the wait short.
      await abortableSleep(attempts === 1 ? FIRST_WAIT_MS : LATER_WAIT_MS, signal)
    }
  }
}

export type RequestedClip = Awaited<ReturnType<typeof requestClip>>
