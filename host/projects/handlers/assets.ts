import { availableParallelism } from 'node:os'
import { createSerialQueue, failed, tellHost } from '@/host/ground'
import { handleAnswering, stampAction } from '@/host/handlers'
import { importAsset, listAssets, removeAsset, resolveAssetPath, updateAsset } from '../assets/assetRegistry'
import { importBuiltInSound } from '../assets/builtInSounds'
import { assetsOfFile } from '../assets/sameFile'
import { refusalToWrite } from '../opening/currentProject'
import { queueProxyFor } from './prepareMedia'

export function registerAssetHandlers() {
  // Each import probes, copies and reads a whole file: a drop of many must not do that all at once. Small files wait
  // for programs to start, which a few can do beside each other.
  const imports = createSerialQueue(Math.max(2, Math.ceil(availableParallelism() / 2)))

  handleAnswering('asset:import', (_, projectPath, filePath, copyMode, metadata) => {
    stampAction(`asset:import ${String(filePath).slice(-80)}`)
    return imports.enqueue(async () => {
      const refusal = await refusalToWrite(projectPath)
      if (refusal) return failed(refusal)
      const answer = await importAsset(projectPath, filePath, copyMode ?? 'copy', metadata ?? {})
      if (!answer.success) return answer
      tellHost('mediumImported', { projectPath, record: answer.metadata })
      if (answer.metadata.type !== 'video') return answer
      return { ...answer, metadata: await queueProxyFor(projectPath, answer.metadata) }
    })
  })

  handleAnswering(
    'asset:ofFile',
    async (_, projectPath, filePath) => ({ success: true, uuids: await assetsOfFile(projectPath, filePath) }),
    { uuids: [] },
  )

  handleAnswering('sfx:import', async (_, projectPath, fileName) => {
    const refusal = projectPath ? await refusalToWrite(projectPath) : null
    return refusal ? failed(refusal) : importBuiltInSound(projectPath, fileName)
  })

  handleAnswering('asset:update', async (_, projectPath, uuid, updates) => {
    const refusal = await refusalToWrite(projectPath)
    return refusal ? failed(refusal) : updateAsset(projectPath, uuid, updates)
  })
  handleAnswering('asset:remove', async (_, projectPath, uuid, deleteFile) => {
    const refusal = await refusalToWrite(projectPath)
    return refusal ? failed(refusal) : removeAsset(projectPath, uuid, deleteFile ?? false)
  })
  handleAnswering('asset:resolve', (_, projectPath, uuid, useProxy) =>
    resolveAssetPath(projectPath, uuid, useProxy ?? false),
  )
  handleAnswering('asset:list', (_, projectPath, filter) => listAssets(projectPath, filter ?? {}), {
    assets: {},
  })
}
