import type { ClipProps } from '@/common/project'

const number = (value: unknown, fallback = 0) =>
  Number.isFinite(Number(value ?? Number.NaN)) ? Number(value) : fallback
const tenths = (value: number) => Math.round(value * 10) / 10

/** Where a text's shadow falls, in pixels. A distance with an angle goes before an offset. */
export function textShadowOffset(props: ClipProps): [x: number, y: number] {
  if (props.shadowDistance == null) return [number(props.shadowX), number(props.shadowY)]
  const angle = (number(props.shadowAngle, 135) * Math.PI) / 180
  const distance = number(props.shadowDistance)
  return [tenths(distance * Math.cos(angle)), tenths(distance * Math.sin(angle))]
}
