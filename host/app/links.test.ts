import { execFileSync } from 'node:child_process'
import { existsSync } from 'node:fs'
import { mkdir, mkdtemp, readdir, readFile, realpath, rm, symlink, utimes, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { registerCoverHandlers } from '@/host/covers'
import { runHandler, type Sender } from '@/host/handlers'
import { ffmpegHandler } from '@/host/media'
import { registerMediaHandlers } from '@/host/media-handlers'
import { PROJECT_FOLDERS, projectManager, registerProjectHandlers } from '@/host/projects'
import { ffmpeg } from '@/tests/fixtures/keptMedia'

const ID = '0f0f0f0f-1111-4222-8333-444444444444'

/** Some are called like what the program makes, and clears away. */
const FILES = [
  ...['Foto.jpg', '.bashrc', 'sub/Brief.txt', 'a.partial.mp4', 'x.json.tmp.0123456789ab', `${ID}.json`],
  ...['autosave.log', 'errors.log', 'timeline_v1.json', 'timeline_v1.json.bak', 'timeline_2020.json'],
  ...['index.json', 'markers.json', 'proxy-queue.json', 'frame_0000.jpg', 'strip_000.jpg', `${ID}.wav`],
  ...[`${ID}/frame_0000.jpg`, `${ID}/strip_000.jpg`, 'project_cover/frame_0000.jpg', `${ID}_720p30.mp4`],
  ...[`${ID}.9.elsewhere.importing`, `${ID}_display.jpg`, 'media/Urlaub.mp4', 'history/timeline_1.json'],
  ...['thumbnails/a/frame_0000.jpg', 'waveforms/a.json', 'Fotos/2024.jpg', 'color_grading/a.json'],
]

let folder: string
beforeAll(async () => {
  for (const method of ['log', 'warn', 'error'] as const)
    vi.spyOn(console, method).mockImplementation(() => {})
  await ffmpegHandler.initialize()
  // The question is answered as by somebody who doesn't know these folders.
  registerProjectHandlers(async () => 0)
  registerMediaHandlers()
  registerCoverHandlers()
})
beforeEach(async () => {
  folder = await realpath(await mkdtemp(join(tmpdir(), 'zq-links-')))
  vi.stubEnv('ZRQ_USER_DATA', join(folder, 'data'))
  vi.stubEnv('ZRQ_PROJECTS_ROOT', join(folder, 'Projects'))
  projectManager.setBasePath('')
})
afterEach(async () => {
  vi.unstubAllEnvs()
  await rm(folder, { recursive: true })
})

const sender = { notify() {}, notifyKey() {}, gone: new AbortController().signal } as Sender
const ask = async (message: string, ...args: unknown[]) =>
  (await runHandler(sender, message, args)) as { success: boolean; error?: string; projectPath: string }

async function contentOf(place: string): Promise<Record<string, string>> {
  const files = await Promise.all(
    FILES.map(
      async (name) => [name, await readFile(join(place, name), 'latin1').catch(() => 'gone')] as const,
    ),
  )
  return Object.fromEntries(files)
}

test.each([
  ...PROJECT_FOLDERS,
  ...['assets', 'assets/media', 'timeline', 'cache', 'cache/filmstrips', 'metadata', '.cache/conformed'],
])(
  'a project whose %s is a link leaves alone what lies there',
  async (linked) => {
    const theirs = join(folder, 'Theirs')
    for (const name of FILES) {
      await mkdir(dirname(join(theirs, name)), { recursive: true })
      await writeFile(join(theirs, name), `private ${name}`)
      await utimes(join(theirs, name), 1, 1)
    }
    const before = await contentOf(theirs)
    const namesThere = () => readdir(theirs, { recursive: true })
    const names = await namesThere()
    const film = join(folder, 'film.mp4')
    ffmpeg('-f', 'lavfi', '-i', 'testsrc=s=320x180:d=1', film)

    const { projectPath } = await ask('project:create', 'Fremd')
    await ask('project:close')
    await rm(join(projectPath, linked), { recursive: true, force: true })
    await mkdir(dirname(join(projectPath, linked)), { recursive: true })
    await symlink(theirs, join(projectPath, linked))
    await symlink(join(theirs, '.bashrc'), join(projectPath, 'draft_cover.jpg'))
    await writeFile(join(projectPath, 'settings.json'), '{"cache_limit_gb":0}')

    const media = [{ id: ID, type: 'video', name: 'film.mp4', path: film }]

    const answers = [
      await ask('project:open', projectPath),
      await ask('project:gatherMedium', projectPath, ID, film),
      await ask('timeline:save', projectPath, { tracks: [], media }, true),
      await ask('timeline:save', projectPath, { tracks: [], media }, true),
      await ask('asset:relink', projectPath, ID, film, false),
      await ask('project:setThumbnail', projectPath, `data:image/jpeg;base64,${btoa('cover')}`),
    ]

    await ask('cache:getThumbnail', projectPath, ID, film, 0)
    await ask('cache:getFilmstrip', projectPath, ID, film, 1)
    await ask('cache:getWaveform', projectPath, ID, film)
    await ask('project:generateFirstFrameThumbnail', projectPath)
    await ask('cache:clear', projectPath)
    await ask('cache:clear')

    const zip = join(folder, 'Fremd.zip')
    await runHandler(sender, 'project:archive', ['1', { projectPath, targetPath: zip }])

    const packed = execFileSync('unzip', ['-p', zip], { encoding: 'latin1' })
    await ask('project:close')
    await projectManager.sweepPendingDeletes()
    answers.push(await ask('project:delete', projectPath))

    expect(answers.filter(({ success }) => !success)).toEqual([])
    expect(packed).not.toContain('private Foto.jpg')
    expect(packed).not.toContain('private .bashrc')
    expect(existsSync(projectPath)).toBe(false)
    await expect.poll(() => readdir(join(folder, 'Projects'))).toEqual([])
    expect(await contentOf(theirs)).toEqual(before)
    // A cache may be moved to another disk before anything is in it.
    if (!linked.includes('cache')) expect((await namesThere()).sort()).toEqual(names.sort())
  },
  120_000,
)
