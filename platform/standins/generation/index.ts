export { installGeneration } from './install'
export type { Trouble } from './jobs'
export { startGeneration } from './server'
