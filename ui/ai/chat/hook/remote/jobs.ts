import { storedJson } from '@/common/basics'
import { createStore } from '@/common/store'

/** A request that the PC carries out for one chat of this device. */
interface PcJob {
  /** Known once the PC has it. */
  id: string | null
  stop: AbortController
}

/** By chat, whichever screen shows it. */
export const pcJobs = createStore<ReadonlyMap<string, PcJob>>(new Map())

export const pcJobOf = (chatId: string): PcJob | undefined => pcJobs.get().get(chatId)

export function setPcJob(chatId: string, job: PcJob | null) {
  const next = new Map(pcJobs.get())
  if (job) next.set(chatId, job)
  else next.delete(chatId)
  pcJobs.set(next)
}

const KEY = 'zq_remote_jobs'

/** What a page has to know to follow a request on the PC after it was loaded anew. */
interface KeptJob {
  id: string
  requestId: string
}

export const keptJobs = (): [chatId: string, job: KeptJob][] =>
  Object.entries(storedJson<Record<string, KeptJob>>(KEY) ?? {})

export function keepJob(chatId: string, job: KeptJob | null) {
  const others = keptJobs().filter(([id]) => id !== chatId)
  localStorage.setItem(KEY, JSON.stringify(Object.fromEntries(job ? [...others, [chatId, job]] : others)))
}
