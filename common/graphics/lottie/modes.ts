/*
 * Ties blend modes, mattes, masks and text alignments to the codes of the format. In the lists the
 * position is the code, so inserting or moving an entry changes what stored files mean. Counted
 * from 1, a matte of 2 is alphaInverted.
 */
import type { MaskMode } from '../evaluate/masks'
import type { BlendMode } from '../model/blendModes'
import type { MatteMode } from '../model/types'
import type { TextAlign } from '../text/fields'

/** The format counts these from 0. */
export const BLEND_ORDER: readonly BlendMode[] = [
  'normal',
  'multiply',
  'screen',
  'overlay',
  'darken',
  'lighten',
  'colorDodge',
  'colorBurn',
  'hardLight',
  'softLight',
  'difference',
  'exclusion',
  'hue',
  'saturation',
  'color',
  'luminosity',
  'add',
  'hardMix',
]

/** From 1 on. */
export const MATTE_ORDER: readonly MatteMode[] = ['alpha', 'alphaInverted', 'luma', 'lumaInverted']

export const MASK_LETTERS: Readonly<Record<MaskMode, string>> = {
  add: 'a',
  subtract: 's',
  intersect: 'i',
  difference: 'f',
  none: 'n',
}

export const ALIGN_ORDER: readonly TextAlign[] = [
  'left',
  'right',
  'center',
  'justifyLeft',
  'justifyRight',
  'justifyCenter',
  'justifyAll',
]
