import { useCallback, useEffect, useEffectEvent } from 'react'
import { createStore } from '@/common/store'
import { useStoreSelector } from '@/ui/shell/store'
import type { ChatAttachment } from '../../hook'

export interface Attached {
  videos: readonly Pick<ChatAttachment, 'id' | 'slot'>[]
  /** Videos on their way from a link. */
  linksLoading: number
  /** How many never came. */
  linksFailed?: number
}

/** A link's video is still missing for what the message says. */
export const linksPending = ({ videos, linksLoading }: Attached): boolean =>
  linksLoading > 0 && new Set(videos.map(({ slot }) => slot)).size < 2

interface Deferred {
  text: string
  /** Those that were there already: another one means that a video has come. */
  videoIds: string
  failed: number
}

interface DeferredSendOptions {
  chatId: string
  /** The panel is in view. The home page stays behind an editor, often with the same chat. */
  isActive: boolean
  attached: Attached
  busy: boolean
  send: (text: string) => void
}

/** By the chat that they were written in, whichever panel is in view. */
const deferred = createStore<Readonly<Record<string, Deferred | null>>>({})

/** Holds a message back until its video is there. */
export function useDeferredSend({ chatId, isActive, attached, busy, send }: DeferredSendOptions) {
  const { linksFailed = 0 } = attached
  const videoIds = attached.videos.map(({ id }) => id).join()
  const waiting = useStoreSelector(deferred, (all) => all[chatId] ?? null)
  const setWaiting = useCallback(
    (next: Deferred | null) => deferred.set((all) => ({ ...all, [chatId]: next })),
    [chatId],
  )
  const sendNow = useEffectEvent(send)
  const isOver = waiting !== null && attached.linksLoading === 0
  // One of its links has failed: what to do with the message is the user's to say.
  const isLost =
    waiting !== null && (linksFailed > waiting.failed || (isOver && videoIds === waiting.videoIds))
  const isDue = isOver && !isLost && !busy
  useEffect(() => {
    if (isLost) setWaiting(null)
    if (!isDue || !waiting) return
    const sendOnce = () => {
      if (deferred.get()[chatId] !== waiting) return
      setWaiting(null)
      sendNow(waiting.text)
    }
    if (isActive) return sendOnce()
    const turn = setTimeout(sendOnce)
    return () => clearTimeout(turn)
  }, [isDue, isLost, waiting, setWaiting, chatId, isActive])
  return {
    isWaiting: waiting !== null,
    defer: (text: string) => setWaiting({ text, videoIds, failed: linksFailed }),
    withdraw: () => setWaiting(null),
  }
}
