export { runSlashCommand } from './run'
export { CONTINUE_INSTRUCTION, undoKey } from './texts'
export type { AutoManifest, ChatCommand, CommandEnvironment, StandardStart } from './types'
