import { createGraphicTool, type RunTool } from '@/making/agent'
import { requestNewProjectRun } from '@/making/chat/handoff'
import { chatTypeFor } from '@/making/chat/storage'
import type { RunControl, RunJob } from '@/making/runs'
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
