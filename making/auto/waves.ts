import { inRuns } from '@/common/basics'
import type { PlannedShot } from '@/making/script'

type Chained = Pick<PlannedShot, 'id' | 'continuity'>

/** Shots that follow each other without a cut: each begins with the last picture of the one before. */
export const chainsOf = <Shot extends Chained>(shots: readonly Shot[]): Shot[][] =>
  inRuns(shots, (chain, { continuity }) => continuity.chainFromShotId === chain.at(-1)!.id)

interface Waves<Shot> {
  /** Its first picture is still to be drawn. */
  waitsForPicture(shot: Shot): boolean
  /** The shot before it in the same scene. */
  beforeOf(shot: Shot): Shot | null | undefined
  drawPicture(shot: Shot): Promise<unknown>
  runChain(chain: readonly Shot[]): Promise<unknown>
  throwIfStopped(): void
}

/**
 * Makes chains whose first pictures go on from other clips, all scenes side by side; answers how many rounds it took.
 */
export async function scheduleStartFrames<Shot extends { id: string }>(
  chains: readonly (readonly Shot[])[],
  { waitsForPicture, beforeOf, drawPicture, runChain, throwIfStopped }: Waves<Shot>,
): Promise<number> {
  let left = [...chains]
  const pending = new Set(chains.flat().map(({ id }) => id))
  const run = async (chain: readonly Shot[]) => {
    left = left.filter((other) => other !== chain)
    await runChain(chain)
    for (const { id } of chain) pending.delete(id)
  }
  let waves = 0
  while (left.length > 0) {
    throwIfStopped()
    let hasMoved = false
    for (const [first] of left) {
      const before = beforeOf(first!)
      if (!waitsForPicture(first!) || (before && pending.has(before.id))) continue
      await drawPicture(first!)
      hasMoved = true
    }
    for (const chain of left) {
      if (waitsForPicture(chain[0]!)) continue
      await run(chain)
      hasMoved = true
    }
    // Each waits for another one: the first has to begin.
    if (!hasMoved) {
      const [chain] = left
      await drawPicture(chain![0]!)
      await run(chain!)
    }
    waves++
  }
  return waves
}
