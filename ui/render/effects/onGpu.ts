import { Lru, mayFail } from '@/common/basics'
import { effectParamsAt, getEffectDefinition } from '@/common/effects'
import { type EffectInstance, showsMedium } from '@/common/project'
import { GLRenderer, type GlEffectInputs, getGlEffectDefinition } from '@/ui/render/gpu'
import { drawEffectMasks } from './masks'
import { ownScale } from './ownPicture'
import { type ClipPicture, plainPixels } from './picture'
import { copyPixels } from './pixels'
import { type ColourTable, colourTable, entriesPicture } from './software/colourTable'
import { runOnCpu } from './stack'
import type { EffectFrame, Pixels } from './types'

/** Neighbours in a clip's stack, with the picture that they are drawn over. */
export interface RunInput {
  instances: readonly EffectInstance[]
  /** Before all effects. */
  original: ClipPicture
  current: ClipPicture | Pixels
  width: number
  height: number
  frame: EffectFrame
  isLast: boolean
}

export interface RunResult {
  image: ClipPicture | Pixels
  undrawn: string[]
  /** The picture is another one at each moment, even with the same values. */
  moves?: boolean
}

const movesOnGpu = ({ effectId }: EffectInstance) =>
  getGlEffectDefinition(effectId)?.fragmentShader.includes('u_time')

/** Nothing without a graphics context. One that is lost while drawing leaves an empty picture, so look afterwards. */
export function runOnGpu(run: RunInput): RunResult | null {
  const { instances, original, current, width, height, frame, isLast } = run
  for (let attempt = 0; attempt < 2; attempt++) {
    const renderer = sharedRenderer()
    if (!renderer) return null
    renderer.uploadPicture(current, width, height)
    const inputs: GlEffectInputs = {
      scale: ownScale(frame),
      inFrame: frame.inFrame,
      ownFrame: frame.clip && !showsMedium(frame.clip) ? frame.inFrame : undefined,
      original,
      coverageOf: (maskIds) =>
        frame.bezierMasks ? drawEffectMasks(frame.bezierMasks, maskIds, width, height, frame) : null,
    }
    const undrawn = renderer.runEffectStack(resolved(instances, frame), frame.time, inputs)
    const isShown = isLast && !renderer.isSoftware
    if (isShown) renderer.present()
    else readBack = renderer.renderToImageData(readBack)
    const image = isShown ? renderer.canvas : readBack && plainPixels(readBack)
    if (image && !renderer.gl.isContextLost()) return { image, undrawn, moves: instances.some(movesOnGpu) }
  }
  return null
}

/** The GPU gets the same values as the CPU: the catalogue's defaults, keyed values, distances at this size. */
export const resolved = (instances: readonly EffectInstance[], frame: EffectFrame) =>
  instances.map((instance, order) => {
    const definition = getEffectDefinition(instance.effectId)
    if (!definition) return { ...instance, order }
    const params = effectParamsAt(definition, instance, frame.time, frame.scale)
    const { effectId, maskIds, headStart } = instance
    return { effectId, enabled: true, order, params, maskIds, headStart }
  })

/** Taken again for every result, since a new one for each frame costs more than reading it. */
let readBack: ImageData | null = null

let renderer: GLRenderer | null | undefined

/** One context for all clips: a browser keeps only a few and ends the oldest. */
function sharedRenderer(): GLRenderer | null {
  if (renderer?.gl.isContextLost()) renderer = undefined
  if (renderer === undefined)
    renderer = mayFail(
      'Effects are drawn without the graphics card:',
      () => new GLRenderer(document.createElement('canvas')),
    )
  return renderer
}

/** Without a graphics card the processor draws everything, also videos. */
export const hasNoCard = () => sharedRenderer()?.isSoftware !== false

/** Pixels below which shaders in software take little. */
const TINY_PICTURE = 10_000

export const hasSlowShaders = (width: number, height: number) =>
  width * height > TINY_PICTURE && sharedRenderer()?.isSoftware === true

const tables = new Lru<ColourTable>(16)
/** All entries after the first rules of a stack: while a rule is dragged, those before it needn't run again. */
const stages = new Lru<Pixels>(8)

/** Pixels below which shaders take less than a new table: one is made for values that come again. */
const SMALL_PICTURE = 80_000
const askedBefore = new Lru<true>(64)

/**
 * What colour rules make of every colour, each worked out where it is drawn; null where that fails, undefined where
 * shaders are quicker this time.
 */
export function tableOf({ instances, frame, width, height }: RunInput): ColourTable | null | undefined {
  const rules = resolved(instances, frame)
  const values = rules.map(({ effectId, params }) => [effectId, params])
  const keyOf = (count: number) => JSON.stringify([frame.linearLight, values.slice(0, count)])
  const key = keyOf(rules.length)
  const known = tables.peek(key)
  if (known) return known
  const isSmall = width * height <= SMALL_PICTURE
  if (isSmall && !askedBefore.peek(key) && rules.every(({ effectId }) => getGlEffectDefinition(effectId))) {
    askedBefore.keep(key, true)
    return undefined
  }

  let picture: Pixels | undefined
  let done = rules.length
  while (done > 0 && !picture) picture = stages.peek(keyOf(--done))
  picture ??= stages.keep(keyOf(0), entriesPicture())
  for (; done < rules.length; done++) {
    const rule = rules[done]!
    const drawn: Pixels | null = getGlEffectDefinition(rule.effectId)
      ? shaded(picture, rule, frame.time)
      : runOnCpu(copyPixels(picture), [instances[done]!], frame).image
    if (!drawn) return null
    picture = drawn
    if (done < rules.length - 1) stages.keep(keyOf(done + 1), picture)
  }
  return tables.keep(key, colourTable(picture))
}

function shaded(picture: Pixels, rule: ReturnType<typeof resolved>[number], time: number): Pixels | null {
  const renderer = sharedRenderer()
  if (!renderer) return null
  renderer.uploadPicture(picture, picture.width, picture.height)
  renderer.runEffectStack([rule], time)
  const drawn = renderer.renderToImageData()
  return drawn && !renderer.gl.isContextLost() ? plainPixels(drawn) : null
}
