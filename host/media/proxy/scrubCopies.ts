import { join } from 'node:path'
import { assetNeedsProxy, scrubsFromCopy } from '@/common/media'
import { freeBytes, pathExists } from '@/host/ground'
import { assetSourcePath, assetStore, usedMediaIds } from './assetStore'
import type { ProxyGenerator } from './generator'

/** What a copy takes at most, and what must stay free for the user's own work. */
const BYTES_A_SECOND = 300_000
const LEAST_FREE = 5 * 1024 ** 3

/** Has light copies made of films that play without one, so that scrubbing over them is smooth. */
export async function queueScrubCopies(generator: ProxyGenerator, projectPath: string, onlyUuid?: string) {
  const { assets } = await assetStore().loadIndex(projectPath)
  const used = onlyUuid ? null : await usedMediaIds(projectPath)
  let free = ((await freeBytes(projectPath)) ?? 0) - LEAST_FREE
  for (const [uuid, asset] of Object.entries(assets)) {
    if ((onlyUuid && uuid !== onlyUuid) || (used && !used.has(uuid))) continue
    if (assetNeedsProxy(asset) || !scrubsFromCopy(asset)) continue
    // People delete such copies to get room.
    const copy = asset.proxy_available && asset.proxy_path
    if (copy && (await pathExists(join(projectPath, copy)))) continue
    const source = assetSourcePath(projectPath, asset)
    free -= (asset.duration || 0) * BYTES_A_SECOND
    if (free < 0) return
    if (source && (await pathExists(source))) generator.addToQueue(projectPath, uuid, source, undefined, true)
  }
}
