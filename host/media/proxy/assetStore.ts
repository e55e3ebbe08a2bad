import { join } from 'node:path'
import type { AssetIndex, AssetRecord } from '@/common/project'
import { readTextFile } from '@/host/ground'

/** What the media toolkit needs of the asset index. The project storage owns it and hands it over. */
interface AssetStore {
  loadIndex(projectPath: string): Promise<AssetIndex>
  updateAsset(projectPath: string, assetUuid: string, updates: Partial<AssetRecord>): Promise<unknown>
}

let store: AssetStore | undefined

export function connectAssetIndex(assets: AssetStore) {
  store = assets
}

export function assetStore(): AssetStore {
  if (!store) throw new Error('No asset index connected')
  return store
}

export const assetSourcePath = (projectPath: string, asset: AssetRecord): string =>
  asset.storage === 'internal' && asset.local_path ? join(projectPath, asset.local_path) : asset.original_path

/** Media that the saved timeline plays; null when nobody knows, so that none is left out. */
export async function usedMediaIds(projectPath: string): Promise<Set<string> | null> {
  try {
    const used = new Set<string>()
    JSON.parse(await readTextFile(join(projectPath, 'timeline', 'timeline_v1.json')), (key, value) => {
      if (key === 'mediaId' && typeof value === 'string') used.add(value)
      return value
    })
    return used
  } catch {
    return null
  }
}
