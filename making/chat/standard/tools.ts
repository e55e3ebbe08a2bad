import { createGraphicTool, type RunTool } from '@/making/agent'
import { type ProAttachments, requestNewProjectRun } from '@/making/chat/handoff'
import { chatTypeFor } from '@/making/chat/storage'
import type { RunControl, RunJob } from '@/making/runs'
import { askUserTool } from './askUser'
import { listSavedTool, startFromSavedTool } from './saved'

/** What a request can do beside editing its project. Runs of other kinds bring theirs here. */
export const toolsFor = (
  { id, chatId, prompt }: RunJob,
  isOnDisk: () => boolean,
  setLabel: RunControl['setLabel'],
  saved: { hasSaved: boolean; ownTargets: () => ProAttachments['targets'] },
): RunTool[] => [
  ...(chatTypeFor(chatId) === 'crafting' ? [askUserTool(id, setLabel)] : []),
  ...(saved.hasSaved
    ? [
        listSavedTool(),
        startFromSavedTool({
          request: prompt,
          ownTargets: saved.ownTargets,
          startInNewProject: (run) => requestNewProjectRun({ ...run, noOpen: isOnDisk() }),
        }),
      ]
    : []),
  createGraphicTool((run) =>
    requestNewProjectRun({ ...run, mode: 'standard', projectType: 'graphic', noOpen: isOnDisk() }),
  ),
]
