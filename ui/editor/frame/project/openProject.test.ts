import { expect, test } from 'vitest'
import { type AssetRecord, forgottenAssets } from '@/common/project'
import type { DesktopApi } from '@/host/bridge'
import { loadVersion } from './openProject'

test.each(['empty', 'backup'])(
  'in place of a broken timeline, the state “%s” deletes no film that its clips still showed',
  async (id) => {
    const assets = { m1: { removed: true } as AssetRecord }
    const api = {
      timelineAPI: { load: async () => ({ success: true, timeline: { tracks: [] } }) },
      assetAPI: {
        list: async () => ({ success: true, assets }),
        update: async (_: string, uuid: 'm1', facts: object) =>
          Object.assign(assets[uuid], facts) && { success: true },
      },
    }
    const answer = await loadVersion(api as unknown as DesktopApi, '/p', id)
    if ('error' in answer) throw new Error(answer.error)
    expect(forgottenAssets(assets, answer.timeline)).toEqual([])
  },
)
