/*
 * Checks whether the copies of a shape clip fit a repeater with fixed values, and returns these by
 * param path, or null at the first thing that doesn't fit.
 */
import { isNumber } from '@/common/basics'
import type { TimelineClip } from '@/common/project'
import type { GraphicValue } from '../model/types'
import type { ShapeClipProps } from './shapeProps'

const isPercent = (value: number) => value >= 0 && value <= 100

/** The copies of a shape clip as values of a repeater; none when they can't be taken over as they are. */
export function timelineRepeaterToGraphic(
  props: ShapeClipProps,
  keyframes: TimelineClip['keyframes'],
  blocked: boolean,
): Record<string, GraphicValue> | null {
  const { repeater } = props
  const copies = repeater?.copies
  // A missing or fractional count fails the integer test, and a count of 1 makes no copies.
  if (!repeater || !Number.isInteger(copies) || copies! <= 1 || blocked || props.wiggleTransform) return null
  const isKeyed = Object.entries(keyframes ?? {}).some(
    ([key, list]) => key.startsWith('repeater') && list?.length > 0,
  )
  if (isKeyed || (Number(repeater.stagger) > 0 && Object.keys(props.expressions ?? {}).length > 0))
    return null
  const { transform = {} } = repeater
  const { posX = 0, posY = 0, scaleX = 100, scaleY = 100, rotation = 0 } = transform
  // The transform's own opacity wins over the one beside it; with neither, copies fade from 100 to
  // 50.
  const startOpacity = transform.startOpacity ?? repeater.startOpacity ?? 100
  const endOpacity = transform.endOpacity ?? repeater.endOpacity ?? 50
  const values = [posX, posY, scaleX, scaleY, rotation, startOpacity, endOpacity]
  if (!values.every(isNumber) || !isPercent(startOpacity) || !isPercent(endOpacity)) return null
  // Turning and uneven scaling give different results depending on which comes first; with equal
  // scales the order doesn't matter.
  if (rotation !== 0 && scaleX !== scaleY) return null
  return {
    copies: copies!,
    'transform/position': [posX, posY],
    'transform/scale': [scaleX, scaleY],
    'transform/rotation': rotation,
    'transform/startOpacity': startOpacity,
    'transform/endOpacity': endOpacity,
  }
}
