export { continuePro } from './continue'
export { runSlashCommand } from './run'
export { CONTINUE_INSTRUCTION, undoKey } from './texts'
export type { CommandEnvironment, StandardStart } from './types'
