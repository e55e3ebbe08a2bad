import { type EffectDefinition, getEffectDefinition } from '@/common/effects'
import { getGlEffectDefinition } from '@/ui/render/gpu'
import * as families from './cpu'
import { onOwnFrame, onOwnPicture, onSeenPart } from './ownPicture'
import { painters } from './software/painters'
import type { CpuEffects } from './types'

const ON_SEEN_PART = new Set([
  ...['applyAudioSpectrum', 'applyAudioWaveform', 'applyTimecodeBurnIn', 'applyRoughenEdges'],
  ...['applyCCCylinder', 'applyCCSphere', 'applyPolarCoordinates'],
  ...['applyGradientRamp', 'applyLightLeak', 'applyLinearWipe', 'applyVignette'],
])
const ON_OWN_PICTURE = new Set([
  'applyOpticsCompensation',
  'applyCCPowerPin',
  'applyCardWipe',
  'applyGradientWipe',
])
const ON_OWN_FRAME = new Set([
  ...['applyArc', 'applyArch', 'applyFlag', 'applyRise', 'applySqueeze', 'applyInflate', 'applyDrizzle'],
  ...['applyLiquify', 'applyReshape'],
])

export function collectEffects(families: readonly CpuEffects[]): CpuEffects {
  const all: CpuEffects = {}
  for (const family of families)
    for (const [name, effect] of Object.entries(family)) {
      if (Object.hasOwn(all, name)) throw new Error(`The CPU effect "${name}" is registered twice`)
      all[name] = ON_SEEN_PART.has(name)
        ? onSeenPart(effect)
        : ON_OWN_PICTURE.has(name)
          ? onOwnPicture(effect)
          : ON_OWN_FRAME.has(name)
            ? onOwnFrame(effect)
            : effect
    }
  return all
}

export const cpuEffectRenderers = collectEffects(Object.values(families))

export const cpuEffectOf = ({ renderFn }: EffectDefinition) =>
  Object.hasOwn(cpuEffectRenderers, renderFn) ? cpuEffectRenderers[renderFn] : undefined

/** Grading changes each colour on its own and costs much for each: one table for all of it is far quicker. */
const GRADING = new Set([
  'applyImportedLut',
  'applyLiftGammaGain',
  'applyHueCurves',
  'applyHslSecondary',
  'applySimpleColorGrade',
])

/** `canvas` stands in for shaders where no graphics card runs them, `table` also for costly colour rules. */
export type EffectSide = 'gpu' | 'table' | 'canvas' | 'cpu' | 'controls' | 'nobody'

/**
 * The one place that decides who draws an effect, for the preview and the film alike. Without being told whether
 * shaders are slow, nothing stands in for the effect itself.
 */
export function effectSide(effectId: string, areShadersSlow?: () => boolean): EffectSide {
  const shader = getGlEffectDefinition(effectId)
  if (shader) {
    const standIn = Object.hasOwn(painters, effectId) ? 'canvas' : shader.isColourRule ? 'table' : null
    return standIn && areShadersSlow?.() ? standIn : 'gpu'
  }
  const definition = getEffectDefinition(effectId)
  if (definition?.isVirtual) return 'controls'
  if (!definition || !cpuEffectOf(definition)) return 'nobody'
  return areShadersSlow && GRADING.has(definition.renderFn) ? 'table' : 'cpu'
}
