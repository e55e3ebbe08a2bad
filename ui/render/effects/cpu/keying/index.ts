import type { CpuEffects } from '../../types'
import { applyInnerKey, applyMatteChoker, applyRefineEdge, applySimpleChoker } from './chokers'
import { applyColorKey, applyExtract, applyKeylight, applyLumaKey } from './keys'
import { applyDepthMatte, applyDifferenceMatte, applySetMatte } from './layers'
import { applyOuterKey, applySpillSuppressor } from './spill'

export const keyingEffects = {
  applySimpleChoker,
  applyMatteChoker,
  applyRefineEdge,
  applyExtract,
  applyKeylight,
  applyColorKey,
  applyLumaKey,
  applyDifferenceMatte,
  applySpillSuppressor,
  applySetMatte,
  applyDepthMatte,
  applyInnerKey,
  applyOuterKey,
} satisfies CpuEffects
