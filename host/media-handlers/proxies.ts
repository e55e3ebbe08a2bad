import { join } from 'node:path'
import { onHostEvent } from '@/host/ground'
import { handleAnswering, notifyPages, stampAction } from '@/host/handlers'
import { proxyGenerator } from '@/host/media'
import { handleWriting } from '@/host/projects'

export function registerProxyHandlers() {
  handleWriting('proxy:generate', (projectPath, assetUuid, assetPath, profile) => {
    stampAction(`proxy:generate ${String(assetUuid).slice(0, 12)}`)
    return proxyGenerator.addToQueue(projectPath, assetUuid, assetPath, profile ?? '720p')
  })
  handleAnswering('proxy:cancel', (_, jobId) => {
    proxyGenerator.cancel(jobId)
    return { success: true as const }
  })
  handleWriting('proxy:delete', (projectPath, uuid) => proxyGenerator.deleteProxy(projectPath, uuid))
  handleAnswering(
    'proxy:getQueue',
    () => ({ success: true as const, queue: proxyGenerator.queue.map((job) => ({ ...job })) }),
    { queue: [] },
  )

  onHostEvent('projectLeaves', ({ path }) => proxyGenerator.forget(path))
  proxyGenerator.on('progress', (progress) => notifyPages('proxy:progress', progress))
  proxyGenerator.on('job-completed', ({ id, assetUuid, projectPath, result }) => {
    const proxyPath = result?.proxyPath ?? null
    notifyPages('proxy:completed', {
      assetUuid,
      proxyPath,
      // Pages open the copy without knowing which project the job was for.
      absProxyPath: proxyPath && projectPath ? join(projectPath, proxyPath) : null,
      jobId: id,
    })
  })
  proxyGenerator.on('job-failed', ({ id, assetUuid, error }) =>
    notifyPages('proxy:failed', { assetUuid, error: error || 'Unknown error', jobId: id }),
  )
}
