import { isRecord, listIn } from '@/common/basics'
import type { OpenRecord } from '@/host/bridge'
import { cancelNamed, runNamed } from '@/host/ground'
import { handle } from '@/host/handlers'
import { validatePath } from '@/host/paths'
import { askPcJson, PcAway } from '../ask'
import { withFiles } from '../carry'
import type { LocalEngineStore } from '../localEngines'
import { neededPc, type PcPlace } from '../place'
import { stageFile } from '../staged'
import { fetchVideo } from './film'
import { lendCard } from './ownCard'
import { fetchProject } from './project'

/** The PC answers after 25 s at the latest. */
const NEWS_WITHIN_MS = 40_000
const WITHIN_MS = 20_000

const jobPath = (id: string) => `/jobs/${encodeURIComponent(id)}`

/** A video as the PC can have it: a link, or its own copy of a file. */
async function sourceOnPc(pc: PcPlace, source: unknown, signal: AbortSignal): Promise<OpenRecord | null> {
  if (!isRecord(source)) return null
  const { path, ...rest } = source
  if (typeof path !== 'string') return rest
  return { ...rest, file: (await stageFile(pc, await validatePath(path), signal)).id }
}

async function submit(pc: PcPlace, job: OpenRecord, signal: AbortSignal): Promise<{ id: string }> {
  const targets = listIn(job.targets)
  // One after another: they share one line.
  const sent: (OpenRecord | null)[] = []
  for (const source of [job.reference, ...targets]) sent.push(await sourceOnPc(pc, source, signal))
  const [reference, ...others] = sent
  return askPcJson(pc, '/jobs', { json: { ...job, reference, targets: others }, within: WITHIN_MS })
}

interface JobNews {
  state: string
  events: OpenRecord[]
  next: number
}

/** What has to be judged is brought here: nobody releases pictures that don't show. */
async function withPictures(pc: PcPlace, event: OpenRecord): Promise<OpenRecord> {
  if (event.type !== 'messages' || !Array.isArray(event.messages)) return event
  const messages = event.messages.map(async (message) =>
    message?.role === 'auto_review' ? { ...message, card: await withFiles(pc, message.card, {}) } : message,
  )
  return { ...event, messages: await Promise.all(messages) }
}

/** While the PC is away its work goes on: that is news, too. */
async function newsOf(pc: PcPlace, id: string, after: number): Promise<JobNews> {
  try {
    const path = `${jobPath(id)}/events?after=${Number(after) || 0}`
    const news = await askPcJson<JobNews>(pc, path, { within: NEWS_WITHIN_MS })
    return { ...news, events: await Promise.all(news.events.map((event) => withPictures(pc, event))) }
  } catch (error) {
    if (error instanceof PcAway) return { state: 'away', events: [], next: after }
    const { status, message } = error as Error & { status?: number }
    // It has forgotten the run, which can't be asked for later either.
    if (status === 404) return { state: 'gone', events: [{ type: 'error', message }], next: after }
    throw error
  }
}

/** The PC has to know which of its servers it is not to use. */
const withOwnCard = (job: OpenRecord, engines: LocalEngineStore): OpenRecord => {
  const { image, video } = engines.get()
  return { ...job, engines: [...(image ? ['image'] : []), ...(video ? ['video'] : [])] }
}

const sendingOf = (chatKey: unknown) => `request for the PC ${chatKey}`

export function registerRemoteJobs(engines: LocalEngineStore) {
  handle('remote:job.submit', async ({ gone }, job) => {
    const pc = neededPc()
    return runNamed(sendingOf(job.chatKey), (signal) => submit(pc, withOwnCard(job, engines), signal), gone)
  })
  handle('remote:job.stopSending', (_, chatKey) => cancelNamed(sendingOf(chatKey)))
  handle('remote:job.events', async (_, id, after) => {
    const pc = neededPc()
    void lendCard(pc, jobPath(id), engines)
    return newsOf(pc, id, after)
  })
  handle('remote:job.command', async (_, id, body) =>
    askPcJson(neededPc(), `${jobPath(id)}/commands`, { json: body, within: WITHIN_MS }),
  )
  // A page that is loaded anew asks for them again.
  handle('remote:job.fetchVideo', async ({ gone }, id, result) => fetchVideo(neededPc(), id, result, gone))
  handle('remote:job.fetchProject', async ({ gone }, id, result) =>
    fetchProject(neededPc(), id, result, gone),
  )
}
