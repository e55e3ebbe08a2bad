import type { CommandDefinition } from '../context'

export type CommandRow = Omit<CommandDefinition, 'category'>

export const inCategory = (category: string, commands: CommandRow[]): CommandDefinition[] =>
  commands.map((command) => ({ ...command, category }))
