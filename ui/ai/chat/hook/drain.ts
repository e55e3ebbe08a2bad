import { messageOf } from '@/common/basics'
import { inWords } from '@/common/reasons'
import { listenToAll } from '@/common/store'
import type { Reading } from '@/making/chat/reading'
import { getChatRun, isUnmade } from '@/making/chat/records'
import { upsertChatMessages } from '@/making/chat/storage'
import { type RunJob, runRegistry, waitsForUser } from '@/making/runs'
import {
  isChatQueueTaken,
  type QueuedChatMessage,
  releaseChatQueueTake,
  subscribeChatQueue,
  takeQueuedChatMessage,
} from '../queue'
import { busyOf, subscribeBusy } from './busy'
import type { Chat } from './chat'
import { roomOf } from './room'
import type { createSender } from './send'
import { notice } from './userMessage'
import { CHANGES, isChangeOf } from './word'

const failureNotice = (text: string, error: string) =>
  notice(`Eine wartende Anweisung konnte nicht laufen („${text}“): ${inWords(error)}`)

/**
 * After a stop all waits for the next word; what was meant for a film or cut waits until that is made, also when it was
 * stopped: "weiter" makes it.
 */
export const isHeld = ({ chatId, opts }: QueuedChatMessage): boolean =>
  opts.isOnHold === true || (opts.forResult === true && isUnmade(getChatRun(chatId)))

const MEANWHILE: readonly Reading['want'][] = ['talk', ...CHANGES]

/**
 * Questions and edits need not wait for a run that waits for its user, but for those written before it asked, which
 * would answer it.
 */
const isForLater =
  (run: RunJob) =>
  ({ opts: { reading, forResult, isOnHold, attachments = [] } }: QueuedChatMessage): boolean => {
    if (reading === undefined || forResult || isOnHold || attachments.length > 0) return true
    const isTalk = reading?.want === 'talk' && !reading.when
    if (run.question || !waitsForUser(run)) return !isTalk
    return (
      reading !== null &&
      (reading.when !== null || !MEANWHILE.includes(reading.want) || isChangeOf(run, reading))
    )
  }

/**
 * Sends what waits in the shown chat, one after another, once nothing runs there; a run that waits for an answer isn't
 * over.
 */
export function drainQueue(
  chat: Chat,
  { sendPrompt }: Pick<ReturnType<typeof createSender>, 'sendPrompt'>,
  isUnseen = false,
) {
  let ended = false

  async function drain() {
    const { chatId } = chat.state.get()
    const run = runRegistry.activeRunForChat(chatId)
    const isHeldBy = run ? isForLater(run) : isHeld
    // Only its own work holds a chat up: that of another one may go on for long after the user has left it.
    if (ended || run?.cancelling || busyOf(chatId, undefined, true) !== null || isChatQueueTaken(chatId))
      return
    const next = takeQueuedChatMessage(chatId, chat.token, isHeldBy)
    if (!next) return
    await sendPrompt(next.text, true, next.opts).catch((error) =>
      chat.patch({ error: messageOf(error) }, chatId),
    )
    const { error } = roomOf(chatId)
    // Nobody reads the line above this chat's field.
    if (isUnseen && error) upsertChatMessages(chatId, [failureNotice(next.text, error)])
    releaseChatQueueTake(chatId)
  }

  const look = () => void drain()
  const stop = listenToAll(chat.state.subscribe, subscribeBusy, subscribeChatQueue)(look)
  look()
  return () => {
    ended = true
    stop()
  }
}
