export { applyPlanOnDisk } from './plan'
export { runBackgroundStandard } from './run'
