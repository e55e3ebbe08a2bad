import { createStore, type ReadableStore } from '@/common/store'
import { type AutoBrief, loadAutoBrief, normaliseAutoBrief, storeAutoBrief, storedAutoBrief } from './brief'

const held = createStore<AutoBrief>(loadAutoBrief())

/** What the next film is ordered with, for every screen that shows it. */
export const autoBrief: ReadableStore<AutoBrief> = held

export function changeAutoBrief(change: Partial<AutoBrief>): void {
  const brief = { ...storedAutoBrief(), ...change }
  storeAutoBrief(brief)
  held.set(normaliseAutoBrief(brief))
}

/** Which engines can be had may only be known by now. */
export const reloadAutoBrief = (): void => held.set(loadAutoBrief())
