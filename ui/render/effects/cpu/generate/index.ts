/*
 * Gathers the effects under their function names, by which callers look them up. Three modules are
 * spread whole, so everything they export must be an effect; `satisfies` checks that and keeps the
 * exact names.
 */
import type { CpuEffects } from '../../types'
import * as lightLines from './lightLines'
import { applyFractalNoise } from './noise'
import * as outlines from './outlines'
import { applyStrokeReveal, applyStrokeWriteOn } from './paths'
import { applyCellPattern, applyCheckerboard, applyGradientRamp, applyGrid } from './patterns'
import * as sound from './sound'
import { applyTimecodeBurnIn } from './timecode'

export const generateEffects = {
  ...lightLines,
  ...outlines,
  ...sound,
  applyFractalNoise,
  applyCheckerboard,
  applyGrid,
  applyGradientRamp,
  applyCellPattern,
  applyStrokeWriteOn,
  applyStrokeReveal,
  applyTimecodeBurnIn,
} satisfies CpuEffects
