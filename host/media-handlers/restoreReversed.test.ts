import { existsSync, mkdtempSync, rmSync } from 'node:fs'
import { rename, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { toLocalMediaUrl } from '@/common/media'
import { reverseClip } from '@/host/media'
import { assetRegistry, projectManager, timelineManager } from '@/host/projects'
import { ffmpeg } from '@/tests/fixtures/keptMedia'
import { restoreReversed } from './restoreReversed'

let folder: string
beforeAll(() => {
  folder = mkdtempSync(join(tmpdir(), 'zq-reversed-'))
  vi.stubEnv('ZRQ_USER_DATA', join(folder, 'data'))
  vi.stubEnv('ZRQ_PROJECTS_ROOT', join(folder, 'Projects'))
})
afterAll(() => {
  vi.unstubAllEnvs()
  rmSync(folder, { recursive: true })
})

test.each([
  ['Welle.mp4', []],
  ['Logo.mov', ['-c:v', 'qtrle', '-pix_fmt', 'argb']],
])(
  '%s plays backwards again after somebody has emptied the cache, also where the project was moved to',
  async (name, options) => {
    const source = join(folder, name)
    ffmpeg('-f', 'lavfi', '-i', 'testsrc2=s=64x64:r=10:d=2', ...options, source)
    const made = await projectManager.createProject(name)
    if (!made.success) throw new Error(made.error)
    const { projectPath } = made
    const medium = await assetRegistry.importAsset(projectPath, source)
    if (!medium.success) throw new Error(medium.error)
    const path = join(projectPath, medium.metadata.local_path!)
    const { outputPath } = await reverseClip('a', path, { inSec: 0.5, outSec: 1.5 }, projectPath)
    const clip = {
      id: 'c',
      type: 'video',
      start: 0,
      duration: 1,
      mediaId: medium.uuid,
      isReversed: true,
      reversedMediaPath: outputPath,
      reversedSourceIn: 0.5,
      reversedSourceOut: 1.5,
    } as const
    const tracks = [{ id: 't', name: 'V', type: 'video', clips: [clip] }] as never
    const media = [{ id: medium.uuid, path, url: toLocalMediaUrl(path) }] as never
    await rm(join(projectPath, 'cache'), { recursive: true })
    const isShownBefore = restoreReversed(outputPath)
    await timelineManager.saveTimeline(projectPath, { tracks, media })
    expect(await isShownBefore, 'turned by somebody else in a shared session').toBe(true)

    await rm(join(projectPath, 'cache'), { recursive: true })
    expect(await restoreReversed(join(projectPath, 'cache/reversed/0123_reversed.webm'))).toBe(false)
    const both = [restoreReversed(outputPath), restoreReversed(outputPath)]
    expect(await Promise.all(both)).toEqual([true, true])
    expect(existsSync(outputPath)).toBe(true)

    const moved = `${projectPath} 2`
    await rename(projectPath, moved)
    await rm(join(moved, 'cache'), { recursive: true })
    const there = outputPath.replace(projectPath, moved)
    expect(await restoreReversed(there)).toBe(true)
    expect(existsSync(there)).toBe(true)
  },
)

test('a clip of linked media plays backwards wherever its project came from', async () => {
  const source = join(folder, 'Verlinkt.mp4')
  ffmpeg('-f', 'lavfi', '-i', 'testsrc2=s=64x64:r=10:d=2', source)
  const made = await projectManager.createProject('Von Ada')
  if (!made.success) throw new Error(made.error)
  const { projectPath } = made
  const medium = await assetRegistry.importAsset(projectPath, source, 'link')
  if (!medium.success) throw new Error(medium.error)
  const clip = {
    id: 'c',
    mediaId: medium.uuid,
    isReversed: true,
    reversedMediaPath: '/home/ada/Projects/Film/cache/reversed/0123456789ab_reversed.mp4',
    reversedSourceIn: 0.5,
    reversedSourceOut: 1.5,
  }
  const tracks = [{ id: 't', name: 'V', type: 'video', clips: [{ ...clip, start: 0, duration: 1 }] }] as never
  const media = [{ id: medium.uuid, path: source, url: toLocalMediaUrl(source) }] as never
  await timelineManager.saveTimeline(projectPath, { tracks, media })

  const loaded = await timelineManager.loadTimeline(projectPath)
  if (!loaded.success) throw new Error(loaded.error)
  const copy = loaded.timeline.tracks[0]!.clips[0]!.reversedMediaPath!
  expect(copy).toBe(join(projectPath, 'cache/reversed/0123456789ab_reversed.mp4'))
  expect(await restoreReversed(copy)).toBe(true)
  expect(existsSync(copy)).toBe(true)
})
