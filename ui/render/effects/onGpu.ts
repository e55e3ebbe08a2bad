import { effectParamsAt, getEffectDefinition } from '@/common/effects'
import type { EffectInstance } from '@/common/project'
import { GLRenderer, type GlEffectInputs, getGlEffectDefinition } from '@/ui/render/gpu'
import { drawEffectMasks } from './masks'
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
  Boolean(getEffectDefinition(effectId)?.earlierFrames) ||
  getGlEffectDefinition(effectId)?.fragmentShader.includes('u_time')

/** Nothing without a graphics context. One that is lost while drawing leaves an empty picture, so look afterwards. */
export function runOnGpu(run: RunInput): RunResult | null {
  const { instances, original, current, width, height, frame, isLast } = run
  for (let attempt = 0; attempt < 2; attempt++) {
    const renderer = sharedRenderer()
    if (!renderer) return null
    renderer.uploadPicture(current, width, height)
    const inputs = inputsOf(original, frame, width, height)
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

/** Below this, shaders in software take less than what stands in for them. */
const SMALL_PICTURE = 100_000

export const hasSlowShaders = (width: number, height: number) =>
  width * height > SMALL_PICTURE && sharedRenderer()?.isSoftware === true

const TABLES = 16
const tables = new Map<string, ColourTable>()
let entries: Pixels | undefined

/** What colour rules make of every colour, each worked out where it is drawn. */
export function tableOf(instances: readonly EffectInstance[], frame: EffectFrame): ColourTable | null {
  const rules = resolved(instances, frame)
  const key = JSON.stringify([frame.linearLight, rules.map(({ effectId, params }) => [effectId, params])])
  let table = tables.get(key)
  if (!table) {
    entries ??= entriesPicture()
    let picture = copyPixels(entries)
    for (const [i, rule] of rules.entries()) {
      const drawn = getGlEffectDefinition(rule.effectId)
        ? shaded(picture, rule, frame.time)
        : runOnCpu(picture, [instances[i]!], frame).image
      if (!drawn) return null
      picture = drawn
    }
    table = colourTable(picture)
  }
  tables.delete(key)
  tables.set(key, table)
  if (tables.size > TABLES) tables.delete(tables.keys().next().value!)
  return table
}

function shaded(picture: Pixels, rule: ReturnType<typeof resolved>[number], time: number): Pixels | null {
  const renderer = sharedRenderer()
  if (!renderer) return null
  renderer.uploadPicture(picture, picture.width, picture.height)
  renderer.runEffectStack([rule], time)
  const drawn = renderer.renderToImageData()
  return drawn && !renderer.gl.isContextLost() ? plainPixels(drawn) : null
}
