export { runSlashCommand } from './run'
export { CONTINUE_INSTRUCTION } from './texts'
export type { AutoManifest, ChatCommand, CommandEnvironment, StandardStart } from './types'
