import { onPremultiplied, onSpreadColours } from '../../alpha'
import type { CpuEffects } from '../../types'
import { applyPixelate, applyScatter } from './blocks'
import { applyDropShadow, applyRoughenEdges } from './borders'
import {
  applyChromaticAberration,
  applyGlitchScanlines,
  applyRGBSplit,
  applyVRChromaticAberration,
  applyVRDigitalGlitch,
} from './channels'
import { applyCCPlastic, applyEdgeDetect, applyFindEdges } from './edges'
import { applyGrain, applyVHS, applyVignette } from './film'
import { applyPaintStrokes } from './paint'
import { applyBrushStrokes, applyHalftone, applyScribble } from './strokes'
import { applyVegas } from './vegas'

export const stylizeEffects = {
  applyPaintStrokes,
  applyVignette,
  applyGrain,
  applyPixelate: onPremultiplied(applyPixelate),
  applyChromaticAberration,
  applyGlitchScanlines,
  applyVHS,
  applyRGBSplit,
  applyVegas,
  applyRoughenEdges,
  applyScribble,
  applyFindEdges,
  applyCCPlastic,
  applyDropShadow,
  applyEdgeDetect,
  applyHalftone,
  applyVRChromaticAberration,
  applyVRDigitalGlitch,
  applyBrushStrokes: onSpreadColours(applyBrushStrokes),
  applyScatter,
} satisfies CpuEffects
