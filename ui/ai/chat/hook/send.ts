import { messageOf } from '@/common/basics'
import { runRegistry } from '@/ui/ai/runs'
import { globalToast } from '@/ui/shell/toast'
import { runSlashCommand } from '../commands'
import { handoffMessages } from '../handoff'
import type { ChatMessage } from '../messages'
import {
  type ChatModeId,
  CONTINUE_PATTERN,
  modelForMode,
  NO_INTERRUPTED_RUN_TEXT,
  parseSlashCommand,
} from '../modes'
import { chatTitleFrom, newMessageId } from '../pieces'
import { enqueueChatMessage, moveQueuedChatMessages, type SendOptions } from '../queue'
import { getChatRun, inferChatRun, planRunContinue } from '../records'
import {
  dropChatData,
  projectChatId,
  rememberSentChatType,
  storeChatType,
  upsertChatListEntry,
  upsertChatMessages,
} from '../storage'
import type { Chat } from './chat'
import { commandEnvironment } from './environment'
import { startStandardRun } from './standard'
import type { AIChatInputs } from './types'

/** They answer at once, whatever runs. */
const AT_ANY_TIME = new Set(['help', 'style'])

const NO_DESKTOP = 'ohne die Desktop-App gibt es kein Projekt, und ohne Projekt keinen Chat.'

const userMessage = (text: string): ChatMessage => ({
  id: newMessageId(),
  role: 'user',
  text,
  attachments: [],
  createdAt: Date.now(),
})

export function createSender(chat: Chat, inputs: () => AIChatInputs) {
  const { state, patch, append } = chat
  /** Chats whose project is being made. */
  const preparing = new Set<string>()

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
      opts: { ...options, mode: options.mode ?? 'standard' },
      owner: chat.token,
    })
  }

  /** The new chat takes over what was written meanwhile. */
  async function whilePreparing<T>(work: () => Promise<T>): Promise<T> {
    const { chatId } = state.get()
    preparing.add(chatId)
    try {
      return await work()
    } finally {
      preparing.delete(chatId)
    }
  }

  async function handOff(text: string, mode: ChatModeId): Promise<void> {
    const { chatId, isDraft, chatType } = state.get()
    let failure: string | undefined
    const result = await whilePreparing(() =>
      inputs().onProjectHandoff!(text, mode, { fromChatId: chatId, fromDraft: isDraft, shown: true }),
    ).catch((error) => {
      failure = messageOf(error)
      patch({ error: `Projekt konnte nicht erstellt werden: ${failure}` })
      return null
    })
    if (!result?.ok || !result.chatId) {
      const reason = failure ?? result?.error ?? 'unbekannter Grund'
      append(userMessage(text), {
        id: newMessageId(),
        role: 'model',
        error: true,
        text: `Das hat nicht geklappt: ${reason}. Sag mir, ob ich es noch einmal versuchen soll.`,
        createdAt: Date.now(),
      })
      return
    }
    storeChatType(result.chatId, chatType)
    upsertChatMessages(result.chatId, handoffMessages({ mode, nextId: newMessageId }), 'handoff')
    moveQueuedChatMessages(chatId, result.chatId)
    // Who looks at another chat by now stays there.
    if (state.get().chatId === chatId && !chat.isPinned()) chat.openChat(result.chatId)
  }

  /** Makes the project of a new chat and goes on in its chat; false when there is none to be had. */
  async function settleDraft(text: string, mode: ChatModeId): Promise<boolean> {
    const { chatId, chatType } = state.get()
    try {
      const projectId = await whilePreparing(
        async () => await inputs().onCreateProjectForPrompt?.(text, { mode, fileNames: [] }),
      )
      const target = projectChatId(projectId)
      if (!target) throw new Error(NO_DESKTOP)
      storeChatType(target, chatType)
      moveQueuedChatMessages(chatId, target)
      if (state.get().chatId === chatId) chat.show(target, [])
      dropChatData(chatId)
      return true
    } catch (error) {
      patch({
        error: `Projekt konnte nicht angelegt werden — ${messageOf(error)}`,
        returnedPrompt: text,
      })
      return false
    }
  }

  /** "Weiter" can mean a long run that was interrupted. */
  async function continues(text: string): Promise<boolean> {
    if (!CONTINUE_PATTERN.test(text)) return false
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

  async function sendPrompt(given: string, _fromQueue = false, options: SendOptions = {}): Promise<void> {
    const text = given.trim()
    if (!text) return
    const command = parseSlashCommand(text)
    if (isBusy() && !AT_ANY_TIME.has(command?.name ?? '')) return queue(text, options)
    patch({ error: null })
    if (command) {
      const environment = commandEnvironment(chat, inputs())
      return runSlashCommand({ ...command, undoCard: options.undoCard ?? null }, environment)
    }
    if (await continues(text)) return
    // Videos from a request, and cuts after a reference, bring their own ways from here on.
    const mode = 'standard'
    rememberSentChatType(state.get().chatType)
    if (!inputs().agent && inputs().onProjectHandoff) return handOff(text, mode)
    const { modelId, resolvedMode, pickReason } = modelForMode(mode)
    patch({ lastPickReason: pickReason })
    if (state.get().isDraft && !(await settleDraft(text, resolvedMode))) return
    if (!inputs().agent) return patch({ error: 'Der KI-Chat braucht die Desktop-App.' })
    if (!options.shown) append(userMessage(text))
    const { chatId, messages } = state.get()
    upsertChatListEntry(chatId, {
      preview: chatTitleFrom(text),
      provider: 'qwen',
      model: modelId,
      messageCount: messages.length,
    })
    await startStandardRun(chat, inputs(), { instruction: text, prompt: text })
  }

  return { sendPrompt, isPreparing }
}
