import { someOf } from '@/common/basics'
import type { ReferenceStory } from '@/making/script'

/** Two pictures closer than this show the same. */
const APART_S = 0.75
/** Each picture costs the larger model some ten seconds. */
const MOST_SAMPLES = 40

type Timed = Pick<ReferenceStory, 'shots' | 'sceneFrames'>

/** When to look for things: in every shot, and where the analysis looked. */
export function itemSampleTimes({ shots, sceneFrames }: Timed): number[] {
  const middles = shots.filter(({ start, end }) => end > start).map(({ start, end }) => (start + end) / 2)
  const times: number[] = []
  for (const t of [...middles, ...sceneFrames.map((frame) => frame.t)])
    if (Number.isFinite(t) && times.every((other) => Math.abs(other - t) >= APART_S)) times.push(t)
  return someOf(
    times.sort((a, b) => a - b),
    MOST_SAMPLES,
  )
}
