import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { givenProjectsRoot } from '@/tests/fixtures/projectsRoot'
import { createProject, listAllProjects, setBasePath } from '../projectManager'

const place = givenProjectsRoot()

test('a start without the disk of the projects says so, and makes no folder in its place', async () => {
  // As an earlier start left it. A folder that is no mount point any more stands for the unplugged disk.
  const mountPoint = join(place.root, '../Platte')
  const root = join(mountPoint, 'Projekte')
  mkdirSync(mountPoint, { recursive: true })
  mkdirSync(place.userData, { recursive: true })
  const config = { projectsBasePath: root, projectsDisk: { root, mountPoint } }
  writeFileSync(join(place.userData, 'config.json'), JSON.stringify(config))
  const restart = () => setBasePath(root)
  restart()
  expect(await listAllProjects()).toMatchObject({
    success: false,
    error: expect.stringContaining('nicht erreichbar'),
  })
  await expect(createProject('Neu')).rejects.toThrow('nicht erreichbar')
  expect(existsSync(root)).toBe(false)

  // Unsaved work finds another place, and is listed when the disk is back.
  const elsewhere = join(place.root, '../Stick')
  mkdirSync(elsewhere)
  const rescued = await createProject('Gerettet', { parentPath: elsewhere })
  expect(rescued).toMatchObject({ success: true, projectPath: join(elsewhere, 'Gerettet') })
  const mounted = { ...JSON.parse(readFileSync(join(place.userData, 'config.json'), 'utf8')) }
  writeFileSync(join(place.userData, 'config.json'), JSON.stringify({ ...mounted, projectsDisk: undefined }))
  mkdirSync(root)
  restart()
  expect((await listAllProjects()).projects.map(({ name }) => name)).toEqual(['Gerettet'])

  // Whoever has lost the disk goes on elsewhere.
  const other = join(place.root, '../Anderswo')
  mkdirSync(other)
  expect(setBasePath(other)).toBe(other)
  expect(await createProject('Neu')).toMatchObject({ success: true, projectPath: join(other, 'Neu') })
})
