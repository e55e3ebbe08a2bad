export { orderSince, stillChosen } from './films/changedOrder'
export { applyPlanOnDisk } from './plan'
export { runBackgroundStandard } from './run'
