/*
 * An effect is set to its default or to strong values, drawn over a picture with the renderer for
 * clips, and judged by its pixels. `instanceOf` makes the instance that `examine` draws; the
 * result carries the canvas, the time taken and at most one fault. Source and result have the same
 * size, so their pixels can be compared one by one.
 */
import type { EffectDefinition, EffectParameter } from '@/common/effects'
import type { EffectInstance } from '@/common/project'
import { renderClipEffects } from '@/ui/render/effects/clipEffects'
import type { EffectFrame } from '@/ui/render/effects/types'

const STRONG = 0.6

export type Setting = 'default' | 'strong'

/** From the default most of the way to the end of the range that lies further off. */
function strongValue(parameter: EffectParameter): unknown {
  if (parameter.type === 'select') return parameter.options.at(-1)?.value
  // Numbers move along a cosine wave, the first by the full 0.6; points are mirrored, so y = 0.25
  // becomes 0.75.
  if (parameter.type === 'curve')
    return parameter.default.map((value, i) =>
      typeof value === 'number' ? value + Math.cos(i * 1.3) * STRONG : { x: value.x, y: 1 - value.y },
    )
  if (parameter.type !== 'slider') return parameter.default
  const { default: value, min, max } = parameter
  // At equal distance the maximum wins. A default of 80 between 0 and 100 heads for 0 and ends at
  // 80 - 80 · 0.6 = 32.
  const far = max - value >= value - min ? max : min
  return value + (far - value) * STRONG
}

export const instanceOf = (definition: EffectDefinition, setting: Setting): EffectInstance => ({
  instanceId: definition.id,
  effectId: definition.id,
  name: definition.displayName,
  enabled: true,
  order: 0,
  keyframes: {},
  params: Object.fromEntries(
    definition.parameters.map((parameter) => [
      parameter.name,
      setting === 'strong' ? strongValue(parameter) : parameter.default,
    ]),
  ),
})

export interface Drawn {
  canvas: HTMLCanvasElement
  milliseconds: number
  /** Why the picture can't be right, or nothing. */
  fault: 'not drawn' | 'unchanged' | 'one colour' | 'transparent' | null
}

/** Draws an effect over a picture as a clip would, and looks whether anything sensible came of it. */
export function examine(source: HTMLCanvasElement, instance: EffectInstance, frame: EffectFrame): Drawn {
  renderClipEffects(source, [instance], frame) // compiles
  const started = performance.now()
  const { picture, undrawn } = renderClipEffects(source, [instance], frame)
  const canvas = document.createElement('canvas')
  canvas.width = source.width
  canvas.height = source.height
  const context = canvas.getContext('2d', { willReadFrequently: true })!
  context.drawImage(picture, 0, 0)
  // Reading the pixels forces the drawing to finish, so it has to come before the clock is
  // stopped.
  const after = context.getImageData(0, 0, canvas.width, canvas.height).data
  const milliseconds = performance.now() - started
  return { canvas, milliseconds, fault: undrawn.length ? 'not drawn' : faultOf(pixelsOf(source), after) }
}

const pixelsOf = (canvas: HTMLCanvasElement) =>
  canvas.getContext('2d')!.getImageData(0, 0, canvas.width, canvas.height).data

function faultOf(before: Uint8ClampedArray, after: Uint8ClampedArray): Drawn['fault'] {
  let isChanged = false
  let isVaried = false
  let isSeen = false
  for (let i = 0; i < after.length; i += 4) {
    isSeen ||= after[i + 3]! > 8
    for (let c = i; c < i + 4; c++) {
      isChanged ||= Math.abs(after[c]! - before[c]!) > 2
      // `c & 3` is the same channel in the first pixel, as `i` goes in steps of 4: index 7 is
      // compared with 3, both alpha.
      isVaried ||= Math.abs(after[c]! - after[c & 3]!) > 8
    }
  }
  // From the widest fault to the narrowest: a transparent picture usually has one colour too, and
  // would otherwise be reported as that.
  return !isSeen ? 'transparent' : !isVaried ? 'one colour' : !isChanged ? 'unchanged' : null
}
