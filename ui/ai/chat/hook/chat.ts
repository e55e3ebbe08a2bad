import { createStore } from '@/common/store'
import type { ChatMessage } from '@/making/chat/messages'
import { type ChatTypeId, DEFAULT_CHAT_TYPE, isChatType } from '@/making/chat/modes'
import { newChatId, newMessageId, readFullAnalysis, storeFullAnalysis } from '@/making/chat/pieces'
import {
  activeChatId,
  aiVideosFor,
  type ChatStorageEvent,
  deleteStoredChat,
  dropChatData,
  loadChatList,
  loadChatMessages,
  loadRestoredChatMessages,
  mergeMessagesById,
  projectIdFromChatId,
  saveChatMessages,
  setActiveChatId,
  storeAiVideos,
  storeChatType,
  storedChatType,
  subscribeChatList,
  subscribeChatStorage,
  upsertChatMessages,
} from '@/making/chat/storage'
import { runRegistry } from '@/making/runs'
import { NO_ATTACHMENTS } from './attachments/types'
import type { AIChatInputs, AIChatState } from './types'

const typeOf = (chatId: string): ChatTypeId => storedChatType(chatId) ?? DEFAULT_CHAT_TYPE

function firstChat(pinned?: string | null) {
  const stored = activeChatId()
  const chatId = pinned ?? (projectIdFromChatId(stored) ? stored! : newChatId())
  const isDraft = !pinned && !projectIdFromChatId(chatId)
  return { chatId, isDraft, messages: isDraft ? [] : loadRestoredChatMessages(chatId) }
}

