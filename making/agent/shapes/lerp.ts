import type { Keyframe } from '@/common/project'

/** The value between two keyframes on a straight line; before the first and after the last theirs. */
export function lerpAt(keys: readonly Keyframe<number>[], time: number, usual: number): number {
  const next = keys.findIndex((key) => key.time >= time)
  if (next < 0) return keys.at(-1)?.value ?? usual
  const [before, after] = [keys[next - 1], keys[next]!]
  if (!before) return after.value
  const share = (time - before.time) / (after.time - before.time)
  return before.value + (after.value - before.value) * share
}
