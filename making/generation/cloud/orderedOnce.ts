import { filterValues, storedJson, storeJson } from '@/common/basics'
import { bytesBetween, type FileOnDisk } from '@/making/world/media'
import { isCancelled, isKeptThere, isUnderWay } from '@/making/world/services'

const STORAGE = 'zerquill_open_clip_jobs'

interface OpenJob {
  id: string
  /** Milliseconds. */
  at: number
}

/** While the storage is full, this page alone knows what was paid for. */
let unstored: Record<string, OpenJob> | null = null

function openJobs(): Record<string, OpenJob> {
  if (unstored) return unstored
  return filterValues(storedJson<Record<string, OpenJob>>(STORAGE) ?? {}, isKeptThere)
}

function keep(request: string, job: OpenJob | null) {
  const { [request]: _, ...others } = openJobs()
  const jobs = job ? { ...others, [request]: job } : others
  unstored = storeJson(STORAGE, jobs) ? null : jobs
}

export interface Order<Result> {
  /** All that makes the same request: the service, the file, the words. */
  request: readonly unknown[]
  /** Answers the job's id. */
  order: () => Promise<string>
  wait: (id: string) => Promise<Result>
  /** Brings the result home and answers whether it is safe there. Until then it can be fetched again. */
  take?: (result: Result) => Promise<boolean>
}

/**
 * Has a service work on something and pays once: after a stop, time-out or restart the same request waits for the job
 * of before.
 */
export async function orderedOnce<Result>({ request, order, wait, take }: Order<Result>): Promise<Result> {
  const name = JSON.stringify(request)
  let id = openJobs()[name]?.id
  if (!id) {
    id = await order()
    keep(name, { id, at: Date.now() })
  }
  const result = await wait(id).catch((error) => {
    if (!isCancelled(error) && !isUnderWay(error)) keep(name, null)
    throw error
  })
  const isSafe = take ? await take(result) : true
  if (isSafe) keep(name, null)
  return result
}

const PIECE_BYTES = 65_536

/** What a file is known by: recordings of one length have one size. */
export async function fileMark(file: Blob | FileOnDisk): Promise<string> {
  const { size } = file
  const starts = [0, (size - PIECE_BYTES) / 2, size - PIECE_BYTES].map((at) => Math.max(0, Math.floor(at)))
  const pieces = new Blob(
    await Promise.all(starts.map((at) => bytesBetween(file, at, Math.min(size, at + PIECE_BYTES)))),
  )
  const hash = new Uint8Array(await crypto.subtle.digest('SHA-256', await pieces.arrayBuffer()))
  return `${size} ${[...hash].join('.')}`
}
