export { continueLastRun, continuePro } from './continue'
export { runSlashCommand } from './run'
export { FILM_UNREADABLE, missingVideo, undoKey } from './texts'
export type { CommandEnvironment, StandardStart } from './types'
