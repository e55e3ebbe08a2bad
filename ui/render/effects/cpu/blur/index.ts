import { onPremultiplied, onSpreadColours } from '../../alpha'
import type { CpuEffects } from '../../types'
import { applyBokeh } from './bokeh'
import { applyBlur, applyFastBoxBlur } from './box'
import { applyCCRadialBlur, applyCCVectorBlur } from './contour'
import { applyReduceNoise, applyVRDeNoise } from './denoise'
import { applyRemoveGrain } from './grain'
import { applyCameraLensBlur, applyCompoundBlur, applyTiltShift } from './lens'
import { applyDirectionalBlur, applyRadialBlur, applyVectorBlur, applyZoomBlur } from './lines'
import { applyMedian } from './median'
import { applyDetailPreservingUpscale, applySharpen } from './sharpen'

export const blurEffects = {
  applyBlur: onPremultiplied(applyBlur),
  applyFastBoxBlur: onPremultiplied(applyFastBoxBlur),
  applyDirectionalBlur: onPremultiplied(applyDirectionalBlur),
  applyRadialBlur: onPremultiplied(applyRadialBlur),
  applyZoomBlur: onPremultiplied(applyZoomBlur),
  applyCompoundBlur: onPremultiplied(applyCompoundBlur),
  applyVectorBlur: onPremultiplied(applyVectorBlur),
  applyCameraLensBlur: onPremultiplied(applyCameraLensBlur),
  applyTiltShift: onPremultiplied(applyTiltShift),
  applyCCRadialBlur: onPremultiplied(applyCCRadialBlur),
  applyCCVectorBlur: onPremultiplied(applyCCVectorBlur),
  applyBokeh,
  applyMedian,
  applyRemoveGrain: onSpreadColours(applyRemoveGrain),
  applyReduceNoise: onSpreadColours(applyReduceNoise),
  applyVRDeNoise,
  applySharpen,
  applyVRSharpen: applySharpen,
  applyDetailPreservingUpscale,
} satisfies CpuEffects
