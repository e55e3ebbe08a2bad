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

/** Sets what the next film is to be like: that goes before what its request says of it. */
export function chooseForNextFilm(change: Partial<AutoBrief>): void {
  const { fields = [], request } = held.get().chosen ?? {}
  const before = request === undefined ? fields : []
  const now = Object.keys(change) as (keyof AutoBrief)[]
  changeAutoBrief({ ...change, chosen: { fields: [...new Set([...before, ...now])] } })
}

/** What was chosen for a film counts for each try at it, until it is made: episodes are ordered in the same words. */
export function forgetChosen(prompt: string): void {
  const { request } = held.get().chosen ?? {}
  if (request && prompt.includes(request)) changeAutoBrief({ chosen: undefined })
}

/** Which engines can be had may only be known by now. */
export const reloadAutoBrief = (): void => held.set(loadAutoBrief())
