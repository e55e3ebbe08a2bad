/*
 * Keeps a queue of jobs in memory between devices, which submit them and follow their events, and
 * a single runner, which fetches them with `next` and reports through `tell`. Each side waits
 * until `news` announces a change that concerns it, then reads on from the count it was last
 * given. While a job runs, the runner's side can also ask its device for something: `wish` stays
 * pending until `grant` brings the answer with the same id.
 */
import { join } from 'node:path'
import { isRecord } from '@/common/basics'
import type { KeptFile, PcFiles } from './files'
import { writePack } from './pack'
import { createNews } from './waiting'

type Fields = Record<string, unknown>
type Event = Fields & { type: string }

/** Something for the generation server of the device. */
interface Wish {
  id: string
  method: string
  path: string
  type?: string
  body?: string
}

interface GrantedWish {
  status: number
  type?: string
  bytes: Buffer
}

export interface DeskJob {
  id: string
  /** As the device sent it, with its files where they lie here. */
  job: Fields
  events: Event[]
  commands: Fields[]
  video: string | null
  pack: string | null
  sent: KeptFile[]
  wishes: Wish[]
}

const ENDS = new Set(['done', 'error', 'cancelled'])
/**
 * Only the last event counts, so nothing may be added behind an end, or the job would count as
 * open again.
 */
const hasEnded = ({ events }: DeskJob) => ENDS.has(events.at(-1)?.type ?? '')

/** Takes the requests of devices and has them carried out one after another. */
export function createDesk(folder: string, files: PcFiles) {
  const jobs = new Map<string, DeskJob>()
  const news = createNews()
  const granted = new Map<string, (answer: GrantedWish) => void>()
  let running: DeskJob | null = null

  const say = (job: DeskJob, ...events: Event[]) => {
    job.events.push(...events)
    news.announce()
  }
  // A map keeps the order of insertion, so the first one here is the oldest.
  const waiting = () => [...jobs.values()].filter((job) => job !== running && !hasEnded(job))

  // A source that names no file passes unchanged; otherwise the device's own name for it goes
  // before the stored one.
  const sourceHere = (source: unknown) => {
    if (!isRecord(source) || !('file' in source)) return source
    const { name, path } = files.get(source.file) ?? {}
    return { path, name: source.name ?? name }
  }

  /** What the runner says is for the device, but for the places of what it made. */
  async function finish(job: DeskJob, result: Fields): Promise<Event> {
    const { project, video, chatMessages } = result
    job.video = typeof video === 'string' ? video : null
    if (typeof project !== 'string') return { type: 'done', result: { video: job.video } }
    job.pack = join(folder, `${job.id}.tar.gz`)
    const finished = {
      project,
      video: job.video,
      chatMessages: Array.isArray(chatMessages) ? chatMessages : [],
    }
    // The pack is complete before the event is returned, so a device that reads "done" can fetch
    // it.
    const size = await writePack(job.pack, finished, job.sent)
    return { type: 'done', result: { video: job.video, pack: { size } } }
  }

  return {
    jobs,
    get: (id: string) => jobs.get(id) ?? null,
    submit(sent: Fields) {
      const sources = [sent.reference, ...(Array.isArray(sent.targets) ? sent.targets : [])]
      const job: DeskJob = {
        id: crypto.randomUUID(),
        job: {
          ...sent,
          reference: sourceHere(sent.reference),
          targets: Array.isArray(sent.targets) ? sent.targets.map(sourceHere) : [],
        },
        events: [],
        commands: [],
        video: null,
        pack: null,
        wishes: [],
        sent: sources.flatMap((source) => (isRecord(source) && files.get(source.file)) || []),
      }
      // Counted before the job is added, so it doesn't count itself: with one running and two
      // waiting, `ahead` is 3.
      const ahead = waiting().length + (running ? 1 : 0)
      jobs.set(job.id, job)
      say(job, { type: 'queued', ahead })
      return { id: job.id }
    },
    async eventsOf(job: DeskJob, after: number, signal: AbortSignal) {
      await news.until(() => job.events.length > after, signal)
      const state = hasEnded(job) ? 'ended' : job === running ? 'running' : 'queued'
      return { state, events: job.events.slice(after), next: job.events.length }
    },
    /** Asks the device whose request is being carried out. */
    wish(wish: Omit<Wish, 'id'>): Promise<GrantedWish> {
      if (!running) return Promise.resolve({ status: 404, bytes: Buffer.alloc(0) })
      const id = crypto.randomUUID()
      running.wishes.push({ ...wish, id })
      news.announce()
      return new Promise((resolve) => granted.set(id, resolve))
    },
    async wishesOf(job: DeskJob, signal: AbortSignal) {
      await news.until(() => job.wishes.length > 0 || hasEnded(job), signal)
      // Taking the wishes out of the list hands each of them out once.
      return { wishes: job.wishes.splice(0), hasEnded: hasEnded(job) }
    },
    grant(id: string, answer: GrantedWish) {
      granted.get(id)?.(answer)
      granted.delete(id)
      return { ok: true }
    },
    command(job: DeskJob, body: Fields) {
      // A waiting job ends at once, as no runner would see the command; a running one goes on
      // until its runner reports an end.
      if (body.type === 'cancel' && job !== running && !hasEnded(job)) say(job, { type: 'cancelled' })
      job.commands.push(body)
      news.announce()
      return { ok: true }
    },
    /** The runner's side. */
    async next(signal: AbortSignal): Promise<{ job: (Fields & { id: string }) | null }> {
      // Asking for the next job is what frees the place of the last one.
      running = null
      await news.until(() => waiting().length > 0, signal)
      if (signal.aborted) return { job: null }
      running = waiting()[0] ?? null
      if (running) say(running, { type: 'started' })
      return { job: running && { ...running.job, id: running.id } }
    },
    async commandsFor(job: DeskJob, after: number, signal: AbortSignal) {
      await news.until(() => job.commands.length > after, signal)
      return { commands: job.commands.slice(after), next: job.commands.length }
    },
    async tell(job: DeskJob, events: Event[]) {
      files.offer(events)
      // One after another, so that events behind a "done" wait for its pack and the order holds.
      for (const event of events)
        say(job, event.type === 'done' && isRecord(event.result) ? await finish(job, event.result) : event)
      return { ok: true }
    },
  }
}
