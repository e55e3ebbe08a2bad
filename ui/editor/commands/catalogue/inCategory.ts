import type { CommandId } from '@/common/menu'
import type { CommandDefinition } from '../context'

export type CommandRow = Omit<CommandDefinition, 'category'>

/** What the assistant may plan says which actions it can produce. */
export const command = (
  id: CommandId,
  keys: string,
  label: string,
  does: Omit<CommandRow, 'id' | 'keys' | 'label' | 'agentSafe'>,
): CommandRow => ({ id, keys, label, ...does, ...(does.emits && { agentSafe: true }) })

export const inCategory = (category: string, commands: CommandRow[]): CommandDefinition[] =>
  commands.map((command) => ({ ...command, category }))
