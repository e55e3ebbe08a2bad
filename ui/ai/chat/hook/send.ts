import { inWords } from '@/common/reasons'
import { handoffMessages } from '@/making/chat/handoff'
import type { ChatMessage, StoredAttachment } from '@/making/chat/messages'
import {
  asksForChange,
  type ChatModeId,
  CONTINUE_PATTERN,
  modelForMode,
  NO_INTERRUPTED_RUN_TEXT,
  parseSlashCommand,
} from '@/making/chat/modes'
import { chatTitleFrom, newMessageId } from '@/making/chat/pieces'
import { getChatRun, inferChatRun, planRunContinue } from '@/making/chat/records'
import {
  dropChatData,
  loadChatMessages,
  projectChatId,
  rememberSentChatType,
  storeAiVideos,
  storeChatType,
  upsertChatListEntry,
  upsertChatMessages,
} from '@/making/chat/storage'
import { craftQuestionBroker, runRegistry, type StartedRun } from '@/making/runs'
import { globalToast } from '@/ui/shell/toast'
import { runSlashCommand } from '../commands'
import { mayMeanFolders, takeFolderWork } from '../folders'
import { enqueueChatMessage, moveQueuedChatMessages, type SendOptions } from '../queue'
import { NO_ATTACHMENTS, storedAttachments } from './attachments/types'
import { orderAs, startAutoRun } from './auto'
import type { Chat } from './chat'
import { commandEnvironment } from './environment'
import { modeFor } from './mode'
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

const LEFT_TOO_EARLY =
  'Die Nachricht wurde nicht gesendet: Ihre Videos waren noch nicht bereit, als du den Chat verlassen hast.'
const NO_DESKTOP = 'ohne die Desktop-App gibt es kein Projekt, und ohne Projekt keinen Chat.'

const titleOf = (text: string, attachments: Videos) =>
  chatTitleFrom(
    text,
    attachments.map(({ fileName }) => fileName),
  )

type Hold = (chatId: string) => void
type Videos = readonly StoredAttachment[]

