import { useEffect, useEffectEvent } from 'react'
import { shallowEqual } from '@/common/store'
import { useStoreSelector } from '@/ui/shell/store'
import type { ChatAttachment } from '../../hook'
import { useChatLinks } from './linkQueue'
import { deferred, placeOf, setWaiting, writeIn } from './written'

export type Videos = readonly Pick<ChatAttachment, 'id' | 'slot'>[]

/** A link's video is still missing for what the message says. */
export const linksPending = (videos: Videos, linksLoading: number): boolean =>
  linksLoading > 0 && new Set(videos.map(({ slot }) => slot)).size < 2

interface DeferredSendOptions {
  chatId: string
  videos: Videos
  /** The panel is in view. The home page stays behind an editor, often with the same chat. */
  isActive?: boolean
  busy: boolean
  send: (text: string) => void
}

const waitingChats = (all: ReturnType<typeof deferred.get>) =>
  Object.keys(all).filter((id) => all[id] && placeOf(id) !== 'new')

/** Projects' chats whose messages wait for a video: no panel may be there to send them. */
export const useWaitingChats = () => useStoreSelector(deferred, waitingChats, shallowEqual)

/** Holds a message back until its video is there. */
export function useDeferredSend({ chatId, isActive, videos, busy, send }: DeferredSendOptions) {
  const { loading: linksLoading } = useChatLinks(chatId)
  const videoIds = videos.map(({ id }) => id).join()
  const waiting = useStoreSelector(deferred, (all) => all[chatId] ?? null)
  const sendNow = useEffectEvent(send)
  const isOver = waiting !== null && linksLoading === 0
  // Without the video that was to come, what to do with the message is the user's to say.
  const isLost = isOver && videoIds === waiting.videoIds
  const isDue = isOver && !isLost && !busy
  useEffect(() => {
    if (isLost) setWaiting(chatId, null)
    if (!isDue || !waiting) return
    const sendOnce = () => {
      if (deferred.get()[chatId] !== waiting) return
      const { text } = waiting
      setWaiting(chatId, null)
      sendNow(text)
      // What was written since stays.
      writeIn(placeOf(chatId), (now) => (now.startsWith(text) ? now.slice(text.length).trimStart() : now))
    }
    if (isActive) return sendOnce()
    const turn = setTimeout(sendOnce)
    return () => clearTimeout(turn)
  }, [isDue, isLost, waiting, chatId, isActive])
  return {
    linksLoading,
    isWaiting: waiting !== null,
    defer: (text: string) => setWaiting(chatId, { text, videoIds }),
    withdraw: () => setWaiting(chatId, null),
  }
}
