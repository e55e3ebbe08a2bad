export type { PlanAssets } from './assets'
export { runPlanIntoProject } from './run'
export type * from './types'
