import type { ChatMessage, MessageOf, MessagePatch, StepStatus } from '@/making/chat/messages'
import { isCancel } from '@/making/model'
import type { RunControl, RunIo } from '@/making/runs'
import { stepClock } from './stepClock'
import { createStallWatchdog, type Stall } from './watchdog'

type WithoutId<Message> = Message extends unknown ? Omit<Message, 'id'> & { id?: string } : never
export type Card = WithoutId<ChatMessage>

/** Whether a failure is the user's or the watchdog's stop; what ended for another reason has failed. */
export const isStop = (error: unknown, signal: AbortSignal): boolean => signal.aborted || isCancel(error)

/** How far an analysis is, in its own words. */
export const howFar = ({ summary, progress }: { summary?: string; progress?: number }): string =>
  `${summary || 'läuft'}${typeof progress === 'number' ? ` (${Math.round(progress * 100)}%)` : ''}`

/** A run's voice in its chat. Whatever it says is a sign of life. */
export function createRunChat(io: RunIo, ctl: RunControl, onStall: (stall: Stall) => void) {
  const watchdog = createStallWatchdog({ onStall })
  const clock = stepClock({ onStep: watchdog.beat })
  /** Shows a card, or another one in its place; answers its id. */
  function show(card: Card): string {
    watchdog.beat()
    const id = card.id ?? io.nextMsgId()
    io.pushMessage({ createdAt: Date.now(), ...card, id } as ChatMessage)
    return id
  }
  function patch(id: string, fields: MessagePatch) {
    watchdog.beat()
    io.patchMessage(id, fields)
  }
  /** What came of a step ends up in its card's place. */
  function ending(id: string) {
    const end = (status: StepStatus, label: string, detail: string[] = []) =>
      void show({ id, role: 'run_step', status, label, detail })
    return {
      done: (label: string, detail: string[]) => end('done', label, detail),
      failed: (error: unknown, label: string, why: string[] = []) =>
        isStop(error, ctl.signal)
          ? end('error', `${label} abgebrochen`)
          : end('error', `${label} fehlgeschlagen`, why),
    }
  }
  return {
    io,
    ctl,
    clock,
    watchdog,
    signal: ctl.signal,
    card: show,
    patch,
    notice: (content: string) => show({ role: 'system', isNotice: true, content }),
    /** What the run does right now; an empty text ends it. */
    label(text: string) {
      watchdog.beat(text)
      ctl.setLabel(text)
    },
    /** A card of a step that has begun. */
    step: (label: string) => ending(show({ role: 'run_step', status: 'running', label, detail: [] })),
    /** A card of an analysis that has begun. */
    analysis(about: { engine: string; clip?: string; statusText: string }) {
      const id = show({ role: 'pro_analysis_pending', ephemeral: true, startedAt: Date.now(), ...about })
      return { patch: (fields: MessagePatch) => patch(id, fields), ...ending(id) }
    },
    error: (step: string, message: string, more?: Partial<MessageOf<'pro_error'>>) =>
      show({ role: 'pro_error', step, message, ...more }),
  }
}

export type RunChat = ReturnType<typeof createRunChat>
