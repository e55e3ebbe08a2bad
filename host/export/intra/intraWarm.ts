import { basename, join } from 'node:path'
import type { AssetIndex, AssetRecord } from '@/common/project'
import { createSerialQueue, messageOf, onHostEvent, readTextFile } from '@/host/ground'
import { assetSourcePath, resolveFfmpegPath } from '@/host/media'
import { systemFolder } from '@/host/paths'
import { CACHE_CAP_BYTES, ensureIntraProxy, learnFromRecord, needsIntraProxy } from './intraProxy'
import { expectedBytes, hasRoomFor } from './room'

const WARM_THREADS = 4

export const intraCacheDir = () => join(systemFolder('userData'), 'export-intra-cache')

interface WarmerOptions {
  cacheDir: string
  ffmpeg: string
  log?: (message: string) => void
}

/** Makes files for exports ahead of them, one at a time, so that the first export need not wait. */
function createIntraWarmer({ cacheDir, ffmpeg, log = logWarming }: WarmerOptions) {
  const queue = createSerialQueue(1)
  const known = new Set<string>()

  const enqueue = async (source: string, facts: AssetRecord): Promise<string | null> => {
    if (!source || known.has(source)) return null
    known.add(source)
    return queue
      .enqueue(async () => {
        await learnFromRecord(source, facts)
        if (!(await needsIntraProxy(source))) return null
        if (await hasRoomFor(expectedBytes(facts), cacheDir, CACHE_CAP_BYTES))
          return ensureIntraProxy(source, { cacheDir, ffmpeg, log, threads: WARM_THREADS })
        log(`no room ahead of an export: ${basename(source)}`)
        return null
      })
      .catch((error) => {
        log(`warm failed for ${basename(source)}: ${messageOf(error)}`)
        return null
      })
      .finally(() => known.delete(source))
  }

  return {
    enqueue,
    async warmProject(projectPath: string): Promise<Promise<string | null>[]> {
      const index = await readTextFile(join(projectPath, 'assets', 'index.json'))
        .then((text): Partial<AssetIndex> => JSON.parse(text))
        .catch(() => ({}) as Partial<AssetIndex>)
      return Object.values(index.assets ?? {})
        .filter(({ type }) => type === 'video')
        .map((asset) => enqueue(assetSourcePath(projectPath, asset), asset))
    },
    get pending() {
      return queue.size
    },
  }
}

const logWarming = (message: string) => console.log(`[intra-warm] ${message}`)

let warmer: ReturnType<typeof createIntraWarmer> | undefined
const theWarmer = () =>
  (warmer ??= createIntraWarmer({ cacheDir: intraCacheDir(), ffmpeg: resolveFfmpegPath() }))

/** Makes what exports will need as soon as a medium is there. */
export function warmIntraFromNowOn() {
  onHostEvent('projectOpened', ({ projectPath, readOnly }) => {
    if (!readOnly) void theWarmer().warmProject(projectPath)
  })
  onHostEvent('mediumImported', ({ projectPath, record }) => {
    if (record.type === 'video') void theWarmer().enqueue(assetSourcePath(projectPath, record), record)
  })
}
