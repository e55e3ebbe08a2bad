import { mkdir, rename } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { expect, test } from 'vitest'
import { givenProjectsRoot } from '@/tests/fixtures/projectsRoot'
import { createProject, listAllProjects, releaseLock } from '../projectManager'
import { followDisk } from './followDisk'

const place = givenProjectsRoot()

test('a project that was opened from another disk is listed from then on, once', async () => {
  const made = await createProject('Reise')
  if (!made.success) throw new Error(made.error)
  await releaseLock(made.projectPath)
  const brought = join(place.root, '../Platte/Reise')
  await mkdir(join(place.root, '../Platte'), { recursive: true })
  await rename(made.projectPath, brought)
  const listed = async () => (await listAllProjects()).projects.map(({ path }) => basename(path))
  expect(await listed()).toEqual([])
  for (let i = 0; i < 2; i++) {
    await followDisk(brought)
    expect(await listed()).toEqual(['Reise'])
  }
})
