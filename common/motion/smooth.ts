/** Beyond the ends a path goes on as it came: a steady pan stays one. */
function valueAt(path: readonly number[], i: number): number {
  const last = path.length - 1
  if (i < 0) return 2 * path[0]! - path[Math.min(last, -i)]!
  if (i > last) return 2 * path[last]! - path[Math.max(0, 2 * last - i)]!
  return path[i]!
}

/** A path without its quick movements; `reach` is the width of the bell that it is averaged with, in steps. */
export function smoothed(path: readonly number[], reach: number): number[] {
  if (!(reach > 0.1) || path.length < 3) return [...path]
  const half = Math.min(path.length - 1, Math.ceil(3 * reach))
  const weights = Array.from({ length: half + 1 }, (_, i) => Math.exp(-(i * i) / (2 * reach * reach)))
  const total = weights.reduce((sum, weight, i) => sum + (i ? 2 : 1) * weight, 0)
  return path.map((value, at) => {
    let sum = value
    for (let i = 1; i <= half; i++) sum += weights[i]! * (valueAt(path, at - i) + valueAt(path, at + i))
    return sum / total
  })
}
