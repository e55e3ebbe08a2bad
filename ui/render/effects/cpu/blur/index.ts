/*
 * Gathers the picture effects of this folder into one table and settles which of them run through
 * onPremultiplied or onSpreadColours.
 */
import { mapValues } from '@/common/basics'
import { onPremultiplied, onSpreadColours } from '../../alpha'
import type { CpuEffect, CpuEffects } from '../../types'
import { applyBokeh } from './bokeh'
import * as box from './box'
import * as contour from './contour'
import { applyReduceNoise, applyVRDeNoise } from './denoise'
import { applyRemoveGrain } from './grain'
import * as lens from './lens'
import * as lines from './lines'
import { applyMedian } from './median'
import { applyDetailPreservingUpscale, applySharpen } from './sharpen'

/**
 * What these four modules export lands in the table, so a helper exported from one of them would
 * be taken for an effect.
 */
const blurs = { ...box, ...contour, ...lens, ...lines } satisfies CpuEffects

export const blurEffects = {
  ...mapValues<keyof typeof blurs, CpuEffect, CpuEffect>(blurs, onPremultiplied),
  applyBokeh,
  applyMedian,
  applyRemoveGrain: onSpreadColours(applyRemoveGrain),
  applyReduceNoise: onSpreadColours(applyReduceNoise),
  applyVRDeNoise,
  applySharpen,
  applyVRSharpen: applySharpen,
  applyDetailPreservingUpscale,
} satisfies CpuEffects
