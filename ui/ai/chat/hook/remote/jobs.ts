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
