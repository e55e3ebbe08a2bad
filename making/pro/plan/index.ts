export type { PlanAssets } from './assets'
export { keepVoice } from './keepVoice'
export { runPlanIntoProject } from './run'
export type * from './types'
