import { execFileSync } from 'node:child_process'
import { rmSync } from 'node:fs'
import { mkdir } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { expect, test } from 'vitest'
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
  await releaseLock(projectPath)
  for (const name of PIPES) {
    rmSync(join(projectPath, name), { force: true })
    await mkdir(dirname(join(projectPath, name)), { recursive: true })
    execFileSync('mkfifo', [join(projectPath, name)])
  }
  for (let i = 0; i < 5; i++) expect((await listAllProjects()).projects).toHaveLength(1)
  expect(await openProject(projectPath)).toMatchObject({ success: true })
  expect(await readJournal(projectPath)).toBeNull()
  expect(await importAsset(projectPath, join(projectPath, 'assets/media/video/a.mp4'), 'link')).toMatchObject(
    {
      success: false,
    },
  )
  expect(await autoSave(projectPath, { projectName: 'Weiter' })).toMatchObject({ success: true })
  expect(await loadTimeline(projectPath)).toMatchObject({ timeline: { projectName: 'Weiter' } })
  expect(await copyProject(projectPath, 'Kopie')).toMatchObject({ success: true })
  await archiveProject(projectPath, join(place.root, '../Rohre.zip'))
}, 30_000)
