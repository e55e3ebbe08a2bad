/*
 * Gathers the effects into one table by name. The order matters: the wrapped versions of
 * applyPixelate and applyBrushStrokes come after the spreads that hold the plain ones, and so
 * replace them.
 */
import { onPremultiplied, onSpreadColours } from '../../alpha'
import * as blocks from './blocks'
import * as borders from './borders'
import * as channels from './channels'
import * as edges from './edges'
import * as film from './film'
import { applyPaintStrokes } from './paint'
import * as strokes from './strokes'
import { applyVegas } from './vegas'

export const stylizeEffects = {
  applyPaintStrokes,
  applyVegas,
  ...borders,
  ...channels,
  ...edges,
  ...film,
  ...blocks,
  applyPixelate: onPremultiplied(blocks.applyPixelate),
  ...strokes,
  applyBrushStrokes: onSpreadColours(strokes.applyBrushStrokes),
}
