/*
 * Checks on real folders that a copy becomes a project in its own right, whether copyProject made
 * it or somebody copied the folder by hand. The first kind gets its new identity while it is
 * written; the second shares the original's until a listing or an opening meets it and gives it
 * another. The tests create a project, change the disk around it, and then compare the listing,
 * the manifests and the folders that remain.
 */
import {
  chmod,
  cp,
  mkdir,
  readdir,
  readFile,
  readlink,
  rename,
  stat,
  symlink,
  writeFile,
} from 'node:fs/promises'
import { basename, join } from 'node:path'
import { expect, test } from 'vitest'
import { pathExists } from '@/host/ground'
import { runHandler, type Sender } from '@/host/handlers'
import { givenProjectsRoot } from '@/tests/fixtures/projectsRoot'
import { asideIn } from '../disk/wholeFolder'
import { registerOpenProjectHandlers } from '../handlers/openProject'
import { readManifest } from '../manifest/manifestFile'
import { copyProject, createProject, listAllProjects, releaseLock } from '../projectManager'
import { createFolder, listFolders, moveProjectToFolder } from './folders'

const place = givenProjectsRoot()

test('a copy has the media and an identity of its own, and is not locked', async () => {
  const made = await createProject('Urlaub')
  if (!made.success) throw new Error(made.error)
  await writeFile(join(made.projectPath, 'assets/media/video/a.mp4'), 'film')

  const copy = await copyProject(made.projectPath, 'Urlaub 2')
  expect(copy).toMatchObject({ success: true, projectPath: join(place.root, 'Urlaub 2') })
  const path = join(place.root, 'Urlaub 2')
  expect(await readFile(join(path, 'assets/media/video/a.mp4'), 'utf8')).toBe('film')
  expect(await pathExists(join(path, '.lock'))).toBe(false)
  const { projects } = await listAllProjects()
  // Two projects with one id would shrink the set to size 1.
  expect(new Set(projects.map(({ project_id }) => project_id)).size).toBe(2)
  expect(projects.map(({ name }) => name).sort()).toEqual(['Urlaub', 'Urlaub 2'])

  // A manifest already stands under this name, so the copy is refused instead of being numbered.
  expect(await copyProject(made.projectPath, 'Urlaub 2')).toMatchObject({ success: false })
  // The user's own, which has no project.
  await mkdir(join(place.root, 'Urlaub 3'))
  // Here the name is taken by a folder without a manifest. That is no project to collide with, so
  // the copy moves on to the next free name and leaves the folder alone.
  const third = await copyProject(made.projectPath, 'Urlaub 3')
  expect(third).toMatchObject({ projectPath: join(place.root, 'Urlaub 3 (2)') })
  // The name is validated before anything on the disk is touched, so a path in it cannot lead out
  // of the root.
  expect(await copyProject(made.projectPath, '../weg')).toMatchObject({ success: false })
  expect(await pathExists(join(place.root, '../weg'))).toBe(false)
})

test('a copy clears away what an earlier one left on a stick that was pulled out', async () => {
  const made = await createProject('Urlaub')
  if (!made.success) throw new Error(made.error)
  const stick = join(place.root, '../Stick')
  // The name of an aside folder contains the id of the process that writes it. With another id in
  // its place, the folder counts as abandoned.
  const half = asideIn(stick).replace(`.${process.pid}.`, '.999999999.')
  for (const folder of [half, asideIn(stick)]) await mkdir(folder, { recursive: true })
  await copyProject(made.projectPath, 'Kopie', { place: join(stick, 'Kopie') })
  // Of the two aside folders and the new copy, two entries remain: the aside folder of this
  // running process, which may still be in use, and "Kopie".
  expect([await pathExists(half), (await readdir(stick)).length]).toEqual([false, 2])
})

