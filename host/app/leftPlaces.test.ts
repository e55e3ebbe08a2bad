import { readdir } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { beforeAll, expect, test } from 'vitest'
import { registerCoverHandlers } from '@/host/covers'
import { runHandler, type Sender } from '@/host/handlers'
import { ffmpegHandler } from '@/host/media'
import { registerMediaHandlers } from '@/host/media-handlers'
import { projectManager, registerProjectHandlers } from '@/host/projects'
import { registerSystemHandlers } from '@/host/system'
import { ffmpeg } from '@/tests/fixtures/keptMedia'
import { givenProjectsRoot } from '@/tests/fixtures/projectsRoot'

const place = givenProjectsRoot()
beforeAll(async () => {
  await ffmpegHandler.initialize()
  registerProjectHandlers(async () => 0)
  registerMediaHandlers()
  registerCoverHandlers()
  registerSystemHandlers({ shell: null, mainWindow: null })
})

const sender = { notify() {}, notifyKey() {}, gone: new AbortController().signal } as Sender
const ask = (message: string, ...args: unknown[]) => runHandler(sender, message, args).catch((error) => error)

const ID = '0f0f0f0f-1111-4222-8333-444444444444'

/** Whatever writes into a project's folder: each may still be at work when that has left its place. */
const WRITERS: Record<string, (project: string, film: string) => unknown[]> = {
  'timeline:save': (project) => [project, { tracks: [], media: [] }, true],
  'timeline:saveText': (project) => [project, { id: 1, from: null, pieces: ['{"tracks":[]}'] }, true],
  'timeline:writeJournal': (project) => [project, { id: 2, from: null, pieces: ['{"entries":[]}'] }],
  'project:setName': (project) => [project, 'Anders'],
  'project:setThumbnail': (project) => [project, `data:image/jpeg;base64,${btoa('cover')}`],
  'project:gatherMedium': (project, film) => [project, ID, film],
  'asset:import': (project, film) => [project, film, 'copy', {}],
  'asset:update': (project) => [project, ID, { removed: true }],
  'asset:relink': (project, film) => [project, ID, film, false],
  'cache:getThumbnail': (project, film) => [project, ID, film, 0],
  'cache:getFilmstrip': (project, film) => [project, ID, film, 1],
  'cache:getWaveform': (project, film) => [project, ID, film],
  'cache:clear': (project) => [project],
  'proxy:generate': (project, film) => [project, ID, film],
  'audio:conform': (project, film) => [ID, film, project],
  'ffmpeg:conformVFR': (project, film) => [film, join(project, 'assets/media/video/a.mp4'), 25],
  'fs:writeFile': (project) => [join(project, 'assets/media/video/a.mp4'), 'film'],
  'fs:copyFile': (project, film) => [film, join(project, 'draft.mp4')],
  'fs:mkdir': (project) => [join(project, 'metadata/run'), { recursive: true }],
}

const leave: Record<string, (project: string) => Promise<unknown>> = {
  'was put into the trash': (project) => projectManager.deleteProject(project, { toTrash: true }),
  'was deleted': (project) => projectManager.deleteProject(project),
  'was moved': (project) => projectManager.moveProjectToFolder(project, null),
  'has a folder with another name now': (project) => projectManager.renameFolder(dirname(project), 'Neu'),
}

test.each(Object.keys(leave))(
  'what still works for a project that %s makes no folder in its place',
  async (way) => {
    const folder = await projectManager.createFolder('Serie')
    const folderPath = folder.success ? folder.folder.path : ''
    const made = await projectManager.createProject('Film', { folderPath })
    const { projectPath } = made as Extract<typeof made, { success: true }>
    const film = join(place.root, '../film.mp4')
    const source = ['-f', 'lavfi', '-i', 'testsrc=s=64x36:d=1', '-f', 'lavfi', '-i', 'sine=d=1']
    ffmpeg(...source, film)

    await projectManager.releaseLock(projectPath)
    expect(await leave[way]!(projectPath)).toMatchObject({ success: true })
    const before = await readdir(place.root, { recursive: true })
    for (const [message, argumentsFor] of Object.entries(WRITERS)) {
      await ask(message, ...argumentsFor(projectPath, film))
      expect(await readdir(place.root, { recursive: true }), message).toEqual(before)
    }
  },
)
