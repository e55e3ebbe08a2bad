import { numberOr, tenths } from '@/common/basics'
import type { ClipProps } from '@/common/project'

/** Where a text's shadow falls, in pixels. A distance with an angle goes before an offset. */
export function textShadowOffset(props: ClipProps): [x: number, y: number] {
  if (props.shadowDistance == null) return [numberOr(props.shadowX), numberOr(props.shadowY)]
  const angle = (numberOr(props.shadowAngle, 135) * Math.PI) / 180
  const distance = numberOr(props.shadowDistance)
  return [tenths(distance * Math.cos(angle)), tenths(distance * Math.sin(angle))]
}
