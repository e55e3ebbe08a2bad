import { isRecord, listIn, messageOf, recordIn, textIn } from '@/common/basics'
import { type SavedPlan, type SaveRef, saveRefFor } from '@/making/chat/saved'
import type { ProStreamEvent } from '@/making/pro/gateway'
import type { PlanReady } from '@/making/pro/plan'
import { beatAllWatchdogs, isStop } from '../progress'
import { buildFromPlan } from './build'
import { stepCardLabel, stepCardText, videoTypeLine } from './cards'
import { waveRequest } from './request'
import type { ProWaveInput, ProWaveResult } from './types'
import type { RunWork } from './work'

const GONE =
  'Der letzte Lauf ist auf dem Gateway nicht mehr da (nach 4 Stunden gelöscht) — die Videos werden neu gesendet; was an ihnen schon gemessen wurde, kommt aus dem Analyse-Speicher.'

type Data = Record<string, unknown>

interface Wave {
  number: number
  /** The film is made once the director is content. */
  finishLater: boolean
  /** Hears of the planned cut before anything is made of it. */
  onPlan?: (plan: SavedPlan) => Promise<unknown>
}

const stepOf = ({ number }: Wave) => `Gateway (Welle ${number})`

/** What one answer of the gateway has said so far. */
class WaveReader {
  result: ProWaveResult = { outcome: 'error', error: null }
  private planText = ''
  private planCard: { id: string; saveRef: SaveRef | null } | null = null

  constructor(
    private readonly input: ProWaveInput,
    private readonly work: RunWork,
    private readonly wave: Wave,
  ) {}

  /** What the gateway was asked for is there: nothing that fails later takes it back. */
  get hasAnswer() {
    return this.result.outcome !== 'error'
  }

  /** False ends the reading. */
  async take({ event, data }: ProStreamEvent): Promise<boolean> {
    beatAllWatchdogs(event)
    const handler = this.handlers[event]
    if (handler) return (await handler(data ?? {})) !== false
    this.showStep(event, data ?? {})
    return true
  }

  private readonly handlers: Record<string, (data: Data) => unknown> = {
    analysis_reused: ({ message }) =>
      this.work.chat.notice(String(message || 'Frühere Messungen wiederverwendet.')),
    _run_notes: ({ picture_search: text }) => {
      if (typeof text === 'string') this.work.principles.text = text
    },
    video_type: (data) => this.showVideoType(data),
    narration_script: (script) => this.end({ outcome: 'narration', script }),
    clip_wishes: (wishes) => this.end({ outcome: 'clips', wishes }),
    final_video: (data) => {
      // The plan came already: a second cut would lie in the project beside the first.
      if (this.result.outcome === 'done') return
      this.work.chat.notice(
        'Das Gateway hat selbst ein Video gerendert. Es wird nicht verwendet — der Schnittplan wird stattdessen in ein echtes Projekt umgesetzt.',
      )
      const plan = recordIn(data.app_editing_plan)
      return this.build({ ...plan, ...data })
    },
    plan_ready: (data) => (this.result.outcome === 'done' ? undefined : this.build(data)),
    questions: (data) => this.ask(data),
    error: ({ step, message, upstream_status: status }) => {
      const error = String(message || 'unknown error')
      if (!this.hasAnswer) this.end({ outcome: 'error', error })
      this.work.chat.error(String(step || 'unknown'), error, {
        ...(typeof status === 'number' && { upstream_status: status }),
      })
      return false
    },
    timing: ({ uploadMs, firstByteMs, renderMs, totalMs }) =>
      console.log(
        `[ProPipeline timing] upload=${uploadMs}ms, firstByte=${firstByteMs}ms, render=${renderMs}ms, total=${totalMs}ms`,
      ),
  }

  private end(result: ProWaveResult) {
    this.work.chat.clock.end(stepOf(this.wave))
    this.result = result
  }

