import type { CommandDefinition } from '../context'
import { getCommand, registerCommands } from '../registry'
import { clipCommands } from './clips'
import { editCommands } from './edit'
import { fileCommands } from './files'
import { playbackCommands } from './playback'
import { sourceCommands } from './source'
import { timelineCommands } from './timeline'
import { toolCommands } from './tools'

export const BUILT_IN_COMMANDS: readonly CommandDefinition[] = [
  ...playbackCommands,
  ...toolCommands,
  ...editCommands,
  ...timelineCommands,
  ...clipCommands,
  ...fileCommands,
  ...sourceCommands,
]

export function registerBuiltInCommands() {
  if (BUILT_IN_COMMANDS.some(({ id }) => !getCommand(id))) registerCommands(BUILT_IN_COMMANDS)
}
