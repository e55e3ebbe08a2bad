import { orThrow } from '@/common/results'
import { desktop } from '@/host/bridge'
import { importStockAsset, searchJamendoTracks } from '@/making/stock'
import { world } from '@/making/world'
import type { MusicDeps } from './bed'
import type { RankMusic } from './types'

/** The music library, the project and what measures sounds; ranking needs a gateway, which the caller has. */
export const realMusicDeps = (more: { rankMusic?: RankMusic; signal?: AbortSignal } = {}): MusicDeps => ({
  searchJamendoTracks,
  importStockAsset,
  lengthOf: async (address) => (await world.media.read(address, 'audio'))?.duration ?? 0,
  removeAsset: (projectPath, id) => desktop().assetAPI.remove(projectPath, id, true),
  async measureLufs(path, stretch) {
    return orThrow(await desktop().ffmpeg.measureLoudness(path, stretch)).lufs
  },
  ...more,
})
