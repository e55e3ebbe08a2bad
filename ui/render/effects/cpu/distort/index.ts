import { onPremultiplied } from '../../alpha'
import type { CpuEffects } from '../../types'
import {
  applyArc,
  applyArch,
  applyFlag,
  applyRise,
  applySqueeze,
  applyTurbulentDisplace,
  applyWave,
} from './bends'
import { applyBezierWarp, applyCCPowerPin, applyCornerPin, applyMeshWarp } from './corners'
import { applyLiquify, applyLiquifyMesh } from './liquify'
import { applyCCGlass, applyDisplacementMap } from './maps'
import { applyCardDance, applyShatter } from './pieces'
import { applyPuppetWarp } from './puppet'
import { applyReshape } from './reshape'
import {
  applyBulge,
  applyCCRipplePulse,
  applyFisheye,
  applyInflate,
  applyOpticsCompensation,
  applyRipple,
  applySpherize,
  applyTwist,
} from './round'
import {
  applyCCCylinder,
  applyCCSphere,
  applyMotionTile,
  applyPolarCoordinates,
  applyVRRotateSphere,
} from './spheres'
import { applyWarpStabilizer } from './stabilizer'

export const distortEffects = {
  applyBulge: onPremultiplied(applyBulge),
  applyTwist: onPremultiplied(applyTwist),
  applySpherize: onPremultiplied(applySpherize),
  applyRipple: onPremultiplied(applyRipple),
  applyCCRipplePulse: onPremultiplied(applyCCRipplePulse),
  applyFisheye: onPremultiplied(applyFisheye),
  applyInflate: onPremultiplied(applyInflate),
  applyOpticsCompensation: onPremultiplied(applyOpticsCompensation),
  applyLiquify: onPremultiplied(applyLiquify),
  applyLiquifyMesh: onPremultiplied(applyLiquifyMesh),
  applyTurbulentDisplace: onPremultiplied(applyTurbulentDisplace),
  applyWave: onPremultiplied(applyWave),
  applyFlag: onPremultiplied(applyFlag),
  applyRise: onPremultiplied(applyRise),
  applyArc: onPremultiplied(applyArc),
  applyArch: onPremultiplied(applyArch),
  applySqueeze: onPremultiplied(applySqueeze),
  applyDisplacementMap: onPremultiplied(applyDisplacementMap),
  applyCCGlass: onPremultiplied(applyCCGlass),
  applyBezierWarp: onPremultiplied(applyBezierWarp),
  applyCCPowerPin: onPremultiplied(applyCCPowerPin),
  applyCornerPin: onPremultiplied(applyCornerPin),
  applyMeshWarp: onPremultiplied(applyMeshWarp),
  applyPolarCoordinates: onPremultiplied(applyPolarCoordinates),
  applyCCSphere: onPremultiplied(applyCCSphere),
  applyCCCylinder: onPremultiplied(applyCCCylinder),
  applyVRRotateSphere: onPremultiplied(applyVRRotateSphere),
  applyMotionTile: onPremultiplied(applyMotionTile),
  applyShatter: onPremultiplied(applyShatter),
  applyCardDance: onPremultiplied(applyCardDance),
  applyReshape: onPremultiplied(applyReshape),
  applyPuppetWarp: onPremultiplied(applyPuppetWarp),
  applyWarpStabilizer: onPremultiplied(applyWarpStabilizer),
} satisfies CpuEffects
