import { expect, test, vi } from 'vitest'
import { findGraphicProject } from './project'

const project = (id: string, path: string, projectType = 'graphic') => ({ id, path, projectType })

test.each([
  ['moved into a folder', [project('a', '/p/Serie/Logo')], 'a', '/p/Serie/Logo'],
  ['moved, and another one in its place', [project('b', '/p/Logo'), project('a', '/p/Alt')], 'a', '/p/Alt'],
  ['deleted, and another one in its place', [project('b', '/p/Logo')], 'a', null],
  ['moved, of an older clip', [project('a', '/p/Serie/Logo')], undefined, '/p/Serie/Logo'],
  [
    'moved, of an older clip, two alike',
    [project('a', '/p/1/Logo'), project('b', '/p/2/Logo')],
    undefined,
    null,
  ],
  ['moved, of an older clip, a film alike', [project('a', '/p/Serie/Logo', 'video')], undefined, null],
])('the project of a graphic is found: %s', async (_, projects, graphicProjectId, found) => {
  vi.stubGlobal('desktopApi', {
    projectAPI: { listAll: async () => ({ success: true, projects }) },
    fs: { exists: async () => ({ success: true, exists: false }) },
  })
  expect(await findGraphicProject({ graphicProjectId, graphicProjectPath: '/p/Logo' })).toBe(found)
})
