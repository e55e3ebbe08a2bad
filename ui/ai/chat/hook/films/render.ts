import { isPartOf, renderRangeOf, withoutEmptyRange, withoutRange } from '@/common/export'
import type { EditorState } from '@/common/project'
import { inWords } from '@/common/reasons'
import { clock } from '@/common/time'
import { desktop } from '@/host/bridge'
import type { ChatMessage, MessageOf } from '@/making/chat/messages'
import { newMessageId } from '@/making/chat/pieces'
import { editorOf, loadProjectState } from '@/making/world/projects'
import type { Chat } from '../chat'
import { projectOf } from '../project'
import type { AIChatInputs } from '../types'

type VideoMessage = MessageOf<'pro_video'>
type Project = NonNullable<VideoMessage['localProject']>

const NOT_SAVED =
  'Das Projekt konnte vor dem Rendern nicht gespeichert werden — das Video würde einen anderen Schnitt zeigen als das Projekt.'

/** Cards whose film is being made: another click on one is the same wish. */
const rendering = new Map<string, { chatId: string; stop: AbortController }>()

/** Ends the films that a chat renders; false when there are none. */
export function stopFilms(chatId: string): boolean {
  const films = [...rendering.values()].filter((film) => film.chatId === chatId)
  for (const { stop } of films) stop.abort()
  return films.length > 0
}

/** Marks that were set to hear a place again shorten the film. */
function partOf(saved: EditorState): string | null {
  const state = withoutEmptyRange(saved)
  const range = renderRangeOf(state)
  if (!isPartOf(state, range)) return null
  const [from, to] = [range.startSec, range.endSec].map(clock)
  return `Das ist nur der Teil von ${from} bis ${to}. Nimm In und Out in der Timeline weg für den ganzen Film.`
}

interface Rendering {
  signal: AbortSignal
  onStatus: (text: string) => void
  /** Also where only a part of it is marked. */
  isWhole: boolean
}

/** Makes the film of a project as it stands on the disk; an open editor saves first. */
async function renderSaved({ path, name }: Project, { signal, onStatus, isWhole }: Rendering) {
  const live = editorOf(path)
  if (live) {
    onStatus('Projekt wird gespeichert…')
    if (!(await live.save())) throw new Error(NOT_SAVED)
  }
  onStatus('Projekt wird geladen…')
  const [{ renderTimelineVideo }, { state: saved }] = await Promise.all([
    import('@/making/pro'),
    loadProjectState(path),
  ])
  const state = isWhole ? withoutRange(saved) : saved
  const order = { projectPath: path, name: name || state.projectName, signal, onStatus }
  return { ...(await renderTimelineVideo(state, order)), part: partOf(state) }
}

/** Previews are made one after another. */
let last: Promise<void> = Promise.resolve()

/** What people ask to have rendered from a chat. */
export function createFilms(chat: Chat, inputs: () => AIChatInputs) {
  const change = (chatId: string, id: string, fields: Partial<VideoMessage>, isPassing = false) =>
    chat.changeMessage(chatId, id, (message) => ({ ...message, ...fields }) as ChatMessage, { isPassing })

  /** Has the film of a card made; what it showed before stays until there is a new one. */
  async function renderInto(chatId: string, message: VideoMessage, project: Project, isWhole = false) {
    const { id, outputPath: earlier } = message
    if (rendering.has(id)) return
    const stop = new AbortController()
    rendering.set(id, { chatId, stop })
    const over = { isProcessing: false, statusText: undefined }
    try {
      const onStatus = (statusText: string) => change(chatId, id, { isProcessing: true, statusText }, true)
      const film = await renderSaved(project, { signal: stop.signal, onStatus, isWhole })
      const { videoUrl, outputPath, downloadName, sizeMb, part } = film
      const engineNotice = [part, film.engineNotice].filter(Boolean).join(' ') || null
      const made = { videoUrl, outputPath, downloadName, sizeMb, engineNotice }
      change(chatId, id, { ...over, ...made, videoError: null, droppedClips: [] })
      // A part takes nobody's whole film away.
      if (!earlier || earlier === outputPath || part) return
      const answer = await desktop().exportAPI.removeRender(project.path, earlier)
      if (!answer.success) console.warn('[useAIChat] could not remove the previous render:', answer.error)
    } catch (error) {
      change(chatId, id, { ...over, ...(!stop.signal.aborted && { videoError: inWords(error) }) })
    } finally {
      rendering.delete(id)
    }
  }

  return {
    /** Renders the project of a plan as it stands now, into a card of its own. */
    renderPreview(messageId: string, isWhole = false): Promise<void> {
      const { chatId, messages } = chat.state.get()
      const { projectId, projectPath: path, projectName } = projectOf(chat.state.get(), inputs())
      if (!path) return Promise.resolve()
      const source = messages.find(({ id }) => id === messageId) as Partial<VideoMessage> | undefined
      const { proRequestId, styleRef } = source ?? {}
      // Another one may have to end first.
      chat.patch({ renderingMsgId: messageId }, chatId)
      const render = async () => {
        const localProject: Project = { path, id: projectId ?? undefined, name: projectName }
        const now = { id: newMessageId(), createdAt: Date.now() }
        const card: VideoMessage = { ...now, role: 'pro_video', proRequestId, styleRef, localProject }
        chat.say(chatId, card)
        await renderInto(chatId, card, localProject, isWhole)
        chat.patch({ renderingMsgId: null }, chatId)
      }
      last = last.then(render)
      return last
    },
    stopRender: (messageId: string) => rendering.get(messageId)?.stop.abort(),
    /** Nobody could stop the film of a card that is gone, and others wait for it. */
    deleteMessage(id: string) {
      rendering.get(id)?.stop.abort()
      chat.deleteMessage(id)
    },
    async retryRender(message: VideoMessage): Promise<void> {
      const { localProject } = message
      if (localProject?.path) await renderInto(chat.state.get().chatId, message, localProject)
    },
  }
}
