import { createGraphicTool, type RunTool } from '@/ui/ai/agent'
import type { RunControl, RunJob } from '@/ui/ai/runs'
import { requestNewProjectRun } from '../handoff'
import { chatTypeFor } from '../storage'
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
