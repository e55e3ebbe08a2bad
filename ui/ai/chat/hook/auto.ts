import { inWords } from '@/common/reasons'
import type { AutoBrief, AutoVideoManifest } from '@/making/auto'
import { withVideos } from '@/making/chat/handoff'
import type { StoredAttachment } from '@/making/chat/messages'
import { type ChatTypeId, pipelineForChatType } from '@/making/chat/modes'
import type { Reading } from '@/making/chat/reading'
import { runRegistry, type StartedRun } from '@/making/runs'
import { readFilm } from '@/making/world/projects'
import type { Chat } from './chat'
import { tellFailure } from './failure'
import { projectOf } from './project'
import type { AIChatInputs } from './types'

/** The kind of chat says how much a film asks, and how it is made. */
export async function orderAs(chatType: ChatTypeId): Promise<void> {
  const { changeAutoBrief } = await import('@/making/auto')
  changeAutoBrief({ crafting: chatType === 'crafting', pipeline: pipelineForChatType(chatType) })
}

/** The order as it stands in the form, for a film that has to wait. */
export async function orderNow(chatType: ChatTypeId, request: string): Promise<AutoBrief> {
  await orderAs(chatType)
  return (await import('@/making/auto')).takeOrder(request)
}

/** What is in a project that a film is ordered for; a new one has nothing. */
export const filmOf = async (projectPath: string | null) =>
  projectPath ? readFilm(projectPath).catch(() => undefined) : undefined

interface AutoStart {
  prompt: string
  /** Where an interrupted run goes on. */
  resume?: AutoVideoManifest | null
  attachments?: readonly StoredAttachment[]
  order?: AutoBrief
  /** What was read of it. */
  reading?: Reading | null
  /** The user is asked first, whatever it costs. */
  needsYes?: boolean
}

/** Has a film made from a request; null when it may not start. */
export async function startAutoRun(
  chat: Chat,
  inputs: AIChatInputs,
  { prompt, resume = null, attachments, order, reading, needsYes = reading === null }: AutoStart,
  chatId = chat.state.get().chatId,
): Promise<StartedRun | null> {
  const { inShapeOf, orderFor } = await import('@/making/auto')
  const project = projectOf({ ...chat.state.get(), chatId }, inputs)
  const film = resume ? undefined : await filmOf(project.projectPath)
  const asked =
    resume?.brief ??
    (await orderFor(prompt, order && inShapeOf(film, order), film, reading, project.projectPath))
  const brief = resume
    ? asked
    : await withVideos(asked, attachments, film).catch((error) => {
        const reason = `Die angehängten Videos konnten nicht gelesen werden: ${inWords(error)}`
        tellFailure(chat, chatId, reason, prompt)
        return null
      })
  if (!brief) return null
  const started = runRegistry.startRun({
    kind: 'auto',
    chatId,
    ...project,
    prompt: prompt || resume?.brief.prompt || '',
    brief: { ...brief, needsYes },
    resume,
  })
  if (!started)
    chat.patch(
      {
        error: project.projectPath
          ? 'In diesem Chat läuft bereits ein Auto-Lauf.'
          : 'Auto-Video braucht ein Projekt.',
      },
      chatId,
    )
  return started
}
