/*
 * Lists the depth effects; the blur runs inside onPremultiplied, the fog doesn't.
 */
import { onPremultiplied } from '../../alpha'
import type { CpuEffects } from '../../types'
import { applyDOF3D } from './focus'
import { applyFog3D } from './fog'

export const depthEffects = {
  applyFog3D,
  applyDOF3D: onPremultiplied(applyDOF3D),
} satisfies CpuEffects
