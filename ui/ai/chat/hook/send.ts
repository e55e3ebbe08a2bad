import { clipsOfFilm } from '@/common/project'
import { inWords } from '@/common/reasons'
import { asksToStop, CONTINUE_PATTERN, isForLater, meaning, ordersFilm } from '@/making/chat/meaning'
import type { ChatMessage } from '@/making/chat/messages'
import { type ChatModeId, modelForMode, parseSlashCommand, type SlashCommand } from '@/making/chat/modes'
import { chatTitleFrom } from '@/making/chat/pieces'
import { getChatRun, pendingAutoOf, planRunContinue } from '@/making/chat/records'
import { loadChatMessages, rememberSentChatType, upsertChatListEntry } from '@/making/chat/storage'
import { runRegistry, type StartedRun } from '@/making/runs'
import { continuePro, runSlashCommand } from '../commands'
import { type LeftToDo, mayMeanFolders, takeFolderWork } from '../folders'
import { cancelQueuedChatMessage, enqueueChatMessage, queuedChatMessages, type SendOptions } from '../queue'
import { readyVideos, whenLookedAt } from './attachments/ready'
import { hasVideos, NO_ATTACHMENTS } from './attachments/types'
import { changesOrder, orderAs, orderNow, startAutoRun } from './auto'
import { busyOf } from './busy'
import type { Chat } from './chat'
import { commandEnvironment } from './environment'
import { tellFailure } from './failure'
import { answersQuestion, changedCut, continuesRun, meansFailed } from './meant'
import { modeFor } from './mode'
import { handOff, settleDraft } from './newProject'
import { startProRun } from './pro'
import { projectOf } from './project'
import { createRemoteChat } from './remote'
import type { Request } from './request'
import { beginSending, nowOf, roomOf, type SendingMark, withMore } from './room'
import { startStandardRun } from './standard'
import type { AIChatInputs } from './types'
import { userMessage } from './userMessage'

/** They answer at once, whatever runs. */
const AT_ANY_TIME = new Set(['help', 'style'])

/** Also by a device, whose PC does the rest. */
const ANSWERED_HERE = new Set([...AT_ANY_TIME, 'unknown'])

const WAITS_FOR_RELEASE =
  'Der Film wartet auf deine Freigabe: Gib ihn oben frei, oder markiere dort, was anders sein soll, und schreib es dazu.'

/** What can only be done to a film that is there; anything else may change its order. */
const isEdit = meaning(['change', 'clip', 'cut', 'scenes'])

const isFilm = (message: ChatMessage) =>
  (message.role === 'auto_step' && message.phase === 'commit' && message.status === 'done') ||
  message.role === 'pro_video'

/** What became of a request; null when it was not taken. */
type Taken = Pick<StartedRun, 'finished'> | { finished?: undefined } | null
const DONE: Taken = {}

/** Whether a film or a cut is being made in a chat. */
const isMaking = (chatId: string) =>
  ['auto', 'pro'].includes(runRegistry.activeRunForChat(chatId)?.kind ?? '')

