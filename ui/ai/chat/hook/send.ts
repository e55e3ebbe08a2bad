import { inWords } from '@/common/reasons'
import { CONTINUE_PATTERN, ordersFilm } from '@/making/chat/meaning'
import type { ChatMessage, StoredAttachment } from '@/making/chat/messages'
import { type ChatModeId, modelForMode, parseSlashCommand } from '@/making/chat/modes'
import { chatTitleFrom } from '@/making/chat/pieces'
import { loadChatMessages, rememberSentChatType, upsertChatListEntry } from '@/making/chat/storage'
import { runRegistry, type StartedRun } from '@/making/runs'
import { runSlashCommand } from '../commands'
import { mayMeanFolders, takeFolderWork } from '../folders'
import { enqueueChatMessage, type SendOptions } from '../queue'
import { readyAttachments } from './attachments/ready'
import { NO_ATTACHMENTS } from './attachments/types'
import { orderAs, startAutoRun } from './auto'
import type { Chat } from './chat'
import { commandEnvironment } from './environment'
import { tellFailure } from './failure'
import { answersQuestion, continuesRun } from './meant'
import { modeFor } from './mode'
import { handOff, settleDraft } from './newProject'
import { createPreparing, type Hold } from './preparing'
import { startProRun } from './pro'
import { projectOf } from './project'
import { createRemoteChat } from './remote'
import { startStandardRun } from './standard'
import type { AIChatInputs } from './types'
import { userMessage } from './userMessage'

/** They answer at once, whatever runs. */
const AT_ANY_TIME = new Set(['help', 'style'])

/** Also by a device, whose PC does the rest. */
const ANSWERED_HERE = new Set([...AT_ANY_TIME, 'unknown'])

const WAITS_FOR_RELEASE =
  'Der Film wartet auf deine Freigabe: Markiere oben, was anders sein soll, und schreib es dort dazu.'

const titleOf = (text: string, attachments: Videos) =>
  chatTitleFrom(
    text,
    attachments.map(({ fileName }) => fileName),
  )

type Videos = readonly StoredAttachment[]

const isFilm = (message: ChatMessage) =>
  (message.role === 'auto_step' && message.phase === 'commit' && message.status === 'done') ||
  message.role === 'pro_video'

