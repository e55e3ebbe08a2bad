import type { AutoDeps } from '../deps'
import { resolveMix } from './mix'
import type { Readers } from './readers'
import { resolveReferenceStyle } from './style'

export * from './items'
export { referenceStyleNotice } from './notice'
export { recall, remember } from './remembered'

/** Reads what a film is made after, and the videos that the user has attached to it. */
export const referenceReaders = (
  ask: Readers['ask'],
  tell: Readers['tell'],
): Required<Pick<AutoDeps, 'resolveReferenceStyle' | 'resolveMix'>> => ({
  resolveReferenceStyle: (reference, on) => resolveReferenceStyle(reference, { ask, tell }, on),
  resolveMix: (brief, on) => resolveMix(brief, { ask, tell }, on),
})
