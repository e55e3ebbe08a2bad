export { installGeneration } from './install'
export type { Trouble } from './jobs'
export { type GenerationOptions, startGeneration } from './server'
