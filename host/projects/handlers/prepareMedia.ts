import { assetNeedsProxy } from '@/common/media'
import type { AssetRecord } from '@/common/project'
import { mayFail, messageOf } from '@/host/ground'
import { assetSourcePath, proxyGenerator, queueScrubCopies } from '@/host/media'
import { updateAsset } from '../assets/assetRegistry'

/** After an open: brings back the proxies that were being made, then adds those that are missing. */
export async function prepareMedia(projectPath: string): Promise<void> {
  await mayFail('[AutoProxy] hydrate failed:', async () => {
    const { restored } = await proxyGenerator.hydrateQueueFromDisk(projectPath)
    if (restored > 0) console.log(`[AutoProxy] restored ${restored} pending proxy job(s)`)
  })
  await mayFail('[AutoProxy] missing-proxy sweep failed:', () =>
    proxyGenerator.queueMissingProxies(projectPath),
  )
  await copyForScrubbing(projectPath)
}

const copyForScrubbing = (projectPath: string, uuid?: string) =>
  queueScrubCopies(proxyGenerator, projectPath, uuid).catch((error) =>
    console.warn('[AutoProxy] copies for scrubbing failed:', messageOf(error)),
  )

/** Gives a heavy video a light copy for the preview; the page learns of it before the copy is ready. */
export async function queueProxyFor(projectPath: string, record: AssetRecord): Promise<AssetRecord> {
  if (!assetNeedsProxy(record)) {
    void copyForScrubbing(projectPath, record.uuid)
    return record
  }
  try {
    const flags = { needs_proxy: true, proxy_status: 'pending' }
    const updated = await updateAsset(projectPath, record.uuid, flags)
    if (!updated.success) throw new Error(updated.error)
    const source = assetSourcePath(projectPath, record)
    const queued = proxyGenerator.addToQueue(projectPath, record.uuid, source)
    if (queued.success) console.log(`[AutoProxy] queued 720p for ${record.uuid}: job ${queued.jobId}`)
    else console.warn('[AutoProxy] enqueue failed:', queued.error)
    return { ...record, ...flags }
  } catch (error) {
    console.warn('[AutoProxy] evaluation failed:', messageOf(error))
    return record
  }
}
