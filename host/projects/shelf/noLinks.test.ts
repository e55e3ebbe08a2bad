import { mkdir, readdir, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { pathExists } from '@/host/ground'
import { givenProjectsRoot } from '@/tests/fixtures/projectsRoot'
import {
  copyProject,
  createProject,
  deleteProject,
  listAllProjects,
  listTrashedProjects,
  purgeTrash,
  releaseLock,
  restoreTrashedProject,
} from '../projectManager'

// As exFAT and FAT answer, which most external disks have.
vi.mock('node:fs/promises', async (original) => ({
  ...(await original<typeof import('node:fs/promises')>()),
  symlink: () => Promise.reject(Object.assign(new Error('EPERM: symlink'), { code: 'EPERM' })),
}))
vi.mock('node:fs', async (original) => {
  const fs = await original<typeof import('node:fs')>()
  const createWriteStream: typeof fs.createWriteStream = (path, options) =>
    fs.createWriteStream(/[:?]/.test(String(path)) ? '/nirgends/x' : path, options)
  return { ...fs, createWriteStream }
})

const place = givenProjectsRoot()
const listed = async () => (await listAllProjects()).projects.map(({ name }) => name).sort()

test('where the projects folder takes no links, what was saved elsewhere is listed, deleted and restored', async () => {
  const made = await createProject('Film')
  if (!made.success) throw new Error(made.error)
  await releaseLock(made.projectPath)
  const stick = join(place.root, '../Stick')
  await mkdir(stick)
  const saved = join(stick, 'Kopie')
  await writeFile(join(made.projectPath, 'Teil 1: Wohin?.mp4'), 'film')
  await copyProject(made.projectPath, 'Kopie', { place: saved })
  expect(await listed()).toEqual(['Film', 'Kopie'])
  expect(await readdir(saved)).toContain('Teil 1- Wohin-.mp4')

  const trash = async () => {
    expect(await deleteProject(saved, { toTrash: true })).toMatchObject({ success: true })
    expect(await listed()).toEqual(['Film'])
    return (await listTrashedProjects()).projects[0]!.entryName
  }
  expect(await restoreTrashedProject(await trash())).toMatchObject({ success: true, projectPath: saved })
  expect(await listed()).toEqual(['Film', 'Kopie'])
  await trash()
  expect(await purgeTrash()).toMatchObject({ removed: 1 })
  expect(await pathExists(saved)).toBe(false)
})
