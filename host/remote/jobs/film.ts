import { basename, join } from 'node:path'
import type { OpenRecord } from '@/host/bridge'
import { ensureFolder, isPlainFileName } from '@/host/ground'
import { systemFolder } from '@/host/paths'
import type { PcPlace } from '../place'
import { fetchResult } from './result'

/** Films that are here already, by the job that made them. */
const films = new Map<string, string>()

export const filmOf = (jobId: string) => films.get(jobId)

/** A path of the PC may have its separators. */
const nameIn = (path: string) => basename(path.replaceAll('\\', '/'))

/** Loads a job's film; null when it made none. */
export async function fetchVideo(
  pc: PcPlace,
  id: string,
  { video }: OpenRecord,
  signal?: AbortSignal,
): Promise<string | null> {
  if (typeof video !== 'string' || !video) return null
  const folder = join(systemFolder('userData'), 'from-pc', 'films', isPlainFileName(id) ? id : 'film')
  await ensureFolder(folder)
  const path = join(folder, nameIn(video))
  await fetchResult(pc, `/jobs/${encodeURIComponent(id)}/video`, path, { signal })
  films.set(id, path)
  return path
}
