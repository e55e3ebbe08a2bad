import { pointOnWay, type Way } from '../keys/spatial'

const STEPS = 128
/** Pixels by which a moving layer may lie beside its place without anybody seeing it. */
export const UNSEEN = 0.5

const distance = (a: readonly number[], b: readonly number[]) =>
  Math.hypot(...a.map((value, i) => value - (b[i] ?? value)))

function lengthsOf(way: Way): number[] {
  const passed = [0]
  let last = pointOnWay(way, 0)
  for (let step = 1; step <= STEPS; step++) {
    const point = pointOnWay(way, step / STEPS)
    passed.push(passed[step - 1]! + distance(last, point))
    last = point
  }
  return passed
}

/** Whether a layer goes along a way here as it does there, where its handles bend the way but not its pace. */
export function isEvenlyPaced(way: Way): boolean {
  const passed = lengthsOf(way)
  return passed.every((length, step) => Math.abs(length - (passed[STEPS]! * step) / STEPS) < UNSEEN)
}

/** The place after a share of a way's length. */
export function placesAlong(way: Way): (share: number) => number[] {
  const passed = lengthsOf(way)
  return (share) => {
    const wanted = share * passed[STEPS]!
    const next = Math.max(
      1,
      passed.findIndex((length) => length >= wanted),
    )
    const [before, after] = [passed[next - 1]!, passed[next]!]
    return pointOnWay(way, (next - 1 + (wanted - before) / (after - before || 1)) / STEPS)
  }
}

/** Whether both handles lie on the line between the ends of a way. */
export function isStraight({ from, to, outTangent, inTangent }: Way): boolean {
  const [dx = 0, dy = 0] = to.map((end, i) => end - from[i]!)
  const length = Math.hypot(dx, dy) || 1
  return [outTangent, inTangent].every(([x = 0, y = 0]) => Math.abs(x * dy - y * dx) / length < 0.01)
}

/** The handles with which a straight way is gone along evenly here. */
export const evenTangents = ({ from, to }: Way) => ({
  outTangent: to.map((end, i) => (end - from[i]!) / 3),
  inTangent: to.map((end, i) => (from[i]! - end) / 3),
})
