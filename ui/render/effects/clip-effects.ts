import { effectParamsAt, getEffectDefinition } from '@/common/effects'
import type { EffectInstance } from '@/common/project'
import { GLRenderer, type GlEffectInputs } from '@/ui/render/gpu'
import { drawEffectMasks } from './masks'
import { type EffectSide, effectSide } from './registry'
import { inDrawingOrder, runOnCpu } from './stack'
import type { EffectFrame, Pixels } from './types'

/** A picture whose pixels the page may read. */
export type ClipPicture =
  HTMLVideoElement | HTMLImageElement | HTMLCanvasElement | OffscreenCanvas | ImageBitmap | VideoFrame

interface DrawnEffects {
  /** To be drawn at once: the next call draws over it. The source itself when there was nothing to do. */
  picture: ClipPicture
  /** Ids of effects that could not be drawn. */
  undrawn: string[]
}

interface Run {
  side: EffectSide
  instances: EffectInstance[]
}

/** Neighbours of one side go together, so that the picture changes sides as seldom as possible. */
export function runsOf(instances: readonly EffectInstance[]): Run[] {
  const runs: Run[] = []
  for (const instance of inDrawingOrder(instances)) {
    const side = effectSide(instance.effectId)
    if (side === 'controls') continue
    const last = runs.at(-1)
    if (last?.side === side) last.instances.push(instance)
    else runs.push({ side, instances: [instance] })
  }
  return runs
}

/** How far back effects look, in frames. */
export const earlierFramesOf = (instances: readonly EffectInstance[]) =>
  Math.max(
    0,
    ...instances.map(({ enabled, effectId }) =>
      enabled ? (getEffectDefinition(effectId)?.earlierFrames ?? 0) : 0,
    ),
  )

/**
 * Draws a clip's effects over its picture, each on its one proper side. Preview, film and graphics all draw
 * through here, which is why they look the same.
 */
export function renderClipEffects(
  source: ClipPicture,
  instances: readonly EffectInstance[],
  frame: EffectFrame,
): DrawnEffects {
  const runs = runsOf(instances)
  const undrawn = runs.flatMap(({ side, instances }) =>
    side === 'nobody' ? instances.map(({ effectId }) => effectId) : [],
  )
  const drawable = runs.filter(({ side }) => side !== 'nobody')
  const { width, height } = sizeOf(source)
  if (!drawable.length || !width || !height) return report({ picture: source, undrawn })

  let current: ClipPicture | Pixels = source
  for (const run of drawable) {
    const isLast = run === drawable.at(-1)
    const result: GpuResult =
      (run.side === 'gpu' && runOnGpu(source, current, run.instances, frame, isLast)) ||
      runOnCpu('data' in current ? current : readPixels(current, width, height), run.instances, frame)
    current = result.image
    undrawn.push(...result.undrawn)
  }
  return report({ picture: 'data' in current ? paint(current) : current, undrawn })
}

type GpuResult = { image: ClipPicture | Pixels; undrawn: string[] }

/** Nothing without a graphics context. One that is lost while drawing leaves an empty picture, so look afterwards. */
function runOnGpu(
  original: ClipPicture,
  source: ClipPicture | Pixels,
  instances: readonly EffectInstance[],
  frame: EffectFrame,
  isLast: boolean,
): GpuResult | null {
  const { width, height } = sizeOf(original)
  for (let attempt = 0; attempt < 2; attempt++) {
    const renderer = sharedRenderer()
    if (!renderer) return null
    renderer.uploadPicture(source, width, height)
    const inputs = inputsOf(original, frame, width, height)
    const undrawn = renderer.runEffectStack(resolved(instances, frame), frame.time, inputs)
    const isShown = isLast && !renderer.isSoftware
    if (isShown) renderer.present()
    else readBack = renderer.renderToImageData(readBack)
    const image = isShown ? renderer.canvas : (readBack as Pixels | null)
    if (image && !renderer.gl.isContextLost()) return { image, undrawn }
  }
  return null
}

/** The GPU gets the same values as the CPU: the catalogue's defaults, keyed values, distances at this size. */
const resolved = (instances: readonly EffectInstance[], frame: EffectFrame) =>
  instances.map((instance, order) => {
    const definition = getEffectDefinition(instance.effectId)
    if (!definition) return { ...instance, order }
    const params = effectParamsAt(definition, instance, frame.time, frame.scale)
    return { effectId: instance.effectId, enabled: true, order, params, maskIds: instance.maskIds }
  })

const inputsOf = (
  original: ClipPicture,
  frame: EffectFrame,
  width: number,
  height: number,
): GlEffectInputs => ({
  scale: frame.scale,
  original,
  coverageOf: (maskIds) =>
    frame.bezierMasks ? drawEffectMasks(frame.bezierMasks, maskIds, width, height, frame) : null,
  depth: frame.depthMapImageData,
  earlierFrame: frame.earlierFrame,
})

function sizeOf(source: ClipPicture): { width: number; height: number } {
  if (source instanceof HTMLVideoElement) return { width: source.videoWidth, height: source.videoHeight }
  if (source instanceof HTMLImageElement) return { width: source.naturalWidth, height: source.naturalHeight }
  if (source instanceof VideoFrame) return { width: source.displayWidth, height: source.displayHeight }
  return source
}

/** Taken again for every result, since a new one for each frame costs more than reading it. */
let readBack: ImageData | null = null

let renderer: GLRenderer | null | undefined

/** One context for all clips: a browser keeps only a few and ends the oldest. */
function sharedRenderer(): GLRenderer | null {
  if (renderer?.gl.isContextLost()) renderer = undefined
  if (renderer === undefined)
    try {
      renderer = new GLRenderer(document.createElement('canvas'))
    } catch (error) {
      console.warn('Effects are drawn without the graphics card:', error)
      renderer = null
    }
  return renderer
}

let surface: OffscreenCanvasRenderingContext2D | undefined

function surfaceOf(width: number, height: number): OffscreenCanvasRenderingContext2D {
  surface ??= new OffscreenCanvas(width, height).getContext('2d', { willReadFrequently: true })!
  const { canvas } = surface
  if (canvas.width !== width) canvas.width = width
  if (canvas.height !== height) canvas.height = height
  return surface
}

/** A picture's pixels at a size. */
export function readPixels(source: ClipPicture, width: number, height: number): Pixels {
  const context = surfaceOf(width, height)
  context.clearRect(0, 0, width, height)
  context.drawImage(source, 0, 0, width, height)
  return context.getImageData(0, 0, width, height) as Pixels
}

function paint({ data, width, height }: Pixels): OffscreenCanvas {
  const context = surfaceOf(width, height)
  context.putImageData(new ImageData(data, width, height), 0, 0)
  return context.canvas
}

const reported = new Set<string>()

function report(drawn: DrawnEffects): DrawnEffects {
  for (const effectId of drawn.undrawn) {
    if (reported.has(effectId)) continue
    reported.add(effectId)
    console.warn('This effect can not be drawn and is left out:', effectId)
  }
  return drawn
}
