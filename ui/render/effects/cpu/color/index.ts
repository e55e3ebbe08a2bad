import { onSpreadColours } from '../../alpha'
import type { CpuEffects } from '../../types'
import { applyCompoundArithmetic } from './arithmetic'
import { applyAutoLevels } from './autoLevels'
import { applyColorFinesse, applySaturation, applySelectiveColor } from './balance'
import {
  applyChannelCombiner,
  applyChannelMixer,
  applyChannelShift,
  applySetChannels,
  applyShiftChannels,
} from './channels'
import { applyHslSecondary, applyHueCurves, applyHueSaturation } from './grading'
import { applyImportedLut } from './importedLut'
import { applyLUT } from './looks'
import { applyMinimax } from './minimax'
import { applySimpleColorGrade } from './simpleColorGrade'
import {
  applyCCToner,
  applyColorama,
  applyDuotone,
  applyLeaveColor,
  applyPhotoFilter,
  applySepia,
  applyTintEffect,
  applyTintMap,
  applyTritone,
} from './tint'
import {
  applyBrightnessContrast,
  applyCCThreshold,
  applyCurves,
  applyExposure,
  applyInvert,
  applyLevels,
  applyPosterize,
} from './tone'
import { toneEffect } from './tones'

export const colorEffects = {
  noop: (image) => image,
  applyBrightnessContrast,
  applyExposure,
  applySaturation,
  applyTintEffect,
  applyPosterize,
  applyInvert,
  applySepia,
  applyDuotone,
  applyLUT,
  applyImportedLut,
  applySimpleColorGrade,
  applyCurves,
  applyLevels,
  applyHighlightsShadows: toneEffect('highlightsShadows'),
  applyShadowHighlight: toneEffect('shadow-highlight'),
  applyColorBalance: toneEffect('colorBalance'),
  applyLiftGammaGain: toneEffect('liftGammaGain'),
  applyHueCurves,
  applyHslSecondary,
  applyTintMap,
  applyTritone,
  applyLeaveColor,
  applyColorama,
  applyChannelShift,
  applyMinimax: onSpreadColours(applyMinimax),
  applyShiftChannels,
  applyHueSaturation,
  applySelectiveColor,
  applyChannelMixer,
  applyPhotoFilter,
  applyCCToner,
  applySetChannels,
  applyChannelCombiner,
  applyCCThreshold,
  applyCompoundArithmetic,
  applyColorFinesse,
  applyAutoLevels,
} satisfies CpuEffects
