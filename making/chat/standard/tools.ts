import { createGraphicTool, type RunTool } from '@/making/agent'
import type { RunControl, RunJob } from '@/making/runs'
import { requestNewProjectRun } from '@/ui/ai/chat/handoff'
import { chatTypeFor } from '@/ui/ai/chat/storage'
import { askUserTool } from './askUser'

/** What a request can do beside editing its project. Runs of other kinds bring theirs here. */
export const toolsFor = (
  { id, chatId }: RunJob,
  isOnDisk: () => boolean,
  setLabel: RunControl['setLabel'],
): RunTool[] => [
  ...(chatTypeFor(chatId) === 'crafting' ? [askUserTool(id, setLabel)] : []),
  createGraphicTool((run) =>
    requestNewProjectRun({ ...run, mode: 'standard', projectType: 'graphic', noOpen: isOnDisk() }),
  ),
]