export function createSender(
  chat: Chat,
  inputs: () => AIChatInputs,
  remote = createRemoteChat(chat, inputs),
) {
  const { state, patch, say } = chat

  /** Beside a film that is there or on its way, a message means that one. */
  function modeOf(request: Request): ChatModeId {
    const { chatId, text, attachments, inputs: asked } = request
    const mode = modeFor(request, attachments, asked.agent)
    if (mode !== 'auto') return mode
    // The request before this one may still be getting its project.
    const isSecond = roomOf(chatId).sending.length > 1
    const hasFilm = isMaking(chatId) || isSecond || loadChatMessages(chatId).some(isFilm)
    // A project that isn't open is no empty one.
    const hasClips = asked.agent ? clipsOfFilm(asked.agent.state()).length > 0 : !request.isDraft
    const unmade = pendingAutoOf(getChatRun(chatId))?.prompt
    const isOrder = ordersFilm(text, { hasFilm, hasClips, bringsVideos: attachments.length > 0, unmade })
    return isOrder ? 'auto' : 'standard'
  }

  async function queue(request: Request, options: SendOptions) {
    const { chatId, text, attachments, chatType, aiVideos } = request
    const mode = options.mode ?? modeOf(request)
    const order = mode === 'auto' ? (request.order ?? (await orderNow(chatType, text))) : undefined
    const isMeant = isMaking(chatId) && mode === 'standard' && !parseSlashCommand(text) && !asksToStop(text)
    const forResult = isMeant && (isForLater(text) || (isEdit.test(text) && !(await changesOrder(text))))
    const opts = { ...options, attachments, chatType, aiVideos, mode, order, forResult }
    enqueueChatMessage({ chatId, text, opts, owner: chat.token })
  }

  /** Shows the request in its chat and starts it there. */
  async function startHere(
    request: Request,
    mode: ChatModeId,
    sending: SendingMark,
    isShown = false,
  ): Promise<Taken> {
    const { text, attachments, order, inputs: asked } = request
    const { modelId, resolvedMode, pickReason } = modelForMode(mode)
    patch({ lastPickReason: pickReason })
    const chatId = request.isDraft ? await settleDraft(chat, request, resolvedMode) : request.chatId
    if (!chatId) return null
    if (!asked.agent && !projectOf({ ...state.get(), chatId }, asked).projectPath) {
      tellFailure(chat, chatId, 'Der KI-Chat braucht die Desktop-App.')
      return null
    }
    if (mode === 'pro') return startPro({ ...request, chatId })
    if (!isShown) say(chatId, userMessage(text, attachments))
    sending.standsInChat()
    const preview = chatTitleFrom(
      text,
      attachments.map(({ fileName }) => fileName),
    )
    const messageCount = loadChatMessages(chatId).length
    upsertChatListEntry(chatId, { preview, provider: 'qwen', model: modelId, messageCount })
    return mode === 'auto'
      ? startAutoRun(chat, asked, { prompt: text, attachments, order }, chatId)
      : startStandardRun(chat, asked, { instruction: text, prompt: text }, chatId)
  }

  /** Has the attached videos cut. */
  async function startPro({ chatId, text, attachments, inputs: asked }: Request): Promise<Taken> {
    const project = projectOf({ ...state.get(), chatId }, asked)
    try {
      return await startProRun({
        chatId,
        ...project,
        text,
        attachments,
        isPinned: Boolean(asked.pinnedChatId),
      })
    } catch (error) {
      tellFailure(chat, chatId, inWords(error), text)
      return null
    }
  }

  async function carryOut(
    given: Request,
    options: SendOptions,
    command: SlashCommand | null,
    sending: SendingMark,
  ): Promise<Taken> {
    const { chatId, attachments, inputs: asked } = given
    if (busyOf(chatId, sending) && !AT_ANY_TIME.has(command?.name ?? '')) {
      await queue(given, options)
      return DONE
    }
    // Whoever writes once more what waits for a stopped film wants it now, and not again after that film.
    const isNew = options.forResult === undefined && !runRegistry.hasActiveRun(chatId)
    for (const { id, text, opts } of isNew ? queuedChatMessages(chatId) : [])
      if (opts.forResult && text === given.text) cancelQueuedChatMessage(id)
    patch({ error: null }, chatId)
    const isForFilm = !command && modeFor(given, attachments, asked.agent) === 'auto'
    if (isForFilm && runRegistry.activeRunForChat(chatId)?.review) {
      tellFailure(chat, chatId, WAITS_FOR_RELEASE, given.text)
      return null
    }
    if (remote.isUsed() && !ANSWERED_HERE.has(command?.name ?? '')) {
      const mode = options.mode ?? modeOf(given)
      sending.end()
      return (await remote.sendRemoteJob(given, mode)) ? DONE : null
    }
    const environment = commandEnvironment(chat, asked, chatId)
    const isAgain = attachments.length === 0 && meansFailed(chatId, given.text)
    if (command || CONTINUE_PATTERN.test(given.text) || isAgain) {
      // Whatever goes on now says itself that the chat is busy.
      sending.end()
      if (command) await runSlashCommand({ ...command, undoCard: options.undoCard ?? null }, environment)
      if (command || (await continuesRun(chatId, environment, given.text))) return DONE
    }
    const stopped = attachments.length === 0 && planRunContinue(getChatRun(chatId))
    const cut = stopped && stopped.action === 'pro' && (await changedCut(stopped, environment, given.text))
    if (cut) {
      sending.end()
      environment.io.echoUser(given.text)
      await continuePro({ prompt: cut }, environment)
      return DONE
    }
    const { text, projectFolder }: LeftToDo = mayMeanFolders(given.text)
      ? await takeFolderWork(given.text)
      : { text: given.text }
    if (!text && attachments.length === 0) return DONE
    // A film that had to wait was ordered before its folder was known.
    const order = given.order && projectFolder ? { ...given.order, projectFolder } : given.order
    const request = { ...given, text, order }
    const wished = options.mode ?? modeOf(request)
    const mode = wished === 'pro' && attachments.length === 0 ? 'standard' : wished
    rememberSentChatType(request.chatType)
    if (mode === 'auto') await orderAs(request.chatType)
    if (!asked.agent && asked.onProjectHandoff) return (await handOff(chat, request, mode)) ? DONE : null
    return startHere(request, mode, sending, options.shown)
  }

  /** Ends what the shown chat works at; false when there is nothing. */
  function stop(): boolean {
    const run = runRegistry.activeRunForChat(state.get().chatId)
    return remote.stop() || (run !== null && runRegistry.cancel(run.id))
  }

  /** All that the request needs is taken now: what people do next is none of its business. */
  async function sendPrompt(given: string, fromQueue = false, options: SendOptions = {}): Promise<void> {
    const text = given.trim()
    const command = parseSlashCommand(text)
    const { chatId: shown, isDraft, chatType, aiVideos, attachments: beside } = state.get()
    const { chatId = shown } = options
    let taken = command || fromQueue || options.attachments ? NO_ATTACHMENTS : beside
    const { attachments: sent = [] } = options
    if (!text && sent.length === 0 && !hasVideos(taken)) return
    const isSaidNow = !fromQueue && !command && !options.shown
    const wantsStop = isSaidNow && asksToStop(text)
    // What stands behind it waits until the run has ended.
    if (wantsStop && stop() && wantsStop === 'only') return say(chatId, userMessage(text))
    if (isSaidNow && !hasVideos(taken) && answersQuestion(chat, text)) return
    if (hasVideos(taken)) patch({ attachments: NO_ATTACHMENTS }, chatId)
    const sending = beginSending(chatId, command || options.shown ? '' : text)
    const written = { text, chatType, aiVideos, ...options, inputs: inputs() }
    let run: Taken = null
    try {
      if (hasVideos(taken)) taken = await whenLookedAt(taken)
      // The request before it may have made the chat's project meanwhile.
      const place = nowOf(chatId)
      const request = { ...written, chatId: place, isDraft: isDraft && place === shown }
      const videos = hasVideos(taken) ? readyVideos(chat, request, taken) : sent
      run = videos && (await carryOut({ ...request, attachments: videos }, options, command, sending))
    } finally {
      if (!run && hasVideos(taken))
        patch({ attachments: withMore(taken, roomOf(chatId).attachments) }, chatId)
      sending.end()
    }
    await run?.finished
  }

  return { sendPrompt, stop }
}