test.each([true, false])(
  'what lies behind links comes along to another place only when that is wanted: %s',
  async (withLinked) => {
    const made = await createProject('Urlaub')
    if (!made.success) throw new Error(made.error)
    const [disk, stick] = [join(place.root, '../Platte/Musik'), join(place.root, '../Stick')]
    for (const folder of [disk, stick]) await mkdir(folder, { recursive: true })
    await writeFile(join(disk, 'Lied.wav'), 'la')
    await symlink(disk, join(made.projectPath, 'assets/media/audio/Musik'))
    // Leads from Musik back to Platte, which contains Musik again. Whoever follows links without
    // noticing this would copy for ever.
    await symlink('..', join(disk, 'im Kreis'))
    // Only with a place of its own does a copy follow links or leave them out; beside the original
    // it keeps them as they are.
    await copyProject(made.projectPath, 'Kopie', { place: join(stick, 'Kopie'), withLinked })
    expect(await pathExists(join(stick, 'Kopie/assets/media/audio/Musik/Lied.wav'))).toBe(withLinked)
  },
)

test('the copy of a write-protected project can be changed', async () => {
  const made = await createProject('Urlaub')
  if (!made.success) throw new Error(made.error)
  const names = ['timeline', 'timeline/timeline_v1.json']
  // The folder gets 0o555 and the file 0o444. A copy that took these modes over unchanged could
  // neither be edited nor get new files in its timeline folder.
  for (const name of names) await chmod(join(made.projectPath, name), name.includes('.') ? 0o444 : 0o555)
  const copied = await copyProject(made.projectPath, 'Kopie')
  // Only root could clear it away otherwise.
  await chmod(join(made.projectPath, 'timeline'), 0o755)
  expect(copied).toMatchObject({ success: true })
  // The mask drops the bits for the file type, so that only the permissions are compared.
  const modes = names.map(async (name) => (await stat(join(place.root, 'Kopie', name))).mode & 0o777)
  expect(await Promise.all(modes)).toEqual([0o755, 0o644])
})

test('a folder copied by hand becomes a project of its own, and the original keeps its identity', async () => {
  const made = await createProject('Urlaub')
  if (!made.success) throw new Error(made.error)
  // cp takes everything it finds, so the lock is given back first and cannot end up in the copy.
  await releaseLock(made.projectPath)
  await cp(made.projectPath, join(place.root, 'Sicherung'), { recursive: true })
  const idsByFolder = async () =>
    Object.fromEntries((await listAllProjects()).projects.map(({ path, id }) => [basename(path), id]))
  const names = async () => (await listAllProjects()).projects.map(({ name }) => name).sort()
  // Pages ask for more than one thing at once.
  const [ids, same] = await Promise.all([idsByFolder(), idsByFolder()])
  // If both listings gave the copy a new id, each would report another one, and the id on the disk
  // would match only one of them.
  expect(same).toEqual(ids)
  expect(ids.Urlaub).toBe(made.projectId)
  expect(ids.Sicherung).not.toBe(made.projectId)
  // A later listing finds the same ids, so the new one was written down and is not made up each
  // time.
  expect(await idsByFolder()).toEqual(ids)
  expect(await names()).toEqual(['Sicherung', 'Urlaub'])
  // Others who work on the project know the copy by this.
  expect((await readManifest(join(place.root, 'Sicherung'))).copied_from).toBe(made.projectId)
})

test('a copy made by hand on a stick becomes a project of its own when it is opened there', async () => {
  const made = await createProject('Urlaub')
  if (!made.success) throw new Error(made.error)
  const stick = join(place.root, '../Stick/Urlaub')
  // Nothing tells the application of this copy, and it lies outside the root, so opening it is the
  // first occasion to notice the shared id.
  await cp(made.projectPath, stick, { recursive: true })
  const idAt = async (path: string) => (await readManifest(path)).project_id
  registerOpenProjectHandlers()
  const sender = { notify() {}, notifyKey() {}, gone: new AbortController().signal } as Sender
  const opened = await runHandler(sender, 'project:open', [stick])
  // The page has to get the new id, the same as on the disk; with the old one it would work under
  // the identity of the original.
  expect(opened).toMatchObject({ manifest: { project_id: await idAt(stick) } })
  expect(await idAt(stick)).not.toBe(made.projectId)
  expect(await idAt(made.projectPath)).toBe(made.projectId)
})

