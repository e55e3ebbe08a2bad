import { useEffect, useRef, useState } from 'react'

export interface Attached {
  /** What stands in the slots, by identity: a new one means that a video has come. */
  signature: readonly unknown[]
  /** Videos on their way from a link. */
  linksLoading: number
  /** How many never came. */
  linksFailed?: number
  hasReference: boolean
  hasTargets: boolean
}

const isSame = (a: readonly unknown[], b: readonly unknown[]) =>
  a.length === b.length && a.every((entry, index) => Object.is(entry, b[index]))

export const isAttached = ({ hasReference, hasTargets, linksLoading }: Attached): boolean =>
  hasReference || hasTargets || linksLoading > 0

/** A link's video is still missing for what the message says. */
export const linksPending = ({ linksLoading, hasReference, hasTargets }: Attached): boolean =>
  linksLoading > 0 && !(hasReference && hasTargets)

interface Deferred {
  chatId: string
  text: string
  signature: readonly unknown[]
  failed: number
}

interface DeferredSendOptions {
  chatId: string
  attached: Attached
  busy: boolean
  send: (text: string) => void
}

/** Holds a message back until its video is there. It belongs to the chat that it was written in. */
export function useDeferredSend({ chatId, attached, busy, send }: DeferredSendOptions) {
  const { linksFailed = 0 } = attached
  const [waiting, setWaiting] = useState<Deferred | null>(null)
  const latest = useRef(send)
  latest.current = send
  const isOfOther = waiting !== null && waiting.chatId !== chatId
  const isOver = waiting !== null && !isOfOther && attached.linksLoading === 0
  // One of its links has failed: what to do with the message is the user's to say.
  const isLost =
    waiting !== null &&
    (linksFailed > waiting.failed || (isOver && isSame(attached.signature, waiting.signature)))
  const isDue = isOver && !isLost && !busy
  useEffect(() => {
    if (isOfOther || isLost) setWaiting(null)
    if (!isDue || !waiting) return
    setWaiting(null)
    latest.current(waiting.text)
  }, [isDue, isOfOther, isLost, waiting])
  return {
    isWaiting: waiting !== null && !isOfOther,
    defer: (text: string) => setWaiting({ chatId, text, signature: attached.signature, failed: linksFailed }),
    withdraw: () => setWaiting(null),
  }
}
