/*
 * Follows a project that is made aside, out of sight, until it is settled or swept away. Settling
 * moves its folder to a free visible name and makes its saved paths fit the new place. The sweep
 * goes by the process id in the folder's name, so it can tell leftovers from work still under way.
 */
import { readdir, readFile, rename, writeFile } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { expect, test } from 'vitest'
import { toLocalMediaUrl } from '@/common/media'
import { givenProjectsRoot } from '@/tests/fixtures/projectsRoot'
import { createProject, listAllProjects, settleProject, sweepPendingDeletes } from '../projectManager'
import { saveTimeline } from '../timeline/timelineManager'

const place = givenProjectsRoot()
const listed = async () => (await listAllProjects()).projects.map(({ path }) => basename(path))

async function makeAside() {
  const made = await createProject('Reel', { aside: true })
  if (!made.success) throw new Error(made.error)
  return made.projectPath
}

test('a project that is still being fetched is seen by nobody, and then stands where its clips look for media', async () => {
  const path = await makeAside()
  const asset = { uuid: 'a', type: 'video', filename: 'a.mp4', local_path: 'assets/media/a.mp4', size: 5 }
  await writeFile(join(path, 'assets/index.json'), JSON.stringify({ version: '1', assets: { a: asset } }))
  const file = join(path, asset.local_path)
  // The timeline holds absolute paths into the aside folder, which lead nowhere once that folder
  // is renamed.
  await saveTimeline(path, { media: [{ id: 'a', path: file, url: toLocalMediaUrl(file) }] } as never)
  expect(await listed()).toEqual([])
  // Takes the plain name in the meantime, so settling has to choose "Reel (2)".
  await createProject('Reel')
  expect(await settleProject(path)).toMatchObject({
    success: true,
    projectPath: join(place.root, 'Reel (2)'),
  })
  expect((await listed()).sort()).toEqual(['Reel', 'Reel (2)'])
  expect(await readFile(join(place.root, 'Reel (2)/timeline/timeline_v1.json'), 'utf8')).toContain(
    join(place.root, 'Reel (2)', asset.local_path),
  )
  // An already visible project cannot be settled once more.
  expect(await settleProject(join(place.root, 'Reel'))).toMatchObject({ success: false })
})

test('what an end of the application has left of one is gone with the next start', async () => {
  const path = await makeAside()
  // Of a process that runs no more.
  const abandoned = join(place.root, basename(path).replace(`.${process.pid}.`, `.${2 ** 22 + 1}.`))
  await rename(path, abandoned)
  // This one carries the id of the running process, so the sweep has to spare it.
  const running = await makeAside()
  await sweepPendingDeletes()
  expect(await readdir(place.root)).toEqual([basename(running)])
})
