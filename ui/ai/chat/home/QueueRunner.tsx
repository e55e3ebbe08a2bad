/*
 * Mounts invisible chats so that waiting requests go out while no screen shows their conversation.
 * The chats come from two sources: those that useWaitingChats reports, and at most one that
 * nextQueuedChat picks. That pick is a snapshot of the chat queue and the run registry, so a
 * change in either can move it on to another chat.
 */
import { useSyncExternalStore } from 'react'
import { listenToAll } from '@/common/store'
import { loadChatList } from '@/making/chat/storage'
import { runRegistry } from '@/making/runs'
import { isHeld, type ProjectHandoff, useAIChat } from '../hook'
import { useDeferredSend, useWaitingChats } from '../panel'
import { isChatQueueTaken, queuedChatMessages, queuedChatsWithoutOwner, subscribeChatQueue } from '../queue'

/** The chat whose waiting requests are carried out next though no screen shows it. */
function nextQueuedChat(): string | null {
  // Returning here spares loading the chat list, as this runs as a snapshot on renders and store
  // changes.
  const waiting = queuedChatsWithoutOwner()
  if (waiting.length === 0) return null
  const chats = loadChatList()
  // An empty queue counts as not idle, because every() is true for an empty list.
  const isIdle = (chatId: string) =>
    !runRegistry.hasActiveRun(chatId) && !queuedChatMessages(chatId).every(isHeld)
  const hasProject = (chatId: string) => chats.some(({ id, projectPath }) => id === chatId && projectPath)
  // A taken queue wins even while its run is active. Without that, the idle check would drop the
  // chat as soon as its own run began, and its Runner would unmount.
  return (
    waiting.find(isChatQueueTaken) ?? waiting.find((chatId) => isIdle(chatId) && hasProject(chatId)) ?? null
  )
}

const subscribe = listenToAll(subscribeChatQueue, runRegistry.subscribe)

function Runner({ chatId, onProjectHandoff }: { chatId: string; onProjectHandoff: ProjectHandoff }) {
  const chat = useAIChat({ pinnedChatId: chatId, onProjectHandoff, unseen: true })
  useDeferredSend({ chatId, videos: chat.attachments, busy: chat.busy !== null, send: chat.sendPrompt })
  return null
}

/** Sends what waits in chats that no screen shows. */
export function QueueRunner({ onProjectHandoff }: { onProjectHandoff: ProjectHandoff }) {
  // The snapshot is a string or null, which compares by value; a fresh array would look changed at
  // each check. The Set keeps a chat found by both sources from being mounted twice.
  const chatIds = new Set([...useWaitingChats(), useSyncExternalStore(subscribe, nextQueuedChat)])
  return [...chatIds].map(
    (chatId) => chatId && <Runner key={chatId} chatId={chatId} onProjectHandoff={onProjectHandoff} />,
  )
}
