export { BUILT_IN_COMMANDS, registerBuiltInCommands } from './catalogue'

export type { CommandArgs, CommandContext, CommandDefinition } from './context'
export { runExportFrame, setFrameExporter } from './frameExport'
export { lentEditor } from './lent'
export {
  multicamAngleCommand,
  pancakeInsertSource,
  planDeleteSelection,
  planMatchFrame,
  planNudgeClips,
  playRange,
  startPlayback,
} from './plans'
export * from './registry'
export * from './sourcePlayer'
export { isKeptFromTools, type ToolHand, takeUp, trackWith, withClipInSight } from './takeUp'
export * from './targeting'
export { useRunCommand, WindowCommands } from './useRunCommand'
