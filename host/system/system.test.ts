/*
 * Checks what pages may do with files: which temporary ones they may delete, how their data is
 * written, where cached frames lie and what a late write does to a deleted project. Write requests
 * go through runHandler, so failures come back as answers with success false instead of being
 * thrown.
 */
import { access, readFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { runHandler } from '@/host/handlers'
import { projectManager, registerProjectHandlers } from '@/host/projects'
import { givenProjectsRoot } from '@/tests/fixtures/projectsRoot'
import { isAppTempFile, registerFileHandlers, toFileData } from './files'
import { framePath } from './frameCache'

givenProjectsRoot()

// With /tmp as the temporary folder, join folds the fourth path to /zq-clip.mp4, which lies above
// it despite its matching name.
test.each([
  [join(tmpdir(), 'zq-clip.mp4'), true],
  [join(tmpdir(), 'clip.mp4'), false],
  [join(tmpdir(), 'zq-ordner', 'zq-clip.mp4'), false],
  [join(tmpdir(), 'zq-x', '..', '..', 'zq-clip.mp4'), false],
  [undefined, false],
])('a page may delete %s: %s', (path, allowed) => expect(isAppTempFile(path)).toBe(allowed))

test('text is written as text, lists of numbers as bytes', () => {
  expect(toFileData('ä')).toBe('ä')
  expect([...(toFileData([1, 255]) as Uint8Array)]).toEqual([1, 255])
  // Spreading compares the bytes alone, whatever kind of array holds them.
  expect([...(toFileData(new Uint8Array([3]).buffer) as Uint8Array)]).toEqual([3])
})

test('a file that is too large for one message is written in several, and goes where one of them fails', async () => {
  registerFileHandlers()
  // The process id keeps runs at the same time from sharing the file.
  const path = join(tmpdir(), `zq-pieces-${process.pid}.wav`)
  // The value after the data asks for appending: 'one ' replaces 'old', then 'two' with true is
  // added, which leaves 'one two'.
  const write = (...data: unknown[]) => runHandler({} as never, 'fs:writeFile', [path, ...data])
  for (const data of [['old'], ['one '], ['two', true]])
    expect(await write(...data)).toEqual({ success: true })
  expect(await readFile(path, 'utf8')).toBe('one two')
  // An object is no writable content. The pieces written before must go too, or half a file would
  // look finished.
  expect(await write({}, true)).toMatchObject({ success: false })
  await expect(access(path)).rejects.toThrow('ENOENT')
})

test('a frame lies directly in the frame cache', () => {
  expect(framePath('clip', 12)).toMatch(/cache\/frames\/clip_12\.jpg$/)
  for (const id of ['../clip', 'a/b']) expect(() => framePath(id, 1)).toThrow('Invalid frame name')
})

test.each([false, true])(
  'what is finished after its project was deleted makes no folder in its place (in a folder: %s)',
  async (isInFolder) => {
    registerProjectHandlers(async () => 0)
    registerFileHandlers()
    const folder = isInFolder ? await projectManager.createFolder('Serie') : null
    const folderPath = folder?.success ? folder.folder.path : undefined
    const project = await projectManager.createProject('Film', { folderPath })
    if (!project.success) throw new Error(project.error)
    const { projectPath } = project
    const write = () =>
      runHandler({} as never, 'fs:writeFile', [join(projectPath, 'assets/media/new/a.mp4'), 'film'])
    expect(await write()).toEqual({ success: true })
    await projectManager.deleteProject(projectPath, { toTrash: true })
    // The answer names the project whose folder is gone.
    expect(await write()).toMatchObject({ success: false, error: expect.stringContaining('Film') })
    // Getting the same path again shows that the late write left nothing there to hold the name.
    expect(await projectManager.createProject('Film', { folderPath })).toMatchObject({ projectPath })
  },
)
