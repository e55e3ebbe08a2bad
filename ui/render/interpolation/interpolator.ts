/*
 * Gives the picture between two others as the nearer one, as a mixture or along their optical
 * flow. For flow, both are scaled down, turned gray and sent to a worker; its answer finds the
 * waiting call by request id, is cached under the caller's key and then shapes the picture. A
 * request ends with an answer or with null, which comes from the timer, a worker error or dispose.
 * Null leads to the mixture.
 */
import { Lru, mayFail } from '@/common/basics'
import type { Pixels } from '@/ui/render/effects'
import { rgbaToGray } from '../geometry'
import { blendFrames, type FlowField, flowSize, synthesizeFrame } from './images'
import type { FlowAnswer, FlowRequest } from './messages'

/**
 * Counted in pairs, since one field serves every t between its pictures. The largest, 360 by 360
 * cells with two floats each, takes about 1 MB, so a full cache holds about 20 MB at most.
 */
const FLOW_CACHE_LIMIT = 20
/** A film doesn't wait for ever for one picture. */
const LONGEST_WAIT_MS = 10_000

/** The part of a worker that is needed here. */
export interface FlowWorker {
  postMessage(message: FlowRequest, transfer: Transferable[]): void
  terminate(): void
  onmessage: ((event: MessageEvent<FlowAnswer>) => void) | null
  onerror: ((event: ErrorEvent) => void) | null
}

interface Tools {
  startWorker(): FlowWorker
  /** A smaller copy, smoothly scaled. */
  scaled(image: Pixels, width: number, height: number): Pixels
  /**
   * In milliseconds; LONGEST_WAIT_MS applies where it is left out.
   */
  wait?: number
}

function scaledByPage(image: Pixels, width: number, height: number): Pixels {
  // putImageData can't scale and drawImage takes no ImageData, so the pixels first go onto a
  // canvas of their own size.
  const source = new OffscreenCanvas(image.width, image.height)
  source.getContext('2d')!.putImageData(new ImageData(image.data, image.width, image.height), 0, 0)
  const context = new OffscreenCanvas(width, height).getContext('2d', { willReadFrequently: true })!
  context.imageSmoothingQuality = 'high'
  context.drawImage(source, 0, 0, width, height)
  return context.getImageData(0, 0, width, height) as Pixels
}

const PAGE_TOOLS: Tools = {
  startWorker: () =>
    new Worker(new URL('./flow.worker.ts', import.meta.url), { type: 'module' }) as unknown as FlowWorker,
  scaled: scaledByPage,
}

/** Makes the pictures between two others. Where movement can't be found, they are mixed. */
export class FrameInterpolator {
  /**
   * Null when none could be started and after an error or dispose; questions about flow then get
   * null at once.
   */
  private worker: FlowWorker | null = null
  private readonly flowCache = new Lru<FlowField>(FLOW_CACHE_LIMIT)
  private readonly waiting = new Map<number, (answer: FlowAnswer | null) => void>()
  private requestId = 0

  constructor(private readonly tools: Tools = PAGE_TOOLS) {
    mayFail('[FrameInterpolator] Failed to create worker, falling back to main thread', () => {
      this.worker = tools.startWorker()
      // An answer that comes after its time limit finds no entry here and is dropped.
      this.worker.onmessage = ({ data }) => this.waiting.get(data.requestId)?.(data)
      this.worker.onerror = (event) => {
        console.error('[FrameInterpolator] Worker error:', event.message)
        this.giveUp()
      }
    })
  }

  /** `cacheKey` names the pair, so that its movement is looked for once. */
  async interpolate(
    a: Pixels,
    b: Pixels,
    t: number,
    mode: 'nearest' | 'blend' | 'opticalFlow',
    cacheKey: string,
  ): Promise<Pixels> {
    if (mode === 'nearest') return t < 0.5 ? a : b
    const field = mode === 'blend' ? null : await this.flowBetween(a, b, cacheKey)
    return field ? synthesizeFrame(a, b, field, t) : blendFrames(a, b, t)
  }

  dispose(): void {
    this.worker?.terminate()
    // Settles the calls still waiting, so they finish with a mixture instead of sitting out their
    // timers.
    this.giveUp()
    this.flowCache.clear()
  }

  private giveUp(): void {
    this.worker = null
    // Each settle removes its own entry from the map, so the loop runs over a copy.
    for (const settle of [...this.waiting.values()]) settle(null)
  }

  private async flowBetween(a: Pixels, b: Pixels, key: string): Promise<FlowField | null> {
    const known = this.flowCache.peek(key)
    if (known) return known
    // The first picture sets the size for both, because the flow needs two pictures with the same
    // grid.
    const [width, height] = flowSize(a)
    const [frameA, frameB] = [a, b].map((image) =>
      rgbaToGray(this.tools.scaled(image, width, height).data, width, height),
    )
    const answer = await this.ask({ frameA: frameA!, frameB: frameB!, width, height })
    // Only real answers are kept. After a timeout the pair stays unknown, and the next call for it
    // asks again.
    return answer && this.flowCache.keep(key, answer)
  }

  private ask(frames: Omit<FlowRequest, 'type' | 'requestId'>): Promise<FlowAnswer | null> {
    const { worker } = this
    if (!worker) return Promise.resolve(null)
    const requestId = this.requestId++
    return new Promise((resolve) => {
      // The one way out for answer, timeout and giveUp. It may name the timer declared below
      // because it runs only once that exists.
      const settle = (answer: FlowAnswer | null) => {
        clearTimeout(timer)
        this.waiting.delete(requestId)
        resolve(answer)
      }
      const timer = setTimeout(() => settle(null), this.tools.wait ?? LONGEST_WAIT_MS)
      this.waiting.set(requestId, settle)
      // The buffers are handed over to the worker and can't be read on this side afterwards;
      // nothing here needs them again.
      worker.postMessage({ type: 'computeFlow', requestId, ...frames }, [
        frames.frameA.buffer,
        frames.frameB.buffer,
      ])
    })
  }
}
