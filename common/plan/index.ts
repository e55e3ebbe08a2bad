export { lowerPlan } from './lower'
export { type PlanKind, type PlanLine, readPlan } from './read'
export type * from './types'
