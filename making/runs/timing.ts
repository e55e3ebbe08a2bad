import type { ChatMessage, ChatRole, MessagePatch, RunOutcomeName, Timing } from '@/making/chat/messages'
import type { RunWriter } from './writer'

const STEP_CARD_ROLES: ReadonlySet<ChatRole> = new Set([
  'auto_step',
  'run_step',
  'pro_analysis_pending',
  'pro_render_pending',
])
/** They follow each other without a gap: one begins where the last one ended. */
const CHAINED_STEP_ROLES: ReadonlySet<ChatRole> = new Set(['pro_step'])
const STEP_END_STATUSES: ReadonlySet<unknown> = new Set(['done', 'error', 'skipped'])

type StepTime = Required<Pick<Timing, 'startedAt' | 'endedAt' | 'priorMs'>> & { detail: string[] }

type GpuUse = (from: number, to: number) => Promise<{ mean: number; peak: number } | null | undefined>

const gpuUseBetween: GpuUse = async (from, to) => globalThis.desktopApi?.gpuFit?.utilMean(from, to)

export function withStepTiming(writer: RunWriter, now: () => number, gpuUse: GpuUse = gpuUseBetween) {
  const startedAt = now()
  const steps = new Map<string, StepTime>()
  let running: string | null = null
  let lastEnd = startedAt
  let isFinished = false

  async function addGpuUse(id: string, from: number, to: number): Promise<void> {
    // Without it the card says how long it took, not what it used.
    const use = await gpuUse(from, to).catch(() => null)
    if (use && Number.isFinite(use.mean)) writer.patch(id, { gpuMean: use.mean, gpuPeak: use.peak })
  }

  function end(id: string, step: StepTime): void {
    if (step.endedAt !== null) return
    step.endedAt = now()
    lastEnd = step.endedAt
    if (running === id) running = null
    void addGpuUse(id, step.startedAt, step.endedAt)
  }

  const timeOf = ({ startedAt: from, endedAt, priorMs }: StepTime) => ({ startedAt: from, endedAt, priorMs })

  type StepCard = ChatMessage & Timing & { detail?: string[]; status?: string }
  function pushStep(message: StepCard): void {
    if (isFinished && !STEP_END_STATUSES.has(message.status)) return
    const step = steps.get(message.id) ?? {
      startedAt: message.startedAt ?? message.createdAt ?? now(),
      endedAt: null,
      priorMs: 0,
      detail: [],
    }
    if (message.detail) step.detail = [...message.detail]
    steps.set(message.id, step)
    if (STEP_END_STATUSES.has(message.status)) end(message.id, step)
    else running = message.id
    const detail = step.detail.length > 0 && { detail: step.detail }
    writer.push({ ...message, ...detail, ...timeOf(step) } as ChatMessage)
  }

  function note(text: string): boolean {
    const step = running && steps.get(running)
    if (!running || !step || !text) return false
    step.detail = [...step.detail, text]
    writer.patch(running, { detail: step.detail })
    return true
  }

  function patch(id: string, fields: MessagePatch) {
    const step = steps.get(id)
    if (!step) return writer.patch(id, fields)
    if (Array.isArray(fields.detail)) step.detail = fields.detail
    if (STEP_END_STATUSES.has(fields.status)) {
      end(id, step)
      return writer.patch(id, { ...fields, endedAt: step.endedAt })
    }
    if (fields.status !== 'running' && fields.status !== 'waiting') return writer.patch(id, fields)
    // What was under way when the run ended may report later.
    if (isFinished) return
    running = id
    if (step.endedAt === null) return writer.patch(id, fields)
    step.priorMs += step.endedAt - step.startedAt
    step.startedAt = now()
    step.endedAt = null
    writer.patch(id, { ...fields, ...timeOf(step) })
  }

  return {
    startedAt,
    note,
    patch,
    push(message?: ChatMessage | null) {
      if (!message?.id) return
      if (CHAINED_STEP_ROLES.has(message.role)) {
        const span = { startedAt: lastEnd, endedAt: now() }
        lastEnd = span.endedAt
        writer.push({ ...message, ...span } as ChatMessage)
        return void addGpuUse(message.id, span.startedAt, span.endedAt)
      }
      if (STEP_CARD_ROLES.has(message.role)) return pushStep(message)
      const step = steps.get(message.id)
      if (step) {
        end(message.id, step)
        return writer.push({ ...message, ...timeOf(step) } as ChatMessage)
      }
      if (message.role === 'system' && message.isNotice && note(message.content)) return
      writer.push(message)
    },
    finish(outcome: RunOutcomeName = 'done'): string | null {
      if (isFinished) return null
      isFinished = true
      // No card works on after its run.
      const left = { done: 'done', error: 'error', cancelled: 'skipped' }[outcome]
      for (const [stepId, step] of steps) if (step.endedAt === null) patch(stepId, { status: left })
      const id = writer.nextId()
      const endedAt = now()
      const count = writer.messages().filter(({ role }) => STEP_CARD_ROLES.has(role)).length
      writer.push({ id, role: 'run_summary', outcome, startedAt, endedAt, steps: count, createdAt: endedAt })
      void addGpuUse(id, startedAt, endedAt)
      return id
    },
  }
}
