/*
 * Gives tests the real run chat over an io and a control held in memory. Messages land in a map by
 * id, and a card shown again under its id replaces the earlier one without losing its place. What
 * is read back is therefore the last state of each card, in the order of first appearance.
 */
import type { ChatMessage, MessagePatch } from '@/making/chat/messages'
import type { RunControl, RunIo } from '@/making/runs'
import { createRunChat } from './progress'

/** A run's chat without a registry: what was said stays readable. */
export function fakeRun() {
  const said = new Map<string, ChatMessage>()
  const stop = new AbortController()
  const user = new AbortController()
  let count = 0
  let isCancelled = false
  const io = {
    nextMsgId: () => `m${++count}`,
    pushMessage: (message: ChatMessage) => void said.set(message.id, message),
    patchMessage: (id: string, fields: MessagePatch) =>
      void said.set(id, { ...said.get(id)!, ...fields } as ChatMessage),
    // Questions are answered at once with nothing, so a run under test does not wait for a user.
    awaitAnswers: async () => ({ answers: {}, auto: true, text: '' }),
    rebindChat() {},
    mirrorTo() {},
  } as unknown as RunIo
  const ctl = {
    signal: stop.signal,
    cancelled: user.signal,
    isCancelled: () => isCancelled,
    setLabel() {},
    setProject() {},
    stopStuck: () => stop.abort(),
  } as unknown as RunControl
  const chat = createRunChat(io, ctl, () => {})
  // Ends the interval that createRunChat has begun and takes the watchdog out of the shared set.
  // Beats still work, but no look follows them.
  chat.watchdog.stop()
  return {
    io,
    ctl,
    chat,
    cancel() {
      // Set before the aborts, because their listeners run synchronously and may ask isCancelled.
      // stopStuck, by contrast, aborts the run's signal alone.
      isCancelled = true
      stop.abort()
      user.abort()
    },
    /** Everything that was said, by what people read of it. */
    lines: () =>
      [...said.values()].map((message) => {
        if (message.role === 'system') return message.content
        if (message.role === 'pro_error') return `! ${message.message}`
        if (message.role === 'run_step') return `${message.status}: ${message.label}`
        return message.role
      }),
    of: <Role extends ChatMessage['role']>(role: Role) =>
      [...said.values()].filter((message) => message.role === role) as Extract<ChatMessage, { role: Role }>[],
  }
}
