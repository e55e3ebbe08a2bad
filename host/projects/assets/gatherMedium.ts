import { stat } from 'node:fs/promises'
import type { AssetRecord } from '@/common/project'
import type { Failure } from '@/common/results'
import { createKeyedQueue, failed, isPlainFileName } from '@/host/ground'
import { changeIndex, loadIndex } from './assetIndex'
import { importAsset } from './importAsset'

const KEPT = ['proxy_available', 'proxy_path', 'proxy_size', 'proxy_status', 'needs_proxy', 'thumbnail_count']

/** What was made of a medium, and holds for the same file elsewhere. */
export const keptOf = (record: AssetRecord): Partial<AssetRecord> =>
  Object.fromEntries(KEPT.filter((key) => key in record).map((key) => [key, record[key]]))

/** A removed medium whose clips go on stays out of the list, whichever file it has. */
export const removedAs = (record: AssetRecord | undefined) => (record?.removed ? { removed: true } : {})

const copying = createKeyedQueue()

/** Copies a medium that lies elsewhere into the project; all that names it goes on as before. */
export const gatherMedium = (projectPath: string, mediaId: string, source: string) =>
  copying.enqueue(mediaId, async (): Promise<{ success: true; metadata: AssetRecord } | Failure> => {
    if (!isPlainFileName(mediaId)) return failed('Ungültige Medienkennung')
    // Says which file is gone, and perhaps with which disk.
    await stat(source)
    const { assets } = await loadIndex(projectPath)
    const before = Object.hasOwn(assets, mediaId) ? assets[mediaId] : undefined
    // Whoever gave up on a large file and begins anew may have it by now.
    if (before?.local_path && before.linked_path === source) return { success: true, metadata: before }
    const answer = await importAsset(projectPath, source, 'copy', { ...before }, mediaId)
    if (!answer.success || !before) return answer
    const metadata = await changeIndex(projectPath, (index) => {
      const kept = { ...keptOf(before), ...removedAs(before), linked_path: source }
      index.assets[mediaId] = { ...answer.metadata, ...kept, filename: before.filename }
      return index.assets[mediaId]
    })
    return { success: true, metadata }
  })
