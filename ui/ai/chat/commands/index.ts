export { continuePro } from './continue'
export { runSlashCommand } from './run'
export { missingVideo, undoKey } from './texts'
export type { CommandEnvironment, StandardStart } from './types'
