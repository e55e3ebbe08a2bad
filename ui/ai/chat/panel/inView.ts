import { useEffect, useLayoutEffect } from 'react'
import { runRegistry } from '@/making/runs'
import { runSnapshots, useRoomTaken } from '@/ui/ai/runs'
import { useStoreSelector } from '@/ui/shell/store'
import type { AIChat } from '../hook'
import { keepWriting } from './keepWriting'

/** Toasts stand above the part where people write, and take no letters from it. */
export function useFreeField(isActive: boolean) {
  useLayoutEffect(() => (isActive ? keepWriting() : undefined), [isActive])
  return useRoomTaken('--chat-field', 8, isActive)
}

/** Runs need to know which chat is in view: its results need no other sign. */
export function useFocus({ chatId, isPinned }: AIChat, isActive: boolean) {
  useEffect(() => {
    if (!isActive) return
    const place = isPinned ? 'editorChatId' : 'dashboardChatId'
    runRegistry.setFocus({ [place]: chatId })
    return () => runRegistry.setFocus({ [place]: null })
  }, [chatId, isPinned, isActive])
}

/** Opens the chat that another screen asks for. */
export function useOpenRequests({ isPinned, openChat }: AIChat) {
  const wanted = useStoreSelector(runSnapshots, ({ openRequest }) => openRequest?.chatId ?? null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: a request is followed once
  useEffect(() => {
    if (isPinned || !wanted) return
    openChat(wanted)
    runRegistry.clearOpenRequest()
  }, [wanted, isPinned])
}
