import { normalizeReviewCard } from '@/making/chat/messages'
import { cancelError } from '@/making/model'
import type { createAgents } from './agents'
import type { RunJobs } from './jobs'
import { withStepTiming } from './timing'
import type { RunControl, RunIo, StartedRun, StartRunOptions } from './types'
import { createRunWaits } from './waits'
import type { RunWriter } from './writer'

interface Surroundings {
  id: string
  writer: RunWriter
  jobs: RunJobs
  agents: ReturnType<typeof createAgents>
  now(): number
  startRun(options: StartRunOptions): StartedRun | null
  noteChanges: RunControl['noteChanges'] | undefined
}

/** One run that works: what the registry can do to it, and what its runner gets. */
export function createLiveRun(surroundings: Surroundings) {
  const { id, writer, jobs, agents, now, startRun, noteChanges = () => {} } = surroundings
  const stopping = new AbortController()
  const cancelling = new AbortController()
  const timing = withStepTiming(writer, now)
  const patchJob = (fields: Parameters<RunJobs['patch']>[1]) => jobs.patch(id, fields)
  const waits = createRunWaits(writer, patchJob)
  let isCancelled = false
  let isOrphaned = false
  const first = jobs.find(id)!
  let project = { path: first.projectPath, id: first.projectId, name: first.projectName }

  const io: RunIo = {
    startedAt: timing.startedAt,
    nextMsgId: writer.nextId,
    pushMessage: timing.push,
    patchMessage: timing.patch,
    note: timing.note,
    finishRun: timing.finish,
    mirrorTo: writer.mirror,
    rebindChat(chatId) {
      if (writer.rebind(chatId)) patchJob({ chatId })
    },
    async awaitApproval(estimate) {
      if (isCancelled) return false
      const msgId = writer.nextId()
      writer.push({ id: msgId, role: 'auto_gate', estimate, decision: null, createdAt: now() })
      return waits.wait<boolean>('gate', msgId, { status: 'gate', gate: { msgId, estimate } })
    },
    async awaitAnswers(message) {
      if (isCancelled || !message?.id) return null
      writer.push({ decision: null, ...message })
      return waits.wait('question', message.id, { status: 'waiting', question: { msgId: message.id } })
    },
    async awaitReview(shown) {
      if (isCancelled || !shown) return null
      const msgId = writer.nextId()
      const card = normalizeReviewCard(shown)
      writer.push({ id: msgId, role: 'auto_review', card, answer: null, createdAt: now() })
      return waits.wait('review', msgId, { status: 'waiting', review: { msgId, stage: card.stage ?? null } })
    },
  }

  const ctl: RunControl = {
    signal: stopping.signal,
    cancelled: cancelling.signal,
    isCancelled: () => isCancelled,
    isOrphaned: () => isOrphaned,
    stopStuck: () => stopping.abort(cancelError()),
    setStatus: (status) => patchJob({ status }),
    setLabel: (label) => patchJob({ label: label || '' }),
    getAgent: () => agents.find(project.path),
    async awaitAgent() {
      if (isCancelled) return null
      const agent = agents.find(project.path)
      if (agent) return agent
      patchJob({ status: 'awaiting-editor' })
      return agents.wait(id, project.path)
    },
    setProject({ projectPath, projectId, projectName }) {
      project = {
        path: projectPath ?? project.path,
        id: projectId ?? project.id,
        name: projectName ?? project.name,
      }
      patchJob({ projectPath: project.path, projectId: project.id, projectName: project.name })
    },
    noteChanges,
    isOpenRequested: () =>
      project.path !== null && jobs.snapshot.get().openRequest?.projectPath === project.path,
    startChild: (options) =>
      startRun({
        kind: 'auto',
        chatId: writer.chatId(),
        projectPath: project.path,
        projectId: project.id,
        projectName: project.name,
        autoNamed: first.autoNamed,
        ...options,
        parentRunId: id,
      }),
  }

  return {
    io,
    ctl,
    writer,
    waits,
    isCancelled: () => isCancelled,
    isOrphaned: () => isOrphaned,
    /** Ends its waits; the runner sees it and ends by itself. */
    cancel(orphan: boolean): void {
      isCancelled = true
      isOrphaned ||= orphan
      // By its name everybody who hears of it knows the user's stop from other failures.
      stopping.abort(cancelError())
      cancelling.abort(cancelError())
      if (orphan) jobs.remove((job) => job.id === id)
      else patchJob({ cancelling: true })
      waits.cancel()
      agents.endWaits(id)
    },
  }
}

export type LiveRun = ReturnType<typeof createLiveRun>
