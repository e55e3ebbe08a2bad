/*
 * Checks what happens when a project's timeline can't be read: which saved versions are offered,
 * and that loading one in its place costs no media. The desktop API is a small object with just
 * the calls these tests need.
 */
import { expect, test } from 'vitest'
import { type AssetRecord, forgottenAssets } from '@/common/project'
import type { DesktopApi } from '@/host/bridge'
import { loadVersion, openProject } from './openProject'

test.each(['empty', 'backup'])(
  'in place of a broken timeline, the state “%s” deletes no film that its clips still showed',
  async (id) => {
    const assets = { m1: { removed: true } as AssetRecord }
    const api = {
      timelineAPI: { load: async () => ({ success: true, timeline: { tracks: [] } }) },
      assetAPI: {
        list: async () => ({ success: true, assets }),
        // Writes into the same record that the test holds, so the check below sees whatever
        // `loadVersion` changed. `Object.assign` returns an object, which is truthy, so the answer
        // is the success.
        update: async (_: string, uuid: 'm1', facts: object) =>
          Object.assign(assets[uuid], facts) && { success: true },
      },
    }
    const answer = await loadVersion(api as unknown as DesktopApi, '/p', id)
    if ('error' in answer) throw new Error(answer.error)
    // The film is marked as removed and the stored timeline has no tracks that could show it; even
    // so it must not count as forgotten.
    expect(forgottenAssets(assets, answer.timeline)).toEqual([])
  },
)

test('in place of a timeline that is cut off, what was saved last is offered first', async () => {
  const newest = 'timeline_2026-05-04T10-20-30-400Z'
  const api = {
    projectAPI: { open: async () => ({ success: true, projectPath: '/p', manifest: {} }) },
    timelineAPI: {
      // A call without an id asks for the project's own timeline and fails here; a named version
      // loads.
      load: async (_: string, id = 'remains') =>
        id === 'remains' ? { success: false, error: 'abgeschnitten' } : { success: true },
    },
    fs: { listDir: async () => ({ entries: ['timeline_2026-05-04T10-15-30-400Z.json', `${newest}.json`] }) },
  }
  // The listing gives the older file first, five minutes before the other, so the newest can lead
  // only if the versions are sorted. Its id is the file name without the extension.
  const opened = await openProject(api as unknown as DesktopApi, '/p')
  expect(opened).toMatchObject({
    kind: 'unreadable',
    versions: expect.toSatisfy(([{ id }]) => id === newest),
  })
})
