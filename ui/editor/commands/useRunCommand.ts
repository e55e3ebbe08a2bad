import { createContext, useContext } from 'react'
import type { CommandId } from '@/common/menu'
import { useEditor } from '@/ui/editor/state'
import type { CommandContext } from './context'
import { runNow } from './registry'

export const WindowCommands = createContext<CommandContext | null>(null)

/** For buttons and menus: runs a command as its key does. */
export function useRunCommand(): (id: CommandId) => void {
  const editor = useEditor()
  const context = useContext(WindowCommands) ?? editor
  return (id) => void runNow(context, id)
}