/** The chat that a screen shows: its messages, in step with the storage, and its settings. */
export function createChat(inputs: () => AIChatInputs) {
  /** Marks this chat's own writes and queued messages. */
  const token = {}
  const first = firstChat(inputs().pinnedChatId)
  const state = createStore<AIChatState>({
    ...first,
    visit: 0,
    chatList: loadChatList(),
    chatType: typeOf(first.chatId),
    fullAnalysis: readFullAnalysis(),
    isStreaming: false,
    streamingText: '',
    lastPickReason: null,
    error: null,
    returnedPrompt: '',
    stylePickerWanted: false,
    aiVideos: aiVideosFor(first.chatId),
    startingLocalServer: false,
    renderingMsgId: null,
    attachments: NO_ATTACHMENTS,
  })
  const patch = (change: Partial<AIChatState>) => state.set((now) => ({ ...now, ...change }))
  const refreshChatList = () => patch({ chatList: loadChatList() })

  const isPinned = () => Boolean(inputs().pinnedChatId)

  function show(
    chatId: string,
    messages: readonly ChatMessage[],
    isDraft = false,
    visit = state.get().visit,
  ) {
    patch({ chatId, visit, messages, isDraft, chatType: typeOf(chatId), aiVideos: aiVideosFor(chatId) })
    if (!isPinned() && !isDraft) setActiveChatId(chatId)
  }

  /** A change made here; it is written at once. An emptied chat is written by `deleteMessage` alone. */
  function changeMessages(change: (messages: readonly ChatMessage[]) => readonly ChatMessage[]) {
    const { chatId, messages } = state.get()
    const changed = change(messages)
    if (changed === messages) return
    patch({ messages: changed })
    if (changed.length > 0) saveChatMessages(chatId, changed, token)
    refreshChatList()
  }

  const append = (...added: ChatMessage[]) => changeMessages((messages) => [...messages, ...added])

  /** Changes the chat that is meant, whichever the user looks at by now. */
  function changeChat(chatId: string, change: (messages: readonly ChatMessage[]) => readonly ChatMessage[]) {
    if (chatId === state.get().chatId) return changeMessages(change)
    if (!projectIdFromChatId(chatId)) return
    // Only what is new: another screen may show that chat, and take no whole list while an answer arrives there.
    const stored = loadChatMessages(chatId)
    const changed = change(stored).filter((message) => !stored.includes(message))
    if (changed.length > 0) upsertChatMessages(chatId, changed)
  }
  const say = (chatId: string, ...added: ChatMessage[]) =>
    changeChat(chatId, (messages) => [...messages, ...added])

  function onStorage(event: ChatStorageEvent) {
    if (event.token === token) return
    const { chatId, messages, isStreaming } = state.get()
    if (event.movedFrom === chatId) show(event.chatId, event.messages)
    else if (event.chatId === chatId) {
      if (event.upserts) patch({ messages: mergeMessagesById(messages, event.upserts) })
      else if (!isStreaming) patch({ messages: event.messages })
    }
    refreshChatList()
  }

  /** What was being said when the user stopped it. */
  function takeStoppedText(): ChatMessage | null {
    const text = state.get().streamingText
    patch({ streamingText: '', isStreaming: false })
    return text ? { id: newMessageId(), role: 'model', text, stopped: true, createdAt: Date.now() } : null
  }

  function leave() {
    const { chatId, messages, isStreaming, isDraft } = state.get()
    const stopped = isStreaming ? takeStoppedText() : null
    if (stopped) saveChatMessages(chatId, [...messages, stopped], token)
    if (isDraft) dropChatData(chatId)
    patch({
      isStreaming: false,
      streamingText: '',
      lastPickReason: null,
      error: null,
      attachments: NO_ATTACHMENTS,
    })
  }

  /** Brings another chat here. */
  function visit(chatId: string, messages: readonly ChatMessage[], isDraft = false) {
    show(chatId, messages, isDraft, state.get().visit + 1)
  }

  function newChat() {
    leave()
    visit(newChatId(), [], true)
  }

  return {
    token,
    state,
    patch,
    isPinned,
    show,
    append,
    changeMessages,
    changeChat,
    say,
    refreshChatList,
    takeStoppedText,
    newChat,
    openChat(chatId: string): boolean {
      if (!projectIdFromChatId(chatId)) return false
      if (chatId === state.get().chatId) return true
      leave()
      visit(chatId, loadRestoredChatMessages(chatId))
      return true
    },
    /** What was said here goes on there, and so does what stands in the field. */
    goOnIn(chatId: string) {
      leave()
      show(chatId, loadRestoredChatMessages(chatId))
    },
    /** The screen was bound to another chat. */
    follow(pinned: string | null | undefined) {
      if (pinned && pinned !== state.get().chatId) visit(pinned, loadRestoredChatMessages(pinned))
    },
    deleteChat(chatId: string) {
      if (!chatId) return
      // What waits there must be gone before the chat is free for it.
      deleteStoredChat(chatId)
      const run = runRegistry.activeRunForChat(chatId)
      if (run) runRegistry.cancel(run.id, { orphan: true })
      refreshChatList()
      if (chatId !== state.get().chatId) return
      if (isPinned()) patch({ messages: [] })
      else newChat()
    },
    deleteMessage(id: string) {
      changeMessages((messages) => messages.filter((message) => message.id !== id))
      const { chatId, messages } = state.get()
      if (messages.length === 0) saveChatMessages(chatId, [], token)
    },
    setChatType(type: ChatTypeId) {
      if (!isChatType(type)) return
      storeChatType(state.get().chatId, type)
      patch({ chatType: type })
    },
    setAiVideos(on: boolean) {
      storeAiVideos(state.get().chatId, on)
      patch({ aiVideos: on })
    },
    setFullAnalysis(on: boolean) {
      storeFullAnalysis(on)
      patch({ fullAnalysis: on })
    },
    mount() {
      const stops = [subscribeChatStorage(onStorage), subscribeChatList(refreshChatList)]
      refreshChatList()
      // A run may have written between the first picture and now.
      const { chatId, messages, isDraft } = state.get()
      if (!isDraft) patch({ messages: mergeMessagesById(messages, loadRestoredChatMessages(chatId)) })
      return () => {
        for (const stop of stops) stop()
      }
    },
  }
}

export type Chat = ReturnType<typeof createChat>
