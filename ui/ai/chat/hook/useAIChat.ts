import { useEffect, useRef, useState, useSyncExternalStore } from 'react'
import { fullAnalysis } from '@/making/chat/pieces'
import { runRegistry } from '@/making/runs'
import { useStoreSelector } from '@/ui/shell/store'
import {
  cancelQueuedChatMessage,
  queuedChatMessages,
  registerChatQueueView,
  releaseChatQueueOwner,
  subscribeChatQueue,
} from '../queue'
import { createAttachments } from './attachments/operations'
import { busyOf, subscribeBusy } from './busy'
import { createChat } from './chat'
import { answerQuestions } from './decisions'
import { drainQueue } from './drain'
import { createFilms, restoreRunResults } from './films'
import { modeFor } from './mode'
import { activeChatMeta, inputsOf } from './project'
import { createRemoteChat } from './remote'
import { returnPrompt } from './room'
import { registerRunners } from './runners'
import { createSender } from './send'
import type { AIChatInputs } from './types'

registerRunners()

function createOperations(given: () => AIChatInputs) {
  const chat = createChat(given)
  const inputs = (chatId = chat.state.get().chatId) => inputsOf({ chatId }, given())
  const remote = createRemoteChat(chat, inputs)
  const sender = createSender(chat, inputs, remote)
  const { sendPrompt, cards } = sender
  const films = createFilms(chat, inputs)
  const attachments = createAttachments({
    chatId: () => chat.state.get().chatId,
    isForPc: remote.isUsed,
    areUploaded() {
      const { attachments, ...now } = chat.state.get()
      return modeFor(now, attachments, inputs().agent) === 'pro'
    },
  })
  return {
    chat,
    sender,
    remote,
    operations: {
      ...attachments,
      ...films,
      sendPrompt,
      stopStreaming: () => void sender.stop(),
      newChat: chat.newChat,
      openChat: chat.openChat,
      deleteChat: chat.deleteChat,
      refreshChatList: chat.refreshChatList,
      setChatType: chat.setChatType,
      setAiVideos: chat.setAiVideos,
      setFullAnalysis: fullAnalysis.set,
      returnPrompt: (text: string) => returnPrompt(chat.state.get().chatId, text),
      clearReturnedPrompt: () => chat.patch({ returnedPrompt: '' }),
      cancelQueuedPrompt: cancelQueuedChatMessage,
      undoTurn: (undoCard: string) => void sendPrompt('/undo', false, { undoCard }),
      retryTurn() {
        // Pressed twice, it would wait for the first one and do all of it once more.
        if (!busyOf(chat.state.get().chatId)) void sendPrompt('/retry')
      },
      consumeStylePicker: () => chat.patch({ stylePickerWanted: false }),
      autoDecision: cards.decideGate,
      proQuestionsAnswer(messageId: string, answer: Parameters<typeof answerQuestions>[2]) {
        chat.patch({ error: null })
        if (!remote.answer(messageId, answer)) answerQuestions(chat, messageId, answer)
      },
      autoBlockedDecision: cards.decideWay,
      reviewAnswer: cards.answerReview,
      planDecision: cards.decideChanges,
    },
  }
}

/** The state behind every view of the assistant's chat. */
export function useAIChat(inputs: AIChatInputs = {}) {
  const latest = useRef(inputs)
  latest.current = inputs
  const [{ chat, sender, remote, operations }] = useState(() => createOperations(() => latest.current))
  const state = useStoreSelector(chat.state)
  const { chatId } = state
  const { pinnedChatId, agent, onProjectHandoff, unseen } = inputsOf(state, inputs)

  useEffect(() => chat.mount(), [chat])
  useEffect(() => {
    if (!unseen) remote.takeUp()
  }, [remote, unseen])
  useEffect(() => chat.follow(pinnedChatId), [chat, pinnedChatId])
  useEffect(() => drainQueue(chat, sender, unseen), [chat, sender, unseen])
  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each chat that is shown
  useEffect(() => {
    if (unseen) return
    const left = new AbortController()
    restoreRunResults(chat, left.signal)
    return () => left.abort()
  }, [chat, chatId, state.visit, unseen])
  useEffect(() => {
    const leave = unseen ? undefined : registerChatQueueView(chatId, chat.token)
    return () => {
      leave?.()
      releaseChatQueueOwner(chatId, chat.token)
    }
  }, [chat, chatId, unseen])

  const activeRun = useSyncExternalStore(runRegistry.subscribe, () => runRegistry.activeRunForChat(chatId))
  const queuedPrompts = useSyncExternalStore(subscribeChatQueue, () => queuedChatMessages(chatId))
  const busy = useSyncExternalStore(subscribeBusy, () => busyOf(chatId))
  const mode = modeFor(state, state.attachments, agent)
  return {
    ...state,
    ...operations,
    fullAnalysis: useStoreSelector(fullAnalysis),
    agent,
    isPinned: Boolean(pinnedChatId),
    busy,
    /** A request that is on its way, and stands in no chat yet. */
    preparedRequest: state.sending.find(({ text }) => text)?.text ?? null,
    activeChatMeta: activeChatMeta(state),
    mode,
    modelTier: mode,
    /** Requests go to the project without an editor. */
    handsOffToProject: !agent && Boolean(onProjectHandoff),
    activeRun,
    queuedPrompts,
  }
}

export type AIChat = ReturnType<typeof useAIChat>
