import { numberOr, tenths } from '@/common/basics'
import type { ClipProps, PropsPatch } from '@/common/project'

/** Where a text's shadow falls, in pixels. A distance with an angle goes before an offset. */
export function textShadowOffset(props: ClipProps): [x: number, y: number] {
  if (props.shadowDistance == null) return [numberOr(props.shadowX), numberOr(props.shadowY)]
  const angle = (numberOr(props.shadowAngle, 135) * Math.PI) / 180
  const distance = numberOr(props.shadowDistance)
  return [tenths(distance * Math.cos(angle)), tenths(distance * Math.sin(angle))]
}

/** What a shadow looks like that was never set, so that switching it on shows one. */
export function firstShadow(props: ClipProps): PropsPatch {
  const isFlat = textShadowOffset(props).every((offset) => offset === 0) && !numberOr(props.shadowBlur)
  return isFlat ? { shadowX: 4, shadowY: 4, shadowBlur: 8, shadowOpacity: 60, shadowDistance: null } : {}
}
