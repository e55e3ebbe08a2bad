import { rename } from 'node:fs/promises'
import { basename, join, relative } from 'node:path'
import { safeId } from '@/common/analysis'
import type { AssetRecord } from '@/common/project'
import type { Failure } from '@/common/results'
import { failed, isEqualOrUnder, isPlainFileName } from '@/host/ground'
import { calculateChecksum, kindOfFile } from './assetFile'
import { changeIndex, loadIndex } from './assetIndex'
import { keptOf, removedAs } from './gatherMedium'
import { importAsset } from './importAsset'
import { removeMade } from './madeFiles'

/**
 * Gives a medium another file; all that names it goes on as before. What was made of the old file goes with it, unless
 * the new one is the same: the editor would show a film that nobody gets.
 */
export async function relinkMedium(
  projectPath: string,
  mediaId: string,
  source: string,
  isSame: boolean,
  wasOther = false,
): Promise<{ success: true; metadata: AssetRecord } | Failure> {
  if (!isPlainFileName(mediaId)) return failed('Ungültige Medienkennung')
  const { assets } = await loadIndex(projectPath)
  const before = Object.hasOwn(assets, mediaId) ? assets[mediaId] : undefined
  const type = await kindOfFile(source)
  if (before && type !== before.type)
    return failed(`„${basename(source)}“ ist von anderer Art als „${before.filename}“.`)
  const answer = await importAsset(projectPath, source, 'link', {}, mediaId)
  if (!answer.success) return answer

  const { metadata } = answer
  const isInside = !metadata.local_path && isEqualOrUnder(source, projectPath)
  const place = isInside && {
    storage: 'internal' as const,
    local_path: relative(projectPath, source).replaceAll('\\', '/'),
  }
  const isInPlace = before?.local_path && before.local_path === metadata.local_path
  const kept = {
    ...(before && isSame && keptOf(before)),
    // Whoever imports that file again already has it.
    ...(isInPlace && { original_path: before.original_path }),
  }
  // Pictures and levels may be of what lay in its place meanwhile.
  if (isSame && wasOther) await removeMade(projectPath, mediaId, 'drawn')
  if (before && !isSame) {
    // An analysis may have taken hours: whoever goes back to the former file has it again.
    const analysis = join(projectPath, 'analysis', safeId(mediaId))
    await rename(analysis, `${analysis}.${before.size}`).catch(() => {})
    await removeMade(projectPath, mediaId)
    await rename(`${analysis}.${metadata.size}`, analysis).catch(() => {})
    // A new mix is as large as the last one, and other computers would go on with that.
    if (metadata.size === before.size) metadata.checksum ??= await calculateChecksum(source)
  }
  const filename = before?.filename ?? metadata.filename
  const record = await changeIndex(projectPath, (index) => {
    index.assets[mediaId] = { ...metadata, ...place, ...kept, ...removedAs(before), filename }
    return index.assets[mediaId]
  })
  return { success: true, metadata: record }
}
