import { abortableSleep } from '@/common/async'
import { getOrMake } from '@/common/basics'
import { toLocalMediaUrl } from '@/common/media'
import { inWords } from '@/common/reasons'
import { type ChatMessage, type MessageOf, runIdOfMessage } from '@/making/chat/messages'
import { runRegistry } from '@/making/runs'
import { listen } from '@/ui/shell/kit'
import type { Chat } from '../chat'

type Pending = MessageOf<'pro_render_pending'>
type Video = MessageOf<'pro_video'>

const BETWEEN_MS = 4000
const INTERRUPTED =
  'Der Render wurde unterbrochen (App oder Fenster wurde geschlossen). Der Schnitt liegt im Projekt.'
const NOT_CUT =
  'Der Lauf wurde unterbrochen (App oder Fenster wurde geschlossen), bevor sein Schnitt im Projekt war. Mit „weiter“ macht er dort weiter.'

/** Only an explicit no counts: a disk that can't be asked may come back. */
const isGone = async (path: string) =>
  (await globalThis.desktopApi?.fs.exists(path).catch(() => null))?.exists === false

const videoOf = ({ id, createdAt, runId, proRequestId, styleRef }: Pending): Video => ({
  id,
  role: 'pro_video',
  createdAt,
  runId,
  proRequestId,
  styleRef,
})

/** A film that was being made when the application ended: its file is there, or it was cut off. */
async function filmOf(message: Pending, isWaited: () => boolean, signal: AbortSignal): Promise<Video | null> {
  const { outputPath, localProject = null } = message
  const isCut = Boolean(message.isCut || outputPath)
  const isLive = runRegistry.hasJob(runIdOfMessage(message))
  // Its run will say where it writes, and how it ended.
  if (isLive && !outputPath) return null
  let exists = outputPath ? !(await isGone(outputPath)) : false
  while (!exists && isLive && outputPath && isWaited()) {
    await abortableSleep(BETWEEN_MS, signal)
    exists = !(await isGone(outputPath))
  }
  if (!isWaited()) return null
  return exists && outputPath
    ? {
        ...videoOf(message),
        localProject,
        outputPath,
        videoUrl: toLocalMediaUrl(outputPath),
        downloadName: outputPath.split(/[\\/]/).at(-1)!,
      }
    : { ...videoOf(message), localProject, isCut, videoError: isCut ? INTERRUPTED : NOT_CUT }
}

async function filmOfBackend(message: Pending, signal: AbortSignal): Promise<Video> {
  const { resolveAutoEditResult } = await import('@/making/editing-backend')
  const result = await resolveAutoEditResult(message.autoEditJobId!, { signal })
  const { projectId, outputUrl, localProject, materializeError, downloadName } = result
  return { ...videoOf(message), projectId, outputUrl, localProject, materializeError, downloadName }
}

/** Films that only the editing backend has: their addresses last for a while, so they are asked for anew. */
async function addressOf({ projectId }: Video, signal: AbortSignal): Promise<string | null> {
  const { getProject } = await import('@/making/editing-backend')
  return (await getProject(projectId!, { signal })).output_url ?? null
}

/**
 * Looks what became of the films of an earlier session's chat; ends with the signal, so that nothing reaches another
 * chat.
 */
export function restoreRunResults(chat: Chat, signal: AbortSignal): void {
  const { chatId, messages } = chat.state.get()
  const replace = (id: string, change: (message: ChatMessage) => ChatMessage) => {
    if (!signal.aborted) chat.changeMessage(chatId, id, change)
  }
  const isWaited = (id: string) => () =>
    !signal.aborted &&
    chat.state.get().messages.some((message) => message.id === id && message.role === 'pro_render_pending')

  async function settle(message: Pending) {
    try {
      const film = message.autoEditJobId
        ? await filmOfBackend(message, signal)
        : await filmOf(message, isWaited(message.id), signal)
      if (film) replace(message.id, () => film)
    } catch (error) {
      const { id, createdAt, runId } = message
      const step = 'local_render'
      replace(id, () => ({ id, role: 'pro_error', step, message: inWords(error), createdAt, runId }))
    }
  }
  for (const message of messages.filter(({ restored }) => restored)) {
    if (message.role === 'pro_render_pending') void settle(message)
    else if (message.role === 'pro_video' && !message.videoUrl && !message.localProject && message.projectId)
      void addressOf(message, signal).then(
        (outputUrl) => outputUrl && replace(message.id, (now) => ({ ...now, outputUrl }) as ChatMessage),
        () => {},
      )
  }
  /** A disk that was away may be back when somebody comes back to the window. */
  const lookForProjects = () => {
    const gone = new Map<string, Promise<boolean>>()
    for (const message of chat.state.get().messages) {
      const path = message.restored && message.role === 'pro_video' && message.localProject?.path
      const mark = (projectMissing: boolean) =>
        projectMissing !== Boolean(message.projectMissing) &&
        replace(message.id, (now) => ({ ...now, projectMissing }))
      if (path) void getOrMake(gone, path, () => isGone(path)).then(mark)
    }
  }
  lookForProjects()
  listen(window, { focus: lookForProjects }, { signal })
}
