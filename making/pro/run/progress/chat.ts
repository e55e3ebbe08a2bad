import type { ChatMessage, MessageOf, MessagePatch, StepStatus } from '@/making/chat/messages'
import { isCancel } from '@/making/model'
import type { RunControl, RunIo } from '@/making/runs'
import { type StepClock, stepClock } from './stepClock'
import { createStallWatchdog, type Stall, type StallWatchdog } from './watchdog'

type WithoutId<Message> = Message extends unknown ? Omit<Message, 'id'> & { id?: string } : never
export type Card = WithoutId<ChatMessage>

/** How the steps of a run speak to the user. */
export interface RunChat {
  readonly signal: AbortSignal
  readonly clock: StepClock
  readonly watchdog: StallWatchdog
  readonly io: RunIo
  readonly ctl: RunControl
  /** Shows a card, or another one in its place; answers its id. */
  card(card: Card): string
  patch(id: string, fields: MessagePatch): void
  notice(content: string, more?: { id?: string; ephemeral?: true }): string
  /** What the run does right now; an empty text ends it. */
  label(text: string): void
  /** A card of a step that has begun; each later call replaces it. */
  step(label: string, id?: string): (status: StepStatus, detail?: readonly string[], label?: string) => void
  error(step: string, message: string, more?: Partial<MessageOf<'pro_error'>>): string
}

/** Whether a failure is the user's or the watchdog's stop; what ended for another reason has failed. */
export const isStop = (error: unknown, signal: AbortSignal): boolean => signal.aborted || isCancel(error)

/** A run's voice in its chat. Whatever it says is a sign of life. */
export function createRunChat(io: RunIo, ctl: RunControl, onStall: (stall: Stall) => void): RunChat {
  const watchdog = createStallWatchdog({ onStall })
  const clock = stepClock({ onStep: watchdog.beat })
  const chat: RunChat = {
    io,
    ctl,
    clock,
    watchdog,
    signal: ctl.signal,
    card(card) {
      watchdog.beat()
      const id = card.id ?? io.nextMsgId()
      io.pushMessage({ createdAt: Date.now(), ...card, id } as ChatMessage)
      return id
    },
    patch(id, fields) {
      watchdog.beat()
      io.patchMessage(id, fields)
    },
    notice: (content, more) => chat.card({ role: 'system', isNotice: true, content, ...more }),
    label(text) {
      watchdog.beat(text)
      ctl.setLabel(text)
    },
    step(label, given) {
      const id = chat.card({ id: given, role: 'run_step', status: 'running', label, detail: [] })
      return (status, detail = [], next = label) =>
        void chat.card({ id, role: 'run_step', status, label: next, detail: [...detail] })
    },
    error: (step, message, more) => chat.card({ role: 'pro_error', step, message, ...more }),
  }
  return chat
}
