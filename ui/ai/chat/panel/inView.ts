import { useEffect, useLayoutEffect, useRef } from 'react'
import { runRegistry } from '@/making/runs'
import { runSnapshots } from '@/ui/ai/runs'
import { useStoreSelector } from '@/ui/shell/store'
import type { AIChat } from '../hook'
import { keepWriting } from './keepWriting'

/** Toasts stand above the part where people write. */
export function useFreeField(isActive: boolean) {
  const foot = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => {
    const element = foot.current
    if (!isActive || !element) return
    const { style } = document.documentElement
    const watch = new ResizeObserver(() => {
      style.setProperty('--chat-field', `${innerHeight - element.getBoundingClientRect().top + 8}px`)
    })
    watch.observe(element)
    const stop = keepWriting()
    return () => {
      stop()
      watch.disconnect()
      style.removeProperty('--chat-field')
    }
  }, [isActive])
  return foot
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
