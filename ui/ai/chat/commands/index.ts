export { continuePro } from './continue'
export { runSlashCommand } from './run'
export { CONTINUE_INSTRUCTION, missingVideo, undoKey } from './texts'
export type { CommandEnvironment, StandardStart } from './types'
