export { collectCandidates } from './collect'
export { researchSlot, resolveNamed, withResearch } from './research'
export { prerank, RANK_KEEP } from './score'
export { siteOf } from './sites'
