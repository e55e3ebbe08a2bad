/*
 * Gathers the colour effects into one record, keyed by the name of each effect. Modules that are
 * spread add all their exports, so whatever they export becomes an entry here, and a later entry
 * replaces an earlier one of the same name. Four entries are built by toneEffect from an id, and
 * applyMinimax runs inside onSpreadColours.
 */
import { onSpreadColours } from '../../alpha'
import type { CpuEffects } from '../../types'
import { applyCompoundArithmetic } from './arithmetic'
import { applyAutoLevels } from './autoLevels'
import * as balance from './balance'
import * as channels from './channels'
import * as grading from './grading'
import { applyImportedLut } from './importedLut'
import { applyLUT } from './looks'
import { applyMinimax } from './minimax'
import { applySimpleColorGrade } from './simpleColorGrade'
import * as tint from './tint'
import * as tone from './tone'
import { toneEffect } from './tones'

export const colorEffects = {
  noop: (image) => image,
  ...balance,
  ...channels,
  ...grading,
  ...tint,
  ...tone,
  applyCompoundArithmetic,
  applyAutoLevels,
  applyImportedLut,
  applyLUT,
  applySimpleColorGrade,
  applyHighlightsShadows: toneEffect('highlightsShadows'),
  applyShadowHighlight: toneEffect('shadow-highlight'),
  applyColorBalance: toneEffect('colorBalance'),
  applyLiftGammaGain: toneEffect('liftGammaGain'),
  applyMinimax: onSpreadColours(applyMinimax),
} satisfies CpuEffects
