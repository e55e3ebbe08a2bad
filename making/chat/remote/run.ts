import { abortableSleep, withStop } from '@/common/async'
import { messageOf } from '@/common/basics'
import type { RemoteProject } from '@/host/bridge'
import { untilStopped } from '@/making/model'
import type { ChatMessage } from '../messages'
import type { RemoteJob } from './job'

/** Then the user is told that the PC is silent, and may stop waiting. */
const SILENT_MS = 120_000
const ASKS_AGAIN_MS = 3000

const SILENT =
  'Der PC antwortet seit 2 Minuten nicht. Er rechnet vielleicht weiter; ich frage weiter nach, bis du den Lauf stoppst.'
const FAILED = 'Der Lauf auf dem PC ist fehlgeschlagen.'

export type RemoteOutcome =
  | {
      cancelled: true
      id: string
      /** Nobody waits any more; the PC has not said that it stopped. */
      isGivenUp?: boolean
    }
  | ({ cancelled?: undefined; id: string; videoPath: string | null } & Partial<RemoteProject>)

interface Listeners {
  /** What to do, or the id of what the PC does already. */
  job: RemoteJob | string
  /** This device's copy of the chat's project, whose new state comes back. */
  intoProject?: string | null
  onStart(jobId: string): void
  onStatus(text: string): void
  onMessages(messages: ChatMessage[]): void
  onVideo(path: string): void
  /** Ends the wait here, also while the PC is away. */
  signal?: AbortSignal
}

type Result = Record<string, unknown> & { video?: string | null; pack?: { size?: number } | null }
type Event = {
  type?: string
  messages?: ChatMessage[]
  text?: string
  ahead?: number
  message?: string
  result?: Result
}

/** Only the way to the PC failed: what its run makes stays there until somebody fetches it. */
export class LeftOnPc extends Error {}

const left = (error: unknown): never => {
  throw new LeftOnPc(messageOf(error), { cause: error })
}

const remoteJobs = () => {
  const remote = globalThis.desktopApi?.remote
  if (!remote) throw new Error('Diese App ist nicht mit einem PC verbunden.')
  return remote.job
}

async function bringHome(id: string, result: Result, listeners: Listeners): Promise<RemoteOutcome> {
  const { onStatus, onVideo, intoProject = null } = listeners
  let videoPath: string | null = null
  if (result.video) {
    onStatus('Das fertige Video wird geladen …')
    videoPath = await remoteJobs().fetchVideo(id, result)
    if (videoPath) onVideo(videoPath)
  }
  if (!result.pack) return { id, videoPath }
  const megabytes = Math.max(1, Math.round((result.pack.size ?? 0) / 1_000_000))
  onStatus(`Das Projekt wird geladen (${megabytes} MB) …`)
  const project = await remoteJobs().fetchProject(id, { ...result, intoProject })
  return { id, videoPath, ...project }
}

/** Null when it was stopped on the way. */
async function submit(job: RemoteJob, { onStatus, signal }: Listeners): Promise<string | null> {
  onStatus('Videos werden an den PC gesendet …')
  const stop = () => remoteJobs().stopSending(job.chatKey)
  try {
    return (await withStop(signal, stop, () => remoteJobs().submit({ ...job }))).id
  } catch (error) {
    if (signal?.aborted) return null
    throw error
  }
}

/** Has the PC carry out a request and follows it to its end. */
export async function runRemoteJob(listeners: Listeners): Promise<RemoteOutcome> {
  const { job, onStart, onStatus, onMessages, signal } = listeners
  const id = typeof job === 'string' ? job : await submit(job, listeners)
  if (id === null) return { cancelled: true, id: '' }
  if (signal?.aborted) {
    // Stopped while its videos were on the way.
    void cancelRemoteJob(id).catch(() => {})
    return { cancelled: true, id }
  }
  onStart(id)
  let next = 0
  let heardAt = performance.now()
  let isSilent = false
  let status = ''
  const say = (text: string) => {
    status = text
    onStatus(text)
  }
  while (!signal?.aborted) {
    const news = await untilStopped(remoteJobs().events(id, next).catch(left), signal)
    if (!news || signal?.aborted) break
    if (news.state === 'away') {
      if (!isSilent && performance.now() - heardAt > SILENT_MS) {
        isSilent = true
        onStatus(SILENT)
      }
      // The loop tells a stop.
      await abortableSleep(ASKS_AGAIN_MS, signal).catch(() => {})
      continue
    }
    heardAt = performance.now()
    if (isSilent) onStatus(status)
    isSilent = false
    next = news.next
    for (const event of news.events as Event[]) {
      if (event.type === 'messages') onMessages(event.messages ?? [])
      else if (event.type === 'status') say(event.text ?? '')
      else if (event.type === 'queued')
        say(event.ahead ? `Wartet auf den PC — ${event.ahead} Lauf davor.` : 'Wartet auf den PC …')
      else if (event.type === 'started') say('Der PC hat den Lauf übernommen.')
      else if (event.type === 'cancelled') return { cancelled: true, id }
      else if (event.type === 'error') throw new Error(event.message || FAILED)
      else if (event.type === 'done') return bringHome(id, event.result ?? {}, listeners).catch(left)
    }
  }
  return { cancelled: true, id, isGivenUp: true }
}

/** Answers to a question card of the PC's run. */
export const sendRemoteAnswers = (id: string, msgId: string, answers: unknown, opts: object) =>
  remoteJobs().command(id, { type: 'answers', msgId, answers, opts })

export const callRemoteJob = (id: string, name: 'autoDecision' | 'reviewAnswer', args: unknown[]) =>
  remoteJobs().command(id, { type: 'call', name, args })

export const cancelRemoteJob = (id: string) => remoteJobs().command(id, { type: 'cancel' })
