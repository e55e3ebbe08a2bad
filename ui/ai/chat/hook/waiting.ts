import { surely } from '@/making/chat/meaning'
import { isNewFilm, type Reading, readMessage } from '@/making/chat/reading'
import {
  cancelQueuedChatMessage,
  changeQueuedChatMessage,
  type QueuedChatMessage,
  queuedChatMessages,
  subscribeChatQueue,
} from '../queue'
import { busyOf, subscribeBusy } from './busy'
import type { Chat } from './chat'
import { nowOf } from './room'
import { besideRun, type Listener, listenerIn } from './situation'
import { userMessage } from './userMessage'
import { makeRoom, tellRun } from './word'

/** A language model that works on the processor beside a film takes minutes, and the message waits in any case. */
const LONGEST_WAIT_MS = 1_800_000

export const CHANGES: readonly Reading['want'][] = ['edit', 'clip', 'cut']

/** What is to be done with a film or cut that is being made waits for that, also when it is stopped, but not in its place. */
const isForResult = (listener: Listener | null, reading: Reading) =>
  ['auto', 'pro'].includes(listener?.run.kind ?? '') &&
  !isNewFilm(reading) &&
  reading.when !== 'instead' &&
  (reading.when === 'later' || CHANGES.includes(reading.want))

const untilBegun = (chatId: string) =>
  new Promise<void>((done) => {
    const look = () => {
      if (busyOf(chatId) === 'request') return
      stop()
      done()
    }
    const stop = subscribeBusy(look)
    look()
  })

/** Reads a message while it waits: a "stop" counts whenever it is understood. */
export async function readWaiting(
  chat: Chat,
  { id, chatId, text, opts }: QueuedChatMessage,
  listener: Listener | null,
  { sayAlso, stopPc }: { sayAlso(text: string | null): void; stopPc(chatId: string): boolean },
): Promise<void> {
  const isWaiting = () => queuedChatMessages(nowOf(chatId)).some((one) => one.id === id)
  const taken = new AbortController()
  const stopLooking = subscribeChatQueue(() => isWaiting() || taken.abort())
  const situation = listener ? besideRun(listener) : { place: 'making' as const }
  const reading =
    surely(text, situation) ??
    (await readMessage(text, situation, { withinMs: LONGEST_WAIT_MS, signal: taken.signal }))
  stopLooking()
  // Who stops a request that is on its way means what it begins.
  if (reading?.want === 'stop' && !listener) await untilBegun(chatId)
  if (!reading || !isWaiting()) return
  const place = nowOf(chatId)
  // The request before it may have begun only now.
  const hearing = listener ?? listenerIn(place)
  if (!hearing && reading.want === 'stop' && stopPc(place)) {
    cancelQueuedChatMessage(id)
    return chat.say(place, userMessage(text, [], reading))
  }
  if (hearing && !opts.attachments?.length && tellRun(chat, place, hearing, text, reading)) {
    cancelQueuedChatMessage(id)
    return sayAlso(reading.also)
  }
  changeQueuedChatMessage(id, { reading, forResult: isForResult(hearing, reading) })
  if (hearing && reading.when === 'instead') makeRoom(hearing, reading)
}
