export { listSavedTool } from './list'
export { startFromSavedTool } from './use'
