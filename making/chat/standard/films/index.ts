import type { RunTool } from '@/making/agent'
import { chatTypeFor, loadChatList, loadChatMessages } from '@/making/chat/storage'
import type { RunnerArguments } from '@/making/runs'
import type { FollowedProject } from '@/making/world/projects'
import { getConfig } from '@/making/world/proxy'
import { proAttachmentsFromChats, type requestNewProjectRun } from '../../handoff'
import { pipelineForChatType } from '../../modes'
import { patchChatRun } from '../../records'
import type { Footage } from '../context'
import { refuse } from '../input'
import { generateVideoTool } from './generate'
import { recutTool } from './recut'
import { reworkTool } from './rework'

interface Surroundings {
  footage: Footage | null
  startInNewProject: typeof requestNewProjectRun
}

/** Tools that have films made: from words, from the user's videos, and one clip again. */
export async function filmTools(
  { job, io, ctl }: RunnerArguments,
  project: FollowedProject,
  { footage, startInNewProject }: Surroundings,
): Promise<RunTool[]> {
  const { chatId, prompt } = job
  const { createDefaultFs, loadAutoBrief, runRework, shotsByMedium } = await import('@/making/auto')
  const shots = await shotsByMedium(createDefaultFs(), project.path)
  const { media } = project.state()
  const hasGateway = Boolean(await getConfig('GATEWAY').catch(() => null))

  return [
    recutTool({
      request: prompt,
      footage: footage ?? proAttachmentsFromChats(loadChatList(), loadChatMessages, { skip: chatId }),
      isThere: async (path) => (await globalThis.desktopApi?.fs.exists(path))?.exists === true,
      finishedRun: async ({ parentRequestId }) => (hasGateway ? (parentRequestId ?? null) : undefined),
      startInNewProject,
    }),
    generateVideoTool({
      request: prompt,
      hasFootage: footage !== null,
      isEmpty: footage === null && media.every(({ type }) => type === 'audio'),
      async runAuto({ prompt: about, overrides }) {
        // The film goes into the project as it stands on the disk.
        await project.commit()
        const pipeline = pipelineForChatType(chatTypeFor(chatId))
        const child = ctl.startChild({
          prompt: about,
          brief: { ...loadAutoBrief(), ...overrides, pipeline },
          onRunId: (autoRunId) => void patchChatRun(chatId, { autoRunId }),
        })
        const outcome = (await child?.finished) ?? refuse('Der Auto-Lauf konnte nicht starten.')
        await project.reload()
        return outcome
      },
    }),
    ...(shots.size > 0
      ? [
          reworkTool({
            shots,
            runRework: ({ manifest, shotId }, note) =>
              runRework({ projectPath: project.path, manifest, shotId, note, io, ctl }),
          }),
        ]
      : []),
  ]
}
