import { join } from 'node:path'
import { failed, onHostEvent } from '@/host/ground'
import { handleAnswering, notifyPages, stampAction } from '@/host/handlers'
import { proxyGenerator } from '@/host/media'
import { refusalToWrite } from '@/host/projects'

export function registerProxyHandlers() {
  handleAnswering('proxy:generate', async (_, projectPath, assetUuid, assetPath, profile) => {
    stampAction(`proxy:generate ${String(assetUuid).slice(0, 12)}`)
    const refusal = projectPath ? await refusalToWrite(projectPath) : null
    if (refusal) return failed(refusal)
    return proxyGenerator.addToQueue(projectPath, assetUuid, assetPath, profile ?? '720p')
  })
  handleAnswering('proxy:cancel', (_, jobId) => {
    proxyGenerator.cancel(jobId)
    return { success: true as const }
  })
  handleAnswering('proxy:delete', async (_, projectPath, assetUuid) => {
    const refusal = await refusalToWrite(projectPath)
    return refusal ? failed(refusal) : proxyGenerator.deleteProxy(projectPath, assetUuid)
  })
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
