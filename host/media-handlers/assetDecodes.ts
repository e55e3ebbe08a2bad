import { join } from 'node:path'
import { createKeyedQueue, createSerialQueue, createSharedWork, mayFail, pathExists } from '@/host/ground'
import { cacheManager } from '@/host/media'
import { assetRegistry, exchangesOf, removeMade } from '@/host/projects'

const decodes = createKeyedQueue()

/** A ready proxy is decoded many times faster than its source. */
export async function resolveBestInputPath(
  projectPath: string,
  assetUuid: string,
  fallbackPath: string,
): Promise<string> {
  const ready = await mayFail('[IPC] resolveBestInputPath lookup failed:', async () => {
    const { assets } = await assetRegistry.loadIndex(projectPath)
    const record = Object.hasOwn(assets, assetUuid) ? assets[assetUuid] : undefined
    const proxy = record?.proxy_available && record.proxy_path && join(projectPath, record.proxy_path)
    return proxy && (await pathExists(proxy)) ? proxy : null
  })
  return ready ?? fallbackPath
}

/**
 * One decoder for an asset at a time: a waveform and a filmstrip of one 4K clip would double the memory. What was still
 * read of its former file doesn't stay.
 */
const withAssetLock = <T>(
  [projectPath, assetUuid, assetPath]: [string, string, string],
  make: (input: string) => Promise<T>,
  file = exchangesOf(assetUuid),
) =>
  decodes.enqueue(assetUuid, async () => {
    const made = await make(await resolveBestInputPath(projectPath, assetUuid, assetPath))
    if (exchangesOf(assetUuid) !== file) await removeMade(projectPath, assetUuid, 'late')
    return made
  })

const waveforms = createSerialQueue(1)
const sharedWaveforms = createSharedWork<Awaited<ReturnType<typeof cacheManager.generateWaveform>>, never>()

/** Answers from the cache at once; otherwise one decode serves everybody who asks for the same asset. */
export async function getWaveform(...asset: [projectPath: string, assetUuid: string, assetPath: string]) {
  const [projectPath, assetUuid] = asset
  const file = exchangesOf(assetUuid)
  const cached = await cacheManager.getCachedWaveform(projectPath, assetUuid)
  if (cached.success) return cached
  const make = (input: string) => cacheManager.generateWaveform(projectPath, assetUuid, input)
  return sharedWaveforms(`${assetUuid}\n${file}`, () =>
    waveforms.enqueue(() => withAssetLock(asset, make, file)),
  )
}

export async function getFilmstrip(
  projectPath: string,
  assetUuid: string,
  assetPath: string,
  duration: number,
) {
  if (!assetPath) throw new Error('No asset path provided')
  return withAssetLock([projectPath, assetUuid, assetPath], (input) =>
    cacheManager.generateFilmstrip(projectPath, assetUuid, input, duration),
  )
}
