/*
 * Follows one submitted job by reading its history every two seconds until there is a file, an
 * error or no time left. A job without an entry is normal while it waits or runs, so the queue is
 * asked now and then whether it still exists. Repeated transport failures lead to a wait for the
 * server, after which they are counted anew. Giving up cancels the job on the server, and the code
 * of a ComfyFault tells a stalled job from a lost one.
 */
import { abortableSleep } from '@/common/async'
import type { StageListener } from '../lane'
import { cancelPrompt, isStillQueued } from './probe'
import { comfyRequest, REQUEST_TIMEOUTS_MS, reasonOf, unreachable } from './request'
import { waitForServerBack } from './waitForServer'

const POLL_MS = 2000
const MOST_FAILURES = 5
const QUEUE_LOOK_EVERY = 10
const OUTPUT_LISTS = ['images', 'gifs', 'videos', 'audio', 'files'] as const

export interface ComfyOutputFile {
  filename: string
  subfolder?: string
  type?: string
}

/** "stalled": given up and cancelled on the server; "job-lost": the server no longer knows the job. */
export class ComfyFault extends Error {
  constructor(
    readonly faultCode: 'stalled' | 'job-lost',
    message: string,
  ) {
    super(message)
  }
}

interface HistoryEntry {
  status?: { status_str?: string; completed?: boolean; messages?: unknown[] }
  outputs?: Record<string, Partial<Record<(typeof OUTPUT_LISTS)[number], ComfyOutputFile[]>>>
}

function jobError(messages: unknown[] = []): Error {
  const lists = messages.filter(Array.isArray)
  const details = lists.find(([kind]) => kind === 'execution_error')?.[1] as
    | { exception_message?: string; node_type?: string }
    | undefined
  // The message may run over several lines; it is put on one and cut at 300 characters.
  const text = details?.exception_message?.replace(/\s+/g, ' ').trim().slice(0, 300)
  const where = details?.node_type ? ` in ${details.node_type}` : ''
  if (text) return new Error(`ComfyUI-Job fehlgeschlagen${where}: ${text}`)
  const kinds = lists.map(([kind]) => kind).join(', ')
  return new Error(`ComfyUI-Job fehlgeschlagen: ${kinds || 'unbekannter Fehler'}`)
}

function findOutputFile({ outputs }: HistoryEntry, outputNode: string): ComfyOutputFile | undefined {
  const lists = outputs?.[outputNode]
  // Looks only at the first file of each list; the order of OUTPUT_LISTS decides between lists.
  return OUTPUT_LISTS.map((name) => lists?.[name]?.[0]).find((file) => file?.filename)
}

export interface PollOptions {
  maxPollSeconds: number
  /** A job without any result by then is given up; 0 for none. */
  softPollSeconds?: number
  onProgress?: (percent: number) => void
  onEvent?: StageListener
  /** Ends the job on the server too. */
  signal?: AbortSignal
}

/**
 * Limits are counted in reads, not by the clock: 420 seconds are 210 reads, and the time that
 * requests take comes on top.
 */
const readsIn = (seconds: number) => Math.max(1, Math.ceil((seconds * 1000) / POLL_MS))
const minutes = (seconds: number) => Math.round(seconds / 60)

/** Waits for a job and answers its file. */
export async function pollHistory(
  id: string,
  outputNode: string,
  { maxPollSeconds, softPollSeconds = 0, onProgress, signal }: PollOptions,
): Promise<ComfyOutputFile> {
  const reads = readsIn(maxPollSeconds)
  const patience = softPollSeconds > 0 ? softPollSeconds : maxPollSeconds
  let failures = 0
  let isMissing = false
  for (let read = 0; read < reads; read++) {
    // A stop during the wait cancels the job first and then passes the abort error on to the
    // caller.
    await abortableSleep(POLL_MS, signal).catch(async (error) => {
      await cancelPrompt(id)
      throw error
    })
    const path = `/history/${encodeURIComponent(id)}`
    const answer = await comfyRequest<Record<string, HistoryEntry> | null>(path, {}, REQUEST_TIMEOUTS_MS.poll)
    if (answer.transportError) {
      // A failed read uses up a round too; the fifth in a row leads to waiting for the server.
      if (++failures < MOST_FAILURES) continue
      if (!(await waitForServerBack())) throw unreachable(reasonOf(answer))
      // It was started anew, or only had no time to answer.
      failures = 0
      isMissing = !(await isStillQueued(id))
      continue
    }
    failures = 0
    if (answer.status !== 200) continue
    const entry = answer.body?.[id]
    if (!entry) {
      onProgress?.(Math.min(95, 5 + Math.round((read / reads) * 90)))
      // Because of >=, a limit that fell on a failed read still takes hold at the next empty one.
      if (read + 1 >= readsIn(patience)) {
        await cancelPrompt(id)
        throw new ComfyFault(
          'stalled',
          `ComfyUI hat nach ${minutes(patience)} Minuten noch kein Bild geliefert — der Auftrag wurde abgebrochen. Das passiert, wenn der Server hängt oder die Grafikkarte belegt ist.`,
        )
      }
      // It may have ended just before the queue was read: then the next look finds its file.
      if (isMissing)
        throw new ComfyFault(
          'job-lost',
          'ComfyUI hat den Auftrag verloren (weder in der Warteschlange noch fertig).',
        )
      // Looks at the queue in rounds 10, 20 and so on, and leaves out round 0, when the job has
      // only just been sent.
      isMissing = read > 0 && read % QUEUE_LOOK_EVERY === 0 && !(await isStillQueued(id))
      continue
    }
    const { status, outputs = {} } = entry
    // Only an outright false counts as failed: an entry without a status goes on to the search for
    // a file and, if there is none, is read again.
    if (status?.status_str === 'error' || status?.completed === false) throw jobError(status.messages)
    const file = findOutputFile(entry, outputNode)
    if (file) return file
    if (status?.completed) {
      const made = Object.keys(outputs).join(', ') || 'keine'
      throw new Error(
        `ComfyUI: Job fertig, aber Node ${outputNode} hat keine Datei erzeugt (vorhanden: ${made}).`,
      )
    }
  }
  await cancelPrompt(id)
  throw new ComfyFault(
    'stalled',
    `ComfyUI hat den Clip nach ${minutes(maxPollSeconds)} Minuten nicht fertiggestellt — Auftrag abgebrochen.`,
  )
}
