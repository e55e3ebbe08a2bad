import { createStore, endingAll, listenToAll, type ReadableStore } from '@/common/store'
import type { ChatMessage } from '@/making/chat/messages'
import { type ChatTypeId, DEFAULT_CHAT_TYPE, isChatType } from '@/making/chat/modes'
import {
  activeChatId,
  aiVideosFor,
  changeChatMessages,
  deleteStoredChat,
  dropChatData,
  loadChatList,
  loadChatMessages,
  projectIdFromChatId,
  setActiveChatId,
  storeAiVideos,
  storeChatType,
  storedChatType,
  subscribeChatList,
  subscribeChatStorage,
} from '@/making/chat/storage'
import { runRegistry } from '@/making/runs'
import { pcJobOf } from './remote/jobs'
import {
  changeRoom,
  isOfRoom,
  moveRoom,
  newDraftId,
  type Room,
  roomOf,
  subscribeRooms,
  tellRooms,
} from './room'
import type { AIChatInputs, AIChatState } from './types'

type View = Omit<AIChatState, keyof Room | 'messages' | 'chatType' | 'aiVideos'>

/** A screen's own state, with all that belongs to the chat that it shows. */
function stateOf(view: ReadableStore<View>): ReadableStore<AIChatState> {
  let last: { parts: readonly unknown[]; state: AIChatState } | undefined
  return {
    get() {
      const now = view.get()
      const { chatId } = now
      const of = {
        messages: loadChatMessages(chatId),
        chatType: storedChatType(chatId) ?? DEFAULT_CHAT_TYPE,
        aiVideos: aiVideosFor(chatId),
      }
      const parts = [now, roomOf(chatId), ...Object.values(of)]
      if (!last || parts.some((part, index) => part !== last!.parts[index]))
        last = { parts, state: { ...now, ...roomOf(chatId), ...of } }
      return last.state
    },
    subscribe: listenToAll(view.subscribe, subscribeRooms, subscribeChatStorage),
  }
}

/** Nothing works there any more: what only said how far it was goes with the screen that showed it. */
function dropPassing(chatId: string) {
  if (runRegistry.hasActiveRun(chatId) || pcJobOf(chatId)) return
  changeChatMessages(chatId, (messages) =>
    messages.some(({ ephemeral }) => ephemeral) ? messages.filter(({ ephemeral }) => !ephemeral) : messages,
  )
}

function firstChat(pinned?: string | null) {
  const stored = activeChatId()
  const chatId = pinned ?? (projectIdFromChatId(stored) ? stored! : newDraftId())
  return { chatId, isDraft: !pinned && !projectIdFromChatId(chatId) }
}

/** The chat that a screen shows. What belongs to the chat itself is shared with all other screens. */
export function createChat(inputs: () => AIChatInputs) {
  /** Marks the messages that it has queued. */
  const token = {}
  const view = createStore<View>({
    ...firstChat(inputs().pinnedChatId),
    visit: 0,
    chatList: loadChatList(),
    lastPickReason: null,
    stylePickerWanted: false,
  })
  const state = stateOf(view)
  const refreshChatList = () => view.set((now) => ({ ...now, chatList: loadChatList() }))
  const isPinned = () => Boolean(inputs().pinnedChatId)

  /** Changes the screen, or the chat that is meant, whichever the user looks at by now. */
  function patch(change: Partial<View & Room>, chatId = view.get().chatId) {
    const fields = Object.entries(change)
    const ofRoom = fields.filter(([field]) => isOfRoom(field))
    if (ofRoom.length > 0) changeRoom(chatId, Object.fromEntries(ofRoom))
    if (ofRoom.length < fields.length)
      view.set((now) => ({ ...now, ...Object.fromEntries(fields.filter(([field]) => !isOfRoom(field))) }))
  }

  function show(chatId: string, isDraft = false, visit = view.get().visit) {
    patch({ chatId, visit, isDraft })
    if (!isPinned() && !isDraft) setActiveChatId(chatId)
  }

  function changeChat(
    chatId: string,
    change: (messages: readonly ChatMessage[]) => readonly ChatMessage[],
    options?: { isPassing?: boolean },
  ) {
    changeChatMessages(chatId, change, options)
    if (!options?.isPassing) refreshChatList()
  }
  /** Changes a message as it is by now. */
  const changeMessage = (
    chatId: string,
    id: string,
    change: (message: ChatMessage) => ChatMessage,
    options?: { isPassing?: boolean },
  ) =>
    changeChat(
      chatId,
      (messages) => messages.map((message) => (message.id === id ? change(message) : message)),
      options,
    )
  const say = (chatId: string, ...added: ChatMessage[]) =>
    changeChat(chatId, (messages) => [...messages, ...added])

  function leave() {
    const { chatId, isDraft, messages } = state.get()
    patch({ lastPickReason: null, error: null })
    // A new chat whose first request is on its way is about to get its project.
    if (isDraft && messages.length > 0 && roomOf(chatId).sending.length === 0) dropChatData(chatId)
  }

  function visit(chatId: string, isDraft = false) {
    dropPassing(chatId)
    show(chatId, isDraft, view.get().visit + 1)
  }

  function newChat() {
    leave()
    visit(newDraftId(), true)
  }

  return {
    token,
    state,
    patch,
    isPinned,
    show,
    changeChat,
    changeMessage,
    say,
    refreshChatList,
    newChat,
    openChat(chatId: string): boolean {
      if (!projectIdFromChatId(chatId)) return false
      if (chatId === view.get().chatId) return true
      leave()
      visit(chatId)
      return true
    },
    /** What was said here goes on there, and so does what stands in the field. */
    goOnIn(chatId: string) {
      moveRoom(view.get().chatId, chatId)
      leave()
      show(chatId)
    },
    /** The screen was bound to another chat. */
    follow(pinned: string | null | undefined) {
      if (pinned && pinned !== view.get().chatId) visit(pinned)
    },
    deleteChat(chatId: string) {
      if (!chatId) return
      // What waits there must be gone before the chat is free for it.
      deleteStoredChat(chatId)
      const run = runRegistry.activeRunForChat(chatId)
      if (run) runRegistry.cancel(run.id, { orphan: true })
      refreshChatList()
      if (chatId !== view.get().chatId) return
      const { pinnedChatId } = inputs()
      if (pinnedChatId) visit(pinnedChatId)
      else newChat()
    },
    deleteMessage: (id: string) =>
      changeChat(view.get().chatId, (messages) => messages.filter((message) => message.id !== id)),
    setChatType(type: ChatTypeId) {
      if (!isChatType(type)) return
      storeChatType(view.get().chatId, type)
      tellRooms()
    },
    setAiVideos(on: boolean) {
      storeAiVideos(view.get().chatId, on)
      tellRooms()
    },
    mount() {
      const stop = endingAll(
        subscribeChatList(refreshChatList),
        subscribeChatStorage(({ chatId, movedFrom }) => {
          if (movedFrom && movedFrom === view.get().chatId) show(chatId)
          else refreshChatList()
        }),
      )
      refreshChatList()
      dropPassing(view.get().chatId)
      return stop
    },
  }
}

export type Chat = ReturnType<typeof createChat>