test('a project on a stick that has another name by now is listed again once it is opened', async () => {
  const made = await createProject('Urlaub')
  if (!made.success) throw new Error(made.error)
  const stick = join(place.root, '../STICK')
  await mkdir(stick)
  await copyProject(made.projectPath, 'Kopie', { place: join(stick, 'Kopie') })
  const names = async () => (await listAllProjects()).projects.map(({ name }) => name).sort()
  // The stick is not in the root. Its project is listed because copyProject remembers the place of
  // a copy that the listing would not find by itself.
  expect(await names()).toEqual(['Kopie', 'Urlaub'])
  await rename(stick, `${stick}1`)
  // The remembered path leads nowhere now, so the project drops out without failing the listing of
  // the others.
  expect(await names()).toEqual(['Urlaub'])
  registerOpenProjectHandlers()
  const sender = { notify() {}, notifyKey() {}, gone: new AbortController().signal } as Sender
  await runHandler(sender, 'project:open', [join(`${stick}1`, 'Kopie')])
  expect(await names()).toEqual(['Kopie', 'Urlaub'])
})

test('a Project Folder copied by hand has a name and projects of its own', async () => {
  const made = await createProject('Folge 1')
  if (!made.success) throw new Error(made.error)
  await releaseLock(made.projectPath)
  const serie = join(place.root, 'Serie')
  await createFolder('Serie')
  await moveProjectToFolder(made.projectPath, serie)
  await cp(serie, join(place.root, 'Serie 2025'), { recursive: true })
  // Both are asked at once, so they have to agree on the new id of the copied folder, whichever
  // meets it first.
  const [{ folders }, { projects }] = await Promise.all([listFolders(), listAllProjects()])
  expect(folders.map(({ name }) => name).sort()).toEqual(['Serie', 'Serie 2025'])
  // With one id for both folders, the filter would find two projects for each; an array of one
  // element matches only exactly one.
  for (const { id, path } of folders)
    expect(projects.filter(({ folderId }) => folderId === id)).toMatchObject([{ folderPath: path }])
})

test('a copy tells how far it is, and one that is stopped leaves nothing', async () => {
  const made = await createProject('Urlaub')
  if (!made.success) throw new Error(made.error)
  for (const name of ['a', 'b', 'c'])
    await writeFile(join(made.projectPath, `assets/media/video/${name}.mp4`), Buffer.alloc(3_000_000, name))
  await symlink('a.mp4', join(made.projectPath, 'assets/media/video/link.mp4'))
  const percents: number[] = []
  const watching = { onProgress: (percent: number) => void percents.push(percent) }
  expect(await copyProject(made.projectPath, 'Ganz', watching)).toMatchObject({ success: true })
  // Progress is capped at 99, because the manifest is still to be written after the last byte;
  // success is told by the result alone.
  expect([percents.length > 2, percents.at(-1)]).toEqual([true, 99])
  // The copy stands on its own.
  expect(await readlink(join(place.root, 'Ganz/assets/media/video/link.mp4'))).toBe('a.mp4')

  const stop = new AbortController()
  const copying = copyProject(made.projectPath, 'Halb', {
    // The three films make up nearly all of the bytes, so one of them is about 33 percent. The
    // copy is stopped with the rest still to come.
    onProgress: (percent) => percent > 30 && stop.abort(),
    signal: stop.signal,
  })
  // Being stopped is thrown on to the caller, unlike other errors, which come back as a result
  // without success.
  await expect(copying).rejects.toMatchObject({ name: 'AbortError' })
  // Neither "Halb" nor the folder it was being written in remains; "Ganz" is from the first half
  // of this test.
  expect((await readdir(place.root)).sort()).toEqual(['Ganz', 'Urlaub'])
})
