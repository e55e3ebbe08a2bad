export { installGeneration } from './install'
export { startGeneration } from './server'
