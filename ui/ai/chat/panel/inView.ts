import { useEffect } from 'react'
import { runRegistry } from '@/making/runs'
import { runSnapshots } from '@/ui/ai/runs'
import { useStoreSelector } from '@/ui/shell/store'
import type { AIChat } from '../hook'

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