export function createSender(
  chat: Chat,
  inputs: () => AIChatInputs,
  remote = createRemoteChat(chat, inputs),
) {
  const { state, patch, say } = chat
  const { isPreparing, preparedRequest, whilePreparing } = createPreparing(chat)

  /** Beside a film that is there or on its way, a message means that one. */
  function modeOf(text: string, attachments: Videos): ChatModeId {
    const mode = modeFor(state.get(), attachments, inputs().agent)
    if (mode !== 'auto') return mode
    const { chatId, messages } = state.get()
    const { kind } = runRegistry.activeRunForChat(chatId) ?? {}
    const hasFilm = kind === 'auto' || kind === 'pro' || messages.some(isFilm)
    return ordersFilm(text, { hasFilm, bringsVideos: attachments.length > 0 }) ? 'auto' : 'standard'
  }

  /** A run that waits for an answer lets new requests through. */
  function isBusy(): boolean {
    const run = runRegistry.activeRunForChat(state.get().chatId)
    return state.get().isStreaming || isPreparing() || (run !== null && run.status !== 'waiting')
  }

  function queue(text: string, options: SendOptions) {
    const { chatId } = state.get()
    enqueueChatMessage({
      chatId,
      text,
      opts: { ...options, mode: options.mode ?? modeOf(text, options.attachments ?? []) },
      owner: chat.token,
    })
  }

  /** Shows the request in its chat and starts it there. */
  async function startHere(
    text: string,
    mode: ChatModeId,
    hold: Hold,
    { shown: isWritten = false, attachments = [] }: SendOptions,
  ): Promise<StartedRun | null> {
    const { modelId, resolvedMode, pickReason } = modelForMode(mode)
    patch({ lastPickReason: pickReason })
    const { chatId: here, isDraft } = state.get()
    const chatId = isDraft
      ? await settleDraft(chat, inputs(), { text, mode: resolvedMode, attachments }, hold)
      : here
    if (!chatId) return null
    if (!inputs().agent) {
      tellFailure(chat, chatId, 'Der KI-Chat braucht die Desktop-App.')
      return null
    }
    if (mode === 'pro') return startPro(text, chatId, attachments)
    if (!isWritten) say(chatId, userMessage(text, attachments))
    upsertChatListEntry(chatId, {
      preview: titleOf(text, attachments),
      provider: 'qwen',
      model: modelId,
      messageCount: loadChatMessages(chatId).length,
    })
    return mode === 'auto'
      ? startAutoRun(chat, inputs(), { prompt: text, attachments }, chatId)
      : startStandardRun(chat, inputs(), { instruction: text, prompt: text }, chatId)
  }

  /** Has the attached videos cut. */
  async function startPro(text: string, chatId: string, attachments: Videos): Promise<StartedRun | null> {
    const project = projectOf({ ...state.get(), chatId }, inputs())
    try {
      return await startProRun({ chatId, ...project, text, attachments, isPinned: chat.isPinned() })
    } catch (error) {
      tellFailure(chat, chatId, inWords(error), text)
      return null
    }
  }

  async function sendPrompt(given: string, _fromQueue = false, wanted: SendOptions = {}): Promise<void> {
    let text = given.trim()
    const command = parseSlashCommand(text)
    if (!_fromQueue && !command && answersQuestion(chat, text)) return
    const hasVideos = state.get().attachments !== NO_ATTACHMENTS
    const attachments =
      wanted.attachments ?? (command || !hasVideos ? [] : await readyAttachments(chat, text))
    if (!attachments || (!text && attachments.length === 0)) return
    const options = { ...wanted, ...(attachments.length > 0 && { attachments }) }
    const slots = state.get().attachments
    const clearSlots = () => {
      const { attachments: now } = state.get()
      if (!wanted.attachments && !command && now === slots) patch({ attachments: NO_ATTACHMENTS })
    }
    if (isBusy() && !AT_ANY_TIME.has(command?.name ?? '')) {
      queue(text, options)
      return clearSlots()
    }
    patch({ error: null })
    const { chatId } = state.get()
    const isForFilm = !command && modeFor(state.get(), attachments, inputs().agent) === 'auto'
    if (isForFilm && runRegistry.activeRunForChat(chatId)?.review)
      return tellFailure(chat, chatId, WAITS_FOR_RELEASE, text)
    if (remote.isUsed() && !ANSWERED_HERE.has(command?.name ?? '')) {
      const mode = options.mode ?? modeOf(text, attachments)
      return remote.sendRemoteJob({ text, mode, attachments, clearSlots })
    }
    if (command) {
      const environment = commandEnvironment(chat, inputs())
      return runSlashCommand({ ...command, undoCard: options.undoCard ?? null }, environment)
    }
    if (CONTINUE_PATTERN.test(text) && (await continuesRun(chat, inputs(), text))) return
    if (mayMeanFolders(text)) text = await whilePreparing(() => takeFolderWork(text), text)
    if (!text && attachments.length === 0) return
    const asked = options.mode ?? modeOf(text, attachments)
    const mode = asked === 'pro' && attachments.length === 0 ? 'standard' : asked
    rememberSentChatType(state.get().chatType)
    if (mode === 'auto') await orderAs(state.get().chatType)
    if (!inputs().agent && inputs().onProjectHandoff)
      return whilePreparing(() => handOff(chat, inputs(), { text, mode, attachments }), text)
    const started = await whilePreparing((hold) => startHere(text, mode, hold, options))
    if (started) clearSlots()
    await started?.finished
  }

  return { sendPrompt, isPreparing, preparedRequest }
}
