import { onPremultiplied } from '../../alpha'
import type { CpuEffects } from '../../types'
import { applyCardWipe } from './cards'
import { applyEcho, applyForceMotionBlur, applyPosterizeTime, applyTimeDisplacement } from './time'
import {
  applyBlockDissolve,
  applyGradientWipe,
  applyIrisWipe,
  applyLinearWipe,
  applyRadialWipe,
  applyVenetianBlinds,
} from './wipes'

export const wipeEffects = {
  applyLinearWipe,
  applyRadialWipe,
  applyBlockDissolve,
  applyVenetianBlinds,
  applyIrisWipe,
  applyGradientWipe,
  applyCardWipe: onPremultiplied(applyCardWipe),
  applyEcho,
  applyPosterizeTime,
  applyForceMotionBlur,
  applyTimeDisplacement,
} satisfies CpuEffects
