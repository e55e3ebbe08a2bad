/*
 * Puts named pipes where a project keeps its files and checks that the host still answers. Opening
 * a pipe for reading blocks until somebody writes into it, and Node does its file work on four
 * threads by default, so a few such reads would stall the file work of the whole process. The
 * first test spoils chosen files of a working project, the second each file of one project while
 * another has to stay usable. A hang shows as a timeout, which is why both tests have long limits.
 */
import { execFileSync } from 'node:child_process'
import { rmSync } from 'node:fs'
import { mkdir, readdir } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { expect, test } from 'vitest'
import { warmIntraFromNowOn } from '@/host/export'
import { tellHost } from '@/host/ground'
import { missingFrom } from '@/host/media'
import { givenProjectsRoot } from '@/tests/fixtures/projectsRoot'
import { archiveProject } from './archive/archive'
import { importAsset } from './assets/importAsset'
import { copyProject, createProject, listAllProjects, openProject, releaseLock } from './projectManager'
import { readJournal } from './timeline/journal'
import { autoSave, loadTimeline } from './timeline/timelineManager'

const place = givenProjectsRoot()

/** Whatever opens one waits for ever; four of them would stop every other file too. */
const PIPES = [
  ...['draft_cover.jpg', '.zq_duz_origin.json', 'timeline/unsaved.json', 'timeline/history/timeline_1.json'],
  ...['assets/index.json.bak', 'assets/media/video/a.mp4', 'cache/thumbnails/project_cover/frame_0000.jpg'],
  ...['cache/proxy-queue.json', 'logs/autosave.log', 'settings.json', 'project.json.bak'],
]

test('pipes in the folder of a healthy project stop nothing', async () => {
  const made = await createProject('Rohre')
  if (!made.success) throw new Error(made.error)
  const { projectPath } = made
  // createProject leaves the new project locked by this process.
  await releaseLock(projectPath)
  for (const name of PIPES) {
    // mkfifo fails on a path that exists, so the regular file has to go first.
    rmSync(join(projectPath, name), { force: true })
    await mkdir(dirname(join(projectPath, name)), { recursive: true })
    execFileSync('mkfifo', [join(projectPath, name)])
  }
  // Five rounds are more than the four default threads: even one blocked read in each would use
  // them up.
  for (let i = 0; i < 5; i++) expect((await listAllProjects()).projects).toHaveLength(1)
  expect(await openProject(projectPath)).toMatchObject({ success: true })
  expect(await readJournal(projectPath)).toBeNull()
  expect(await importAsset(projectPath, join(projectPath, 'assets/media/video/a.mp4'), 'link')).toMatchObject(
    {
      success: false,
    },
  )
  // Has to succeed although unsaved.json, the history file and the log are pipes.
  expect(await autoSave(projectPath, { projectName: 'Weiter' })).toMatchObject({ success: true })
  expect(await loadTimeline(projectPath)).toMatchObject({ timeline: { projectName: 'Weiter' } })
  expect(await copyProject(projectPath, 'Kopie')).toMatchObject({ success: true })
  // Nothing is expected of the result; it is enough that the call ends within the time limit.
  await archiveProject(projectPath, join(place.root, '../Rohre.zip'))
}, 30_000)

/**
 * These are not in a new project; the test adds them as pipes under the endings of common media.
 */
const PICTURES = ['png', 'jpg', 'heic', 'svg', 'gif', 'webp', 'mp4', 'wav'].map(
  (end) => `assets/media/image/a.${end}`,
)

test('a project that is nothing but pipes stops no other one, however often it is opened', async () => {
  warmIntraFromNowOn()
  const [made, other] = [await createProject('Nur Rohre'), await createProject('Heil')]
  if (!made.success || !other.success) throw new Error('not made')
  await releaseLock(made.projectPath)
  // The listing is complete before the first file is replaced, so no pipe gets into it.
  const entries = await readdir(made.projectPath, { recursive: true, withFileTypes: true })
  const files = entries
    .filter((entry) => entry.isFile())
    .map(({ parentPath, name }) => join(parentPath, name))
  for (const path of [...files, ...PICTURES.map((name) => join(made.projectPath, name))]) {
    rmSync(path, { force: true })
    await mkdir(dirname(path), { recursive: true })
    execFileSync('mkfifo', [path])
  }
  for (let i = 0; i < 10; i++) {
    await openProject(made.projectPath)
    // Whoever listens for opened projects starts work on this one too, whatever openProject has
    // answered.
    tellHost('projectOpened', { projectPath: made.projectPath, readOnly: false })
    for (const name of PICTURES) {
      const path = join(made.projectPath, name)
      // A pipe must be refused by its kind, before anybody tries to read from it.
      await expect(missingFrom(path)).rejects.toThrow('ist keine Datei')
      expect(await importAsset(made.projectPath, path, 'copy')).toMatchObject({ success: false })
    }
  }
  // The real check: file work for the other project still gets through after ten rounds.
  expect(await autoSave(other.projectPath, { projectName: 'Weiter' })).toMatchObject({ success: true })
}, 60_000)
