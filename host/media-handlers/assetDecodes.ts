import { join } from 'node:path'
import { createKeyedQueue, createSerialQueue, failed, mayFail, pathExists } from '@/host/ground'
import { cacheManager } from '@/host/media'
import { assetRegistry } from '@/host/projects'

type WaveformAnswer = Awaited<ReturnType<typeof cacheManager.generateWaveform>>

const decodes = createKeyedQueue()

/** One decoder for an asset at a time: a waveform and a filmstrip of one 4K clip would double the memory. */
const withAssetLock = <T>(assetUuid: string | null | undefined, job: () => Promise<T>): Promise<T> =>
  assetUuid ? decodes.enqueue(assetUuid, job) : Promise.resolve().then(job)

/** A ready proxy is decoded many times faster than its source. */
export async function resolveBestInputPath(
  projectPath: string | null | undefined,
  assetUuid: string | null | undefined,
  fallbackPath: string,
): Promise<string> {
  if (!projectPath || !assetUuid) return fallbackPath
  const ready = await mayFail('[IPC] resolveBestInputPath lookup failed:', async () => {
    const { assets } = await assetRegistry.loadIndex(projectPath)
    const record = Object.hasOwn(assets, assetUuid) ? assets[assetUuid] : undefined
    const proxy = record?.proxy_available && record.proxy_path && join(projectPath, record.proxy_path)
    return proxy && (await pathExists(proxy)) ? proxy : null
  })
  return ready ?? fallbackPath
}

const waveforms = createSerialQueue(1)
const activeWaveforms = new Map<string, Promise<WaveformAnswer>>()

/** Answers from the cache at once; otherwise one decode serves everybody who asks for the same asset. */
export async function getWaveform(
  projectPath: string,
  assetUuid: string,
  assetPath: string,
): Promise<WaveformAnswer> {
  const cached = await cacheManager.getCachedWaveform(projectPath, assetUuid)
  if (cached.success) return cached
  const active = assetUuid && activeWaveforms.get(assetUuid)
  if (active) return active

  const job = waveforms.enqueue(() =>
    withAssetLock(assetUuid, async () => {
      try {
        const input = await resolveBestInputPath(projectPath, assetUuid, assetPath)
        return await cacheManager.generateWaveform(projectPath, assetUuid, input)
      } catch (error) {
        console.error('[IPC] Error getting waveform:', error)
        return failed(error)
      }
    }),
  )
  if (!assetUuid) return job
  activeWaveforms.set(assetUuid, job)
  return job.finally(() => activeWaveforms.delete(assetUuid))
}

export async function getFilmstrip(
  projectPath: string,
  assetUuid: string,
  assetPath: string,
  duration: number,
) {
  if (!assetPath) return { ...failed('No asset path provided'), frames: [] }
  const input = await resolveBestInputPath(projectPath, assetUuid, assetPath)
  return withAssetLock(assetUuid, () =>
    cacheManager.generateFilmstrip(projectPath, assetUuid, input, duration),
  )
}
