import { storedJson, storeJson } from '@/common/basics'
import { createStore } from '@/common/store'
import { globalToast } from '@/ui/shell/toast'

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
  /** Address of the PC that it was given to. */
  pc?: string
}

export const pcNow = () => globalThis.desktopApi?.remote?.config?.baseUrl

export const keptJobs = (): [chatId: string, job: KeptJob][] =>
  Object.entries(storedJson<Record<string, KeptJob>>(KEY) ?? {})

export function keepJob(chatId: string, job: KeptJob | null) {
  const others = keptJobs().filter(([id]) => id !== chatId)
  storeJson(KEY, Object.fromEntries(job ? [...others, [chatId, job]] : others))
}

const LEFT =
  'Ein anderer PC hat noch eine Anfrage von dir. Trage ihn in den Einstellungen unter „KI“ wieder ein und starte Zerquill neu, dann kommt das Ergebnis hierher.'
const isLeft = ([, { pc }]: [string, KeptJob]) => pc !== pcNow()
const forget = () => storeJson(KEY, Object.fromEntries(keptJobs().filter((job) => !isLeft(job))))
let hasTold = false

/** Once a start, whatever chats are shown: this device works against another PC now, or none. */
export function tellLeft() {
  if (hasTold || !keptJobs().some(isLeft)) return
  hasTold = true
  globalToast.warning(LEFT, 0, { label: 'Verzichten', run: forget })
}
