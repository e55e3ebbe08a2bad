import {
  type Bounds,
  buildRenderFrame,
  type CompFrame,
  cutFrame,
  type GraphicDocument,
  graphicFontSet,
  invalidateTextLayouts,
  scaleFrame,
} from '@/common/graphics'
import type { SkippedLayer } from '../compose'
import { preloadGraphicImages, retryFailedImages } from '../layer'
import { loadFontSet } from './fonts'
import { LayerCompositorHost } from './host'
import { BlurPace, momentsIn } from './pace'

export interface ScreenProps {
  doc: GraphicDocument | null
  compId: string | null
  /** Ticks of the composition. */
  time: number
  /** Output pixels for one pixel of the composition. */
  outputScale?: number
  motionBlur?: boolean
  /** What is seen, in pixels of the composition; none for all of it. */
  part?: Bounds | null
}

/** A frame that lacks something; films must not go on with it. */
class UndrawnGraphicError extends Error {
  constructor(readonly skipped: readonly SkippedLayer[]) {
    const names = [...new Set(skipped.map(({ name }) => `„${name}“`))].join(', ')
    super(`Ebene ${names} konnte nicht gezeichnet werden.`)
  }
}

/** Pictures that come sooner after each other are a movement. */
const STILL_MS = 250

const isSameMoment = (a: ScreenProps | null, b: ScreenProps | null) =>
  a?.doc === b?.doc && a?.compId === b?.compId && a?.time === b?.time

const isSame = (a: ScreenProps, b: ScreenProps) =>
  isSameMoment(a, b) && a.outputScale === b.outputScale && a.motionBlur === b.motionBlur && a.part === b.part

/** Shows one composition at one time on a canvas. */
export class CompScreen {
  private readonly host: LayerCompositorHost
  private props: ScreenProps | null = null
  private drawn: ScreenProps | null = null
  private request: number | undefined
  private waiting: { resolve(): void; reject(error: unknown): void }[] = []
  private skipped: SkippedLayer[] = []
  private isDisposed = false
  private prepared: GraphicDocument | null = null
  private readonly pace = new BlurPace()
  private isCut = false
  private drawnAt = Number.NEGATIVE_INFINITY
  /** Draws all of a picture that was drawn with less, once no other follows. */
  private completing: ReturnType<typeof setTimeout> | undefined

  constructor(
    readonly canvas: HTMLCanvasElement,
    /** Draws at once, for films: whoever waits may take the picture right after. */
    private readonly immediate: boolean,
  ) {
    this.host = new LayerCompositorHost(canvas)
    // The card has lost all pictures, also those kept of layers.
    canvas.addEventListener('contextrestored', this.redraw)
  }

  show(props: ScreenProps) {
    const old = this.props
    if (old && isSame(old, props)) return
    this.props = props
    this.schedule()
    if (old?.doc !== props.doc) this.redrawWithImages(props)
  }

  /** Pictures in solids come when they come. */
  private redrawWithImages({ doc }: ScreenProps) {
    void preloadGraphicImages(doc).then(() => {
      if (!this.isDisposed && this.props?.doc === doc) this.schedule()
    })
  }

  private schedule() {
    if (this.immediate) {
      this.draw()
      return
    }
    this.request ??= requestAnimationFrame(() => this.draw())
  }

  private draw() {
    if (this.request !== undefined) cancelAnimationFrame(this.request)
    this.request = undefined
    const { props } = this
    this.drawn = props
    this.skipped = []
    try {
      if (props?.doc && props.compId) this.skipped = this.render(props)
    } catch (error) {
      console.warn('graphics: comp render failed', error)
      this.skipped = [{ name: 'Grafik', error }]
    }
    for (const { resolve, reject } of this.waiting.splice(0)) {
      if (this.failure) reject(this.failure)
      else resolve()
    }
  }

  private render(props: ScreenProps): SkippedLayer[] {
    clearTimeout(this.completing)
    this.completing = undefined
    const start = performance.now()
    const isMoving = !this.immediate && this.waiting.length === 0 && start - this.drawnAt < STILL_MS
    const limit = isMoving ? this.pace.limit : undefined
    const whole = frameOf(props, limit)
    const { frame, cut } = partOf(whole, props)
    // Whoever shows all of it may have laid the canvas somewhere itself.
    if (cut || this.isCut) placeCanvas(this.canvas, whole, cut)
    this.isCut = cut !== null
    const skipped = this.host.render(frame)
    this.drawnAt = performance.now()
    const moments = momentsIn(frame)
    if (moments > 0) this.pace.took(this.drawnAt - start, moments)
    if (limit && moments > 0) this.completing = setTimeout(() => this.schedule(), STILL_MS)
    return skipped
  }

  /** On the screen a missing layer is a missing layer; a film would keep it for good. */
  private get failure(): UndrawnGraphicError | null {
    return this.immediate && this.skipped.length > 0 ? new UndrawnGraphicError(this.skipped) : null
  }

  /** Films show no stand-ins: everything that the document needs is here before its first picture. */
  private async prepare(doc: GraphicDocument | null) {
    if (!doc || this.prepared === doc) return
    await Promise.all([loadFontSet(graphicFontSet(doc)), preloadGraphicImages(doc)])
    this.prepared = doc
    if (!this.isDisposed) this.redraw()
  }

  /** Comes when the latest composition and time are on the canvas. */
  async settle(): Promise<void> {
    if (this.immediate) await this.prepare(this.props?.doc ?? null)
    if (this.isDisposed) return
    const isComplete = this.request === undefined && this.completing === undefined
    if (isComplete && this.drawn && isSameMoment(this.drawn, this.props)) {
      if (this.failure) throw this.failure
      return
    }
    return new Promise((resolve, reject) => {
      this.waiting.push({ resolve, reject })
      this.schedule()
    })
  }

  private readonly redraw = () => {
    invalidateTextLayouts()
    this.host.clearCache()
    this.drawn = null
    if (this.props) this.schedule()
  }

  /** Forgets everything that was drawn and measured, such as after fonts have come, and tries lost pictures again. */
  invalidate() {
    retryFailedImages()
    this.redraw()
    if (this.props) this.redrawWithImages(this.props)
  }

  dispose() {
    this.isDisposed = true
    clearTimeout(this.completing)
    this.canvas.removeEventListener('contextrestored', this.redraw)
    if (this.request !== undefined) cancelAnimationFrame(this.request)
    this.host.dispose()
    for (const { resolve } of this.waiting.splice(0)) resolve()
  }
}

function partOf(frame: CompFrame, { part, outputScale = 1 }: ScreenProps) {
  if (!part) return { frame, cut: null }
  const [x, y, w, h] = [part.x, part.y, part.w, part.h].map((value) => value * outputScale)
  return cutFrame(frame, { x: x!, y: y!, w: w!, h: h! })
}

/** Puts a canvas that shows a part where that belongs. */
function placeCanvas({ style }: HTMLCanvasElement, { width, height }: CompFrame, cut: Bounds | null) {
  style.width = cut ? `${(100 * cut.w) / width}%` : ''
  style.height = cut ? `${(100 * cut.h) / height}%` : ''
  style.transform = cut ? `translate(${(100 * cut.x) / cut.w}%, ${(100 * cut.y) / cut.h}%)` : ''
}

function frameOf(
  { doc, compId, time, outputScale = 1, motionBlur = true }: ScreenProps,
  mostSamples?: number,
) {
  const tick = Number.isFinite(time) ? time : 0
  return scaleFrame(buildRenderFrame(doc!, compId, tick, { motionBlur, mostSamples }), outputScale)
}