export function createSender(
  chat: Chat,
  inputs: () => AIChatInputs,
  remote = createRemoteChat(chat, inputs),
) {
  const { state, patch, say } = chat
  /** Chats whose project is being made, with the request that is on its way into it. */
  const preparing = new Map<string, string>()

  /** A chat that makes or has made a film keeps its switch on: who wants that changed wants no other film. */
  function modeOf(text: string, attachments: Videos): ChatModeId {
    const mode = modeFor(state.get(), attachments)
    const isMade = (message: ChatMessage) =>
      message.role === 'auto_step' && message.phase === 'commit' && message.status === 'done'
    const isChange = mode === 'auto' && attachments.length === 0 && asksForChange(text)
    if (!isChange) return mode
    const { chatId, messages } = state.get()
    const isUnderWay = runRegistry.activeRunForChat(chatId)?.kind === 'auto'
    return isUnderWay || messages.some(isMade) ? 'standard' : mode
  }

  const isPreparing = () => preparing.has(state.get().chatId)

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

  /** Until its run has started, a chat's further requests wait. */
  async function whilePreparing<T>(work: (hold: Hold) => Promise<T>, request = ''): Promise<T> {
    const held: string[] = []
    const hold = (chatId: string) => {
      held.push(chatId)
      preparing.set(chatId, request)
    }
    hold(state.get().chatId)
    patch({})
    try {
      return await work(hold)
    } finally {
      for (const chatId of held) preparing.delete(chatId)
      // What waits looks again.
      patch({})
    }
  }

  const isShown = (chatId: string) => state.get().chatId === chatId

  /** The line above the field belongs to the shown chat. */
  function fail(chatId: string, error: string, returnedPrompt = '') {
    if (isShown(chatId)) patch({ error, ...(returnedPrompt && { returnedPrompt }) })
    else globalToast.error(error)
  }

  async function handOff(text: string, mode: ChatModeId, attachments: Videos): Promise<void> {
    const { chatId, isDraft, chatType, aiVideos } = state.get()
    let reason: string
    try {
      const options = { fromChatId: chatId, fromDraft: isDraft, shown: true, attachments }
      const result = await inputs().onProjectHandoff!(text, mode, options)
      if (result.ok && result.chatId) {
        storeChatType(result.chatId, chatType)
        storeAiVideos(result.chatId, aiVideos)
        upsertChatMessages(result.chatId, handoffMessages({ mode, nextId: newMessageId }), 'handoff')
        moveQueuedChatMessages(chatId, result.chatId)
        if (isShown(chatId) && !chat.isPinned()) chat.goOnIn(result.chatId)
        return
      }
      reason = inWords(result.error)
    } catch (error) {
      reason = inWords(error)
      fail(chatId, `Projekt konnte nicht erstellt werden: ${reason}`)
    }
    if (isShown(chatId)) patch({ returnedPrompt: text })
    say(chatId, userMessage(text, attachments), {
      id: newMessageId(),
      role: 'model',
      error: true,
      text: `Das hat nicht geklappt: ${reason.replace(/\.$/, '')}. Sag mir, ob ich es noch einmal versuchen soll.`,
      createdAt: Date.now(),
    })
  }

  /** Makes the project of a new chat and answers its chat; null when there is none to be had. */
  async function settleDraft(
    text: string,
    mode: ChatModeId,
    hold: Hold,
    attachments: Videos,
  ): Promise<string | null> {
    const { chatId, chatType, aiVideos } = state.get()
    try {
      const projectId = await inputs().onCreateProjectForPrompt?.(text, {
        mode,
        fileNames: attachments.map(({ fileName }) => fileName),
      })
      const target = projectChatId(projectId)
      if (!target) throw new Error(NO_DESKTOP)
      hold(target)
      storeChatType(target, chatType)
      storeAiVideos(target, aiVideos)
      moveQueuedChatMessages(chatId, target)
      if (isShown(chatId)) chat.show(target, [])
      dropChatData(chatId)
      return target
    } catch (error) {
      fail(chatId, `Projekt konnte nicht angelegt werden — ${inWords(error)}`, text)
      return null
    }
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
    const chatId = isDraft ? await settleDraft(text, resolvedMode, hold, attachments) : here
    if (!chatId) return null
    if (!inputs().agent) {
      fail(chatId, 'Der KI-Chat braucht die Desktop-App.')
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
      fail(chatId, inWords(error), text)
      return null
    }
  }

  /** "Weiter" can mean a long run that was interrupted. */
  async function continues(text: string): Promise<boolean> {
    const { chatId, messages } = state.get()
    const environment = commandEnvironment(chat, inputs())
    const plan = planRunContinue(getChatRun(chatId) ?? inferChatRun(messages))
    const { projectPath, findUnfinishedManifest } = environment
    const isLong =
      plan.action === 'auto' ||
      plan.action === 'pro' ||
      Boolean(projectPath && (await findUnfinishedManifest?.(projectPath).catch(() => null)))
    if (isLong)
      await runSlashCommand({ name: 'continue', raw: text, typed: 'continue', args: '' }, environment)
    else globalToast.info(NO_INTERRUPTED_RUN_TEXT, 5000)
    return isLong
  }

  /** What people write while the assistant asks them something is their answer. */
  function answers(text: string): boolean {
    const { chatId } = state.get()
    const question = craftQuestionBroker
      .questionsFor(runRegistry.activeRunForChat(chatId)?.id)
      .find(({ freeText }) => freeText)
    if (!question || !text) return false
    const same = (label: string) => label.trim().toLowerCase() === text.toLowerCase()
    const option = question.options.find(({ label }) => same(label))
    say(chatId, userMessage(text))
    return craftQuestionBroker.answer(question.id, option ? { optionId: option.id } : { text })
  }

  /** The videos beside the field, once all are looked at; null when one can't be had. */
  async function attachedVideos(text: string): Promise<Videos | null> {
    const { chatId } = state.get()
    const all = () => [state.get().attachments.reference, ...state.get().attachments.targets]
    await new Promise<void>((resolve) => {
      const look = () => {
        if (all().some((one) => one?.state === 'optimizing')) return
        stop()
        resolve()
      }
      const stop = state.subscribe(look)
      look()
    })
    if (!isShown(chatId)) {
      fail(chatId, LEFT_TOO_EARLY)
      return null
    }
    const failed = all().find((one) => one?.state === 'error')
    if (!failed) return storedAttachments(state.get().attachments)
    const reason = `„${failed.fileName}“ lässt sich nicht mitschicken: ${failed.errorMessage}`
    fail(chatId, `${reason} Entferne das Video oder versuche es noch einmal.`, text)
    return null
  }

  async function sendPrompt(given: string, _fromQueue = false, wanted: SendOptions = {}): Promise<void> {
    let text = given.trim()
    const command = parseSlashCommand(text)
    if (!_fromQueue && !command && answers(text)) return
    const hasVideos = state.get().attachments !== NO_ATTACHMENTS
    const attachments = wanted.attachments ?? (command || !hasVideos ? [] : await attachedVideos(text))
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
    if (remote.isUsed() && !ANSWERED_HERE.has(command?.name ?? '')) {
      const mode = options.mode ?? modeOf(text, attachments)
      return remote.sendRemoteJob({ text, mode, attachments, clearSlots })
    }
    if (command) {
      const environment = commandEnvironment(chat, inputs())
      return runSlashCommand({ ...command, undoCard: options.undoCard ?? null }, environment)
    }
    if (CONTINUE_PATTERN.test(text) && (await continues(text))) return
    if (mayMeanFolders(text)) text = await whilePreparing(() => takeFolderWork(text), text)
    if (!text && attachments.length === 0) return
    const asked = options.mode ?? modeOf(text, attachments)
    const mode = asked === 'pro' && attachments.length === 0 ? 'standard' : asked
    rememberSentChatType(state.get().chatType)
    if (mode === 'auto') await orderAs(state.get().chatType)
    if (!inputs().agent && inputs().onProjectHandoff)
      return whilePreparing(() => handOff(text, mode, attachments), text)
    const started = await whilePreparing((hold) => startHere(text, mode, hold, options))
    if (started) clearSlots()
    await started?.finished
  }

  const preparedRequest = () => preparing.get(state.get().chatId) || null
  return { sendPrompt, isPreparing, preparedRequest }
}