  private ask({ request_id, conversation_id, language, questions, targets, existing }: Data) {
    this.end({
      outcome: 'waiting',
      card: {
        id: this.work.chat.io.nextMsgId(),
        role: 'pro_questions',
        ...(typeof request_id === 'string' && { requestId: request_id }),
        ...(typeof conversation_id === 'string' && { conversationId: conversation_id }),
        language: String(language || 'de'),
        questions: listIn(questions),
        targets: targets ?? [],
        existing: existing ?? null,
      },
    })
  }

  private async build(plan: Data) {
    this.work.chat.clock.end(stepOf(this.wave))
    const { app_editing_plan: written } = plan
    // One that is carried out again has been noted, with how far it came.
    if (!this.input.replay)
      await this.wave.onPlan?.({ ...(isRecord(written) && { editing_plan: written }), plan_ready: plan })
    // Only the plan itself says of which run it is.
    const saveRef = this.planCard?.saveRef ?? saveRefFor('editing_plan', plan, this.input.runInfo)
    const made = await buildFromPlan(this.input, this.work, {
      plan: plan as PlanReady,
      wave: this.wave.number,
      finishLater: this.wave.finishLater,
      planText: this.planText,
      planCard: this.planCard && saveRef && { ...this.planCard, saveRef },
    })
    if ('rewrite' in made) {
      const requestId = textIn(plan.request_id) || null
      this.result = { outcome: 'unread', lines: made.rewrite, requestId }
    } else this.result = 'error' in made ? { outcome: 'error', ...made } : { outcome: 'done', ...made }
  }

  private showVideoType(data: Data) {
    const { chat, videoType, principles } = this.work
    if (Array.isArray(data.keys)) principles.keys = data.keys.map(String)
    const text = videoTypeLine(data)
    if (!text || text === videoType.text) return
    if (videoType.id) chat.patch(videoType.id, { content: text })
    else videoType.id = chat.notice(text)
    videoType.text = text
  }

  private showStep(eventName: string, data: Data) {
    const text = stepCardText(eventName, data)
    const saveRef = saveRefFor(eventName, data, this.input.runInfo)
    const id = this.work.chat.card({
      role: 'pro_step',
      eventName,
      label: stepCardLabel(eventName, data),
      text,
      ...(saveRef && { saveRef }),
    })
    if (eventName !== 'editing_plan') return
    this.planText = text
    this.planCard = { id, saveRef }
  }
}

/** One request to the gateway, and everything that follows from its answer. */
export async function runWave(input: ProWaveInput, work: RunWork, wave: Wave): Promise<ProWaveResult> {
  const { chat } = work
  const { clock } = chat
  clock.start(stepOf(wave))
  chat.label('Der Schnitt wird geplant…')
  try {
    let asked = input
    let events = waveRequest(asked, chat)
    let first: IteratorResult<ProStreamEvent, void>
    try {
      first = await events.next()
    } catch (error) {
      const { parentRequestId, resendVideos, uploadsForGoneParent } = input
      const isGone = parentRequestId && !resendVideos && /returned 404/.test(messageOf(error))
      if (!isGone || !uploadsForGoneParent) throw error
      chat.notice(GONE)
      asked = { ...input, ...(await uploadsForGoneParent()), resendVideos: true }
      events = waveRequest(asked, chat)
      first = await events.next()
    }
    const reader = new WaveReader(asked, work, wave)
    try {
      for (let next = first; !next.done; next = await events.next())
        if (!(await reader.take(next.value))) break
    } catch (error) {
      // A cut takes minutes to build, in which the line may break.
      if (isStop(error, chat.signal) || !reader.hasAnswer) throw error
      console.warn('[ProPipeline] the line broke after the answer:', messageOf(error))
    } finally {
      // Whatever ends the reading ends the request.
      await events.return()
    }
    return reader.result
  } finally {
    clock.end(stepOf(wave))
  }
}
