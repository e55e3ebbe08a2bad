/*
 * Checks which file a follow-up request works on when the project already holds a video from a
 * link. That medium has the attached file's name but another path; the cases vary the request's
 * link and whether the other path still exists.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { projectInMemory } from '@/making/world/projects/testing'
import { filesInProject } from './files'

afterEach(() => vi.unstubAllGlobals())

const LINK = 'https://site/a'
const attached = { name: 'a.mp4', path: '/store/1/a.mp4', size: 5 }

test.each([
  ['the file that the project was cut from', LINK, true, '/store/2/a.mp4'],
  ['its own file when that has gone', LINK, false, '/store/1/a.mp4'],
  ['its own file for another link', 'https://site/b', true, '/store/1/a.mp4'],
])('a request that follows another one takes %s', async (_, url, isThere, path) => {
  const disk = projectInMemory('/projects/film')
  const medium = { id: 'm', type: 'video', name: 'a.mp4', sourceUrl: LINK, originalPath: '/store/2/a.mp4' }
  disk.file().media.push(medium as never)
  vi.stubGlobal('desktopApi', {
    ...disk.api,
    fs: {
      ...disk.api.fs,
      // Answers alike for whatever path is asked. In the third case the file would be found, so
      // the link alone decides against it.
      stat: async () => (isThere ? { success: true, size: 7, isFile: true } : { success: false }),
    },
  })
  const turn = {
    existingProject: { projectPath: '/projects/film' },
    proTargetFiles: [attached],
    uploadNames: ['a.mp4'],
  }
  const [file] = await filesInProject(turn as never, { reference: null, targets: [url] })
  expect(file).toMatchObject({ name: 'a.mp4', path })
})
