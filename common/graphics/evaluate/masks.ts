/*
 * Turns the groups inside a layer's masks group into plain mask values for one time, so that
 * whoever applies a mask needs neither its properties nor its keys.
 */
import { isPathValue } from '../keys/morph'
import { childGroups, findGroup } from '../model/tree'
import type { BezierPath, GraphicLayer } from '../model/types'
import { EMPTY_PATH } from '../path/vector'
import { groupReader } from './transform'

export const MASK_MODES = ['add', 'subtract', 'intersect', 'difference', 'none'] as const
export type MaskMode = (typeof MASK_MODES)[number]

export interface EvaluatedMask {
  id: string
  name: string
  mode: MaskMode
  inverted: boolean
  path: BezierPath
  feather: number
  /** Percent. */
  opacity: number
  /** How far the outline grows. */
  expansion: number
}

export const evaluateMasks = ({ root }: Pick<GraphicLayer, 'root'>, t: number): EvaluatedMask[] =>
  childGroups(findGroup(root, 'masks')).map((group) => {
    const { read, number } = groupReader(group, t)
    const path = read('path')
    // Odd input still gives a mask: an unknown mode becomes add, and a path that isPathValue
    // rejects becomes EMPTY_PATH. A missing inverted counts as 0, which leaves the mask as it is.
    return {
      id: group.matchName,
      name: group.name,
      mode: MASK_MODES.find((mode) => mode === read('mode')) ?? 'add',
      inverted: number('inverted', 0) !== 0,
      path: isPathValue(path) ? path : EMPTY_PATH,
      feather: number('feather', 0),
      opacity: number('opacity', 100),
      expansion: number('expansion', 0),
    }
  })
