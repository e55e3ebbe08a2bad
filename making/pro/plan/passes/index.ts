import { messageOf } from '@/common/basics'
import { inWords } from '@/common/reasons'
import { captions } from './captions'
import { contrast } from './contrast'
import { ending } from './ending'
import { endFade, mixer } from './mixer'
import type { PassWork } from './types'

export type { PassWork, SpokenLists } from './types'

/** In this order: each works on what those before it made. */
const PASSES = [captions, ending, mixer, endFade, contrast]

/** Finishes what the cuts alone don't say; a pass that fails costs only itself. */
export async function passesAfterPlan(work: PassWork): Promise<void> {
  const { signal } = work.input
  for (const pass of PASSES) {
    signal?.throwIfAborted()
    try {
      await pass.run(work)
    } catch (error) {
      signal?.throwIfAborted()
      if (pass.isNeeded) throw error
      console.warn(`[runPlanIntoProject] ${pass.name}:`, messageOf(error))
      pass.onFailure?.(inWords(error), work)
    }
  }
}
