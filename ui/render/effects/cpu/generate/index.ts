import type { CpuEffects } from '../../types'
import { applyBeam, applyRadioWaves } from './lightLines'
import { applyFractalNoise } from './noise'
import { applyFillEffect, applyStrokeEffect } from './outlines'
import { applyStrokeReveal, applyStrokeWriteOn } from './paths'
import { applyCellPattern, applyCheckerboard, applyGradientRamp, applyGrid } from './patterns'
import { applyAudioSpectrum, applyAudioWaveform } from './sound'
import { applyTimecodeBurnIn } from './timecode'

export const generateEffects = {
  applyFractalNoise,
  applyCheckerboard,
  applyGrid,
  applyGradientRamp,
  applyCellPattern,
  applyRadioWaves,
  applyBeam,
  applyFillEffect,
  applyStrokeEffect,
  applyStrokeWriteOn,
  applyStrokeReveal,
  applyTimecodeBurnIn,
  applyAudioWaveform,
  applyAudioSpectrum,
} satisfies CpuEffects
