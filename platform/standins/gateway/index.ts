export { recordedCut } from './recordings'
export { type ScriptedGateway, startGateway } from './server'
export type * from './types'
