import { availableParallelism } from 'node:os'
import type { AssetRecord } from '@/common/project'
import { createSerialQueue, tellHost } from '@/host/ground'
import { handleAnswering, stampAction } from '@/host/handlers'
import { isMarkedFile, markFile } from '@/host/media'
import { importAsset, listAssets, removeAsset, resolveAssetPath, updateAsset } from '../assets/assetRegistry'
import { importBuiltInSound } from '../assets/builtInSounds'
import { relinkMedium } from '../assets/relinkMedium'
import { assetsOfFile } from '../assets/sameFile'
import { refusalToWrite } from '../opening/currentProject'
import { queueProxyFor } from './prepareMedia'
import { handleWriting } from './writing'

/** Has everything made that the editor and films need of a new file. */
async function prepared(projectPath: string, record: AssetRecord): Promise<AssetRecord> {
  tellHost('mediumImported', { projectPath, record })
  return record.type === 'video' && !record.proxy_available ? queueProxyFor(projectPath, record) : record
}

export function registerAssetHandlers() {
  // Each import probes, copies and reads a whole file: a drop of many must not do that all at once. Small files wait
  // for programs to start, which a few can do beside each other.
  const imports = createSerialQueue(Math.max(2, Math.ceil(availableParallelism() / 2)))

  handleAnswering('asset:import', (_, projectPath, filePath, copyMode, metadata) => {
    stampAction(`asset:import ${String(filePath).slice(-80)}`)
    return imports.enqueue(async () => {
      const refusal = await refusalToWrite(projectPath)
      if (refusal) return refusal
      const answer = await importAsset(projectPath, filePath, copyMode ?? 'copy', metadata ?? {})
      if (!answer.success) return answer
      return { ...answer, metadata: await prepared(projectPath, answer.metadata) }
    })
  })

  // Nothing is copied, so it need not wait for imports.
  const relinks = createSerialQueue(4)
  handleAnswering('asset:relink', (_, projectPath, ...medium) =>
    relinks.enqueue(async () => {
      const refusal = await refusalToWrite(projectPath)
      if (refusal) return refusal
      const answer = await relinkMedium(projectPath, ...medium)
      return answer.success ? { ...answer, metadata: await prepared(projectPath, answer.metadata) } : answer
    }),
  )

  handleAnswering(
    'asset:ofFile',
    async (_, projectPath, filePath) => ({ success: true, uuids: await assetsOfFile(projectPath, filePath) }),
    { uuids: [] },
  )

  handleAnswering('asset:look', async (_, filePath, known) => {
    const isSame = known && (await isMarkedFile(filePath, known))
    return { success: true, mark: isSame ? known : await markFile(filePath), isOther: isSame === false }
  })

  handleWriting('sfx:import', (projectPath, fileName) => importBuiltInSound(projectPath, fileName))
  handleWriting('asset:update', updateAsset)
  handleWriting('asset:remove', removeAsset)
  handleAnswering('asset:resolve', (_, projectPath, uuid, useProxy) =>
    resolveAssetPath(projectPath, uuid, useProxy ?? false),
  )
  handleAnswering('asset:list', (_, projectPath, filter) => listAssets(projectPath, filter ?? {}), {
    assets: {},
  })
}
