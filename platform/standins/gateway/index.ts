export { recordedCut } from './recordings'
export { refuse, type ScriptedGateway, startGateway } from './server'
export type * from './types'
