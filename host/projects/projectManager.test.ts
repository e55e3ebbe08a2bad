/*
 * Runs the project manager against real folders in a projects root made for the tests: creating,
 * listing, moving, trashing, deleting and cleaning up. Most checks look at the disk as well as at
 * the answer, because what must survive matters as much as what is reported. Faults of a disk are
 * played by spying on functions of node:fs/promises, and those spies have to be restored before
 * the test goes on with real files. A project fresh from createProject is locked by this process,
 * so tests either release that lock or use it to play an open project.
 */
import { randomUUID } from 'node:crypto'
import fs, { chmod, mkdir, readdir, readFile, rename, rm, symlink, utimes, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { pathExists } from '@/host/ground'
import { runHandler } from '@/host/handlers'
import { saveConfig } from '@/host/paths'
import { givenProjectsRoot } from '@/tests/fixtures/projectsRoot'
import { COMPUTER } from './disk/computer'
import { registerOpenProjectHandlers } from './handlers/openProject'
import { setCurrentProject } from './opening/currentProject'
import {
  createFolder,
  createProject,
  deleteFolder,
  deleteProject,
  getBasePath,
  listAllProjects,
  listFolders,
  listTrashedProjects,
  moveProjectToFolder,
  purgeExpiredTrash,
  purgeTrash,
  releaseLock,
  renameFolder,
  restoreTrashedProject,
  setBasePath,
  setProjectName,
  sweepPendingDeletes,
  trashProject,
} from './projectManager'
import { writeDetails } from './shelf/projectDetails'

const place = givenProjectsRoot()

/**
 * Makes a project and closes it again. Tests that need an open one call createProject themselves,
 * which keeps the lock.
 */
const create = async (name: string, folderPath?: string) => {
  const project = await createProject(name, { folderPath })
  if (!project.success) throw new Error(project.error)
  await releaseLock(project.projectPath)
  return project.projectPath
}
const group = async (name: string) => {
  const answer = await createFolder(name)
  if (!answer.success) throw new Error(answer.error)
  return answer.folder.path
}
/**
 * Sorted, so that tests don't depend on the order of the listing.
 */
const namesListed = async () => (await listAllProjects()).projects.map(({ name }) => name).sort()

test('a missing configured root leads to the usual one and stays configured', async () => {
  saveConfig({ theme: 'dark' })
  // The answer is the root in use, while the config keeps the wish, along with the theme that was
  // saved before.
  expect(setBasePath(join(place.root, 'gone'))).toBe(place.root)
  const config = JSON.parse(await readFile(join(place.userData, 'config.json'), 'utf8'))
  expect(config).toEqual({ theme: 'dark', projectsBasePath: join(place.root, 'gone') })
  await mkdir(join(place.root, 'gone'))
  // The folder that turns up now does not change the root in the middle of a run.
  expect(getBasePath()).toBe(place.root)
})

/**
 * Makes one level and fails if the folder exists; returning the path lets it stand inside a join.
 */
const folderAt = async (path: string) => {
  await mkdir(path)
  return path
}

test('a project is never replaced by a new one of its name', async () => {
  const path = await create('Film')
  // It may be out of reach for a moment.
  const busy = Object.assign(new Error('I/O error'), { code: 'EIO' })
  // An I/O error does not mean that the manifest is missing, so the name has to count as taken
  // even while no file can be read.
  const reading = vi.spyOn(fs, 'readFile').mockRejectedValue(busy)
  expect(await createProject('Film')).toEqual({ success: false, error: 'Projekt existiert bereits' })
  reading.mockRestore()
  expect(await namesListed()).toEqual(['Film'])
  // The folder is named like the project, which is what makes a second "Film" collide with it.
  expect(path).toBe(join(place.root, 'Film'))
  // Other systems write umlauts in two parts; nobody could tell the two apart.
  await create('Müller'.normalize('NFD'))
  // Composed, the name has six characters; in the NFD form it has seven, as the ü is a u followed
  // by a combining mark. A plain comparison would take them for two names.
  expect(await createProject('Müller')).toMatchObject({ success: false })
  expect(await createFolder('Müller')).toMatchObject({ success: false })
})

test('a new project is whole, and its name is taken from then on', async () => {
  // A frame rate of 0 is treated like none and becomes 30.
  const answer = await createProject('Grafik', { projectType: 'graphic', fps: 0 })
  expect(answer).toMatchObject({
    manifest: { fps: 30, project_type: 'graphic', resolution: { width: 1920 } },
  })
  const timeline = JSON.parse(await readFile(join(place.root, 'Grafik/timeline/timeline_v1.json'), 'utf8'))
  expect(timeline.tracks).toEqual([expect.objectContaining({ name: 'Grafik', height: 56 })])
  expect(await createProject('Grafik')).toEqual({ success: false, error: 'Projekt existiert bereits' })
  // A project can't serve as the folder of another one.
  expect(await createProject('X', { folderPath: join(place.root, 'Grafik') })).toMatchObject({
    success: false,
  })
})

// Each row puts something that is not a project of that name at the place of "Film". Other than
// with a real project there, creating succeeds, but it has to move aside.
test.each<[string, (path: string) => Promise<unknown>]>([
  ['a folder with footage', async (path) => writeFile(join(await folderAt(path), 'rest.mp4'), 'x')],
  [
    'a project that was unpacked into a folder of its own',
    async (path) => rename(await create('Von Eva'), join(await folderAt(path), 'Film')),
  ],
  ['a file', (path) => writeFile(path, 'x')],
  ['a link to a disk that is away', (path) => symlink('/media/weg/Film', path)],
])('%s keeps its place when a new project has its name', async (_, put) => {
  // Three of the rows write into the root directly, before anything else has made it.
  await mkdir(place.root, { recursive: true })
  const own = join(place.root, 'Film')
  await put(own)
  // A file or a dead link can't be listed and gives an empty list, so for those rows the listing
  // of the root below is the telling check.
  const before = await readdir(own).catch(() => [])
  // Only the folder gets the number; the project keeps the name that was asked for.
  expect(await createProject('Film')).toMatchObject({
    projectPath: join(place.root, 'Film (2)'),
    manifest: { name: 'Film' },
  })
  expect(await readdir(own).catch(() => [])).toEqual(before)
  // Also shows that no working folder is left over in the root.
  expect((await readdir(place.root)).sort()).toEqual(['Film', 'Film (2)'])
})

test('the list shows projects and those in folders, but nothing deleted', async () => {
  const folder = await group('Serie')
  await create('A')
  await create('B', folder)
  await create('Leiche')
  // Two marks of a deletion: a file inside the folder, and the ending of the folder name in the
  // next step.
  await writeFile(join(place.root, 'Leiche/.zq_deleted'), '1')
  await rename(await create('Weg'), join(place.root, 'Weg.__pending_delete_17'))
  await mkdir(join(place.root, 'Kein Projekt'))
  const { projects } = await listAllProjects()
  // toMatchObject compares the length of arrays too, so a third project would fail here.
  expect(projects).toMatchObject([
    { name: 'A', folderPath: null, duration: '0:00', resolution: '1920x1080' },
    { name: 'B', folderPath: folder },
  ])
  expect(await listFolders()).toMatchObject({
    folders: [{ name: 'Serie', projectCount: 1, hasDetails: false }],
  })
})

test('a project behind a link is listed once, and deleting it spares what lies there', async () => {
  const [here, elsewhere] = [await create('Film'), join(place.root, '../Platte')]
  // The project now lies outside the root, and a link stands at its old place.
  await rename(here, elsewhere)
  await symlink(elsewhere, here)
  const other = await create('Anderer')
  await symlink(other, join(place.root, 'Verweis'))
  // A link back to the root would send a search that follows links round in circles.
  await symlink(place.root, join(place.root, 'Kreis'))
  // "Anderer" is reachable under two paths and is expected under its real one, not under the link.
  expect((await listAllProjects()).projects.map(({ path }) => path).sort()).toEqual([other, here].sort())
  expect(await deleteProject(here)).toEqual({ success: true })
  // Only the link was removed; the manifest behind it is still there.
  expect(await readdir(elsewhere)).toContain('project.json')
})

test('a broken manifest comes back from its backup, or from what else there is', async () => {
  const path = await create('Film')
  await setProjectName(path, 'Mein Film')
  // The second change is needed for the backup: it holds the state before the last write, so "Mein
  // Film" is what comes back, not the latest name.
  await setProjectName(path, 'Mein  schöner Film ')
  await writeFile(join(path, 'project.json'), '   ')
  // Never renamed, so it has no backup. Name and format then come from the folder name and the
  // defaults of a new project.
  const bare = await create('Ohne')
  await writeFile(join(bare, 'project.json'), '   ')
  const first = await listAllProjects()
  expect(first.projects).toMatchObject([
    { name: 'Mein Film' },
    { name: 'Ohne', fps: 30, resolution: '1920x1080', projectType: 'video' },
  ])
  // Recovery without a backup draws a random id. Equal listings show that it was written down the
  // first time and not drawn again.
  expect(await listAllProjects()).toEqual(first)
})

test('the origin of a project returns to a manifest that lost it', async () => {
  const path = await create('KI')
  await writeFile(join(path, '.zq_duz_origin.json'), '{"duz_project_id":"7"}')
  // The listing itself does the repair, which is why the manifest on disk holds the origin in the
  // next line.
  expect((await listAllProjects()).projects[0]).toMatchObject({ aiOrigin: true })
  expect(JSON.parse(await readFile(join(path, 'project.json'), 'utf8')).duz_origin.duz_project_id).toBe('7')
})

test('a late title does not replace a name that was typed meanwhile', async () => {
  const path = await create('Film')
  await setProjectName(path, 'Getippt')
  // The title was made for a project called "Film". As the name is another by now, ifName no
  // longer fits and the typed name stays.
  expect(await setProjectName(path, 'Titel', { ifName: 'Film' })).toMatchObject({
    skipped: true,
    name: 'Getippt',
  })
})

test('projects move between folders, and a folder with an open project keeps its name', async () => {
  const folder = await group('Serie')
  const path = await create('Film')
  const moved = await moveProjectToFolder(path, folder)
  expect(moved).toEqual({ success: true, projectPath: join(folder, 'Film') })
  // Takes the old place in the root, so the one that moves back has to become "Film (2)".
  await create('Film')
  // Its folder keeps its first name, whatever the project is called by now.
  const back = await moveProjectToFolder(join(folder, 'Film'), null)
  expect(back).toEqual({ success: true, projectPath: join(place.root, 'Film (2)') })
  // Keeps its lock and so counts as open, unlike projects from create.
  await createProject('Offen', { folderPath: folder })
  await setProjectName(join(folder, 'Offen'), 'Hochzeit')
  // The message names the project by its present name, not by its folder "Offen", which the user
  // may no longer recognise.
  expect(await renameFolder(folder, 'Staffel')).toMatchObject({
    locked: true,
    error: expect.stringMatching('„Hochzeit“'),
  })
  await releaseLock(join(folder, 'Offen'))
  expect(await renameFolder(folder, 'Staffel')).toMatchObject({ folder: { name: 'Staffel', kind: 'series' } })
  // A project is not a group: this throws instead of returning a failure.
  await expect(renameFolder(path, 'X')).rejects.toThrow('Kein Projektordner')
})

test('a project that was made beside the open one counts as closed until somebody opens it', async () => {
  registerOpenProjectHandlers()
  const folderPath = await group('Serie')
  const make = (name: string, options: object) => runHandler({} as never, 'project:create', [name, options])
  await make('Film', { folderPath, keepCurrentProject: true })
  // Works only if keepCurrentProject left no lock behind in the folder.
  const renamed = await renameFolder(folderPath, 'Staffel')
  expect(renamed).toMatchObject({ success: true })
  // Without that option the new project becomes the open one, and the same rename is refused.
  if (renamed.success) await make('Offen', { folderPath: renamed.folder.path })
  expect(await renameFolder(join(place.root, 'Staffel'), 'Serie')).toMatchObject({ locked: true })
  // The current project is state of the module and would reach into later tests; this also gives
  // its lock free.
  await setCurrentProject(null)
})

test('a deleted folder can be found again with its projects', async () => {
  const folder = await group('Serie')
  await create('A', folder)
  // Left open on purpose: force gets past a folder that isn't empty, but not past an open project.
  await createProject('B', { folderPath: folder })
  expect(await deleteFolder(folder)).toMatchObject({ notEmpty: true })
  expect(await deleteFolder(folder, { force: true })).toMatchObject({
    locked: true,
    error: expect.stringMatching('„B“'),
  })
  // The refused deletion must not have taken "A" along before it came upon "B".
  expect(await namesListed()).toEqual(['A', 'B'])
  await releaseLock(join(folder, 'B'))
  await deleteFolder(folder, { force: true })
  expect(await namesListed()).toEqual([])
  // Occupies the old name, so the folder from the trash has to come back as "Serie (2)".
  await group('Serie')
  const [entry] = (await listTrashedProjects()).projects
  expect(await restoreTrashedProject(entry!.entryName)).toMatchObject({ name: 'Serie (2)' })
  expect(await namesListed()).toEqual(['A', 'B'])
  // An entry name that tries to leave the trash gets the same answer as one that isn't there.
  expect(await restoreTrashedProject('1__../x')).toEqual({
    success: false,
    error: 'Dieser Eintrag ist nicht mehr im Papierkorb',
  })
})

test('a project that came by mail is found in the folder that it was unpacked into', async () => {
  // Moved one level down, as when an archive brings a folder of its own around the project.
  const path = await create('Film')
  const around = await folderAt(join(place.root, 'Film-Paket'))
  await rename(path, join(around, 'Film'))
  const { projects } = await listAllProjects()
  expect(projects.map(({ path }) => path)).toEqual([join(around, 'Film')])
})

test('a folder of another program is no film, and keeps its files', async () => {
  const foreign = await folderAt(join(place.root, 'Webseite'))
  await mkdir(join(foreign, 'assets'))
  // Both names are also used by our projects, but this project.json has no project_id and there is
  // no timeline to recover from.
  for (const name of ['project.json', 'assets/index.json'])
    await writeFile(join(foreign, name), '{"name":"web"}')
  expect(await namesListed()).toEqual([])
  // Listing recovers damaged manifests by writing them, so it must be shown that it did not do so
  // here.
  expect(await readFile(join(foreign, 'project.json'), 'utf8')).toBe('{"name":"web"}')
  expect(await readdir(foreign)).toEqual(['assets', 'project.json'])
})

test('a folder with things of one’s own is not deleted, and names them', async () => {
  const folder = await group('Serie')
  // Details belong to the group itself. They are not counted: the message speaks of one named file
  // and one more, which are the two written next.
  await writeDetails(folder, { title: 'Serie' }, '# Serie')
  await writeFile(join(folder, 'Vertrag.pdf'), 'x')
  await writeFile(join(folder, 'Verleih.odt'), 'x')
  expect(await deleteFolder(folder)).toMatchObject({
    notEmpty: true,
    error: 'Der Ordner enthält noch „Verleih.odt“ und 1 weitere Datei.',
  })
  await create('Folge 1', folder)
  // With a project inside, the message counts that first and then goes on to the files.
  expect(await deleteFolder(folder)).toMatchObject({ error: expect.stringContaining('1 Projekt, dazu „') })
  for (const name of ['Vertrag.pdf', 'Verleih.odt', 'Folge 1'])
    await rm(join(folder, name), { recursive: true })
  // No force is needed any more, although the details are still in the folder.
  expect(await deleteFolder(folder)).toMatchObject({ success: true })
})

test('what comes back from the trash leaves its identity to the newer state that was fetched meanwhile', async () => {
  const made = await createProject('Reel')
  if (!made.success) throw new Error(made.error)
  const { projectId } = made
  await trashProject(made.projectPath)
  // Plays a sync that fetches the project while its older state lies in the trash: same name and
  // same id.
  const fetched = await createProject('Reel', { projectId })
  if (!fetched.success) throw new Error(fetched.error)
  await releaseLock(fetched.projectPath)
  const [entry] = (await listTrashedProjects()).projects
  expect(await restoreTrashedProject(entry!.entryName)).toMatchObject({ name: 'Reel (2)' })
  const { projects } = await listAllProjects()
  // The id stays with the fetched one alone. If both had it, a deletion by id could hit the wrong
  // project.
  expect(projects.filter(({ id }) => id === projectId).map(({ path }) => path)).toEqual([fetched.projectPath])
  // The restored one is listed as well, under an id of its own.
  expect(projects).toHaveLength(2)
})

test('after thirty days the trash lets go, and only of what it took in', async () => {
  const day = 24 * 60 * 60 * 1000
  const trash = join(place.root, '.zq-trash')
  // An entry is called by its time in milliseconds, two underscores and the name. At 29 days it
  // stays, at 31 it goes; the last two names carry no time, so they were not put there by the
  // trash.
  for (const name of [`${Date.now() - 29 * day}__Jung`, `${Date.now() - 31 * day}__Alt`, '__Fremd', 'x__y'])
    await mkdir(join(trash, name), { recursive: true })
  expect(await purgeExpiredTrash()).toEqual({ success: true, removed: 1 })
  expect(await readdir(trash)).toHaveLength(3)
})

test('of what was being destroyed when the application ended, nothing comes back', async () => {
  await trashProject(await create('Film'))
  const [entry] = (await listTrashedProjects()).projects
  // Only the first removal fails, as if the process had ended in the middle of it; later calls
  // reach the disk again.
  const killed = vi.spyOn(fs, 'rm').mockRejectedValueOnce(new Error('killed'))
  await purgeTrash({ entryName: entry!.entryName })
  killed.mockRestore()
  // An entry whose destruction has begun may be incomplete, so it is no longer offered for
  // restoring.
  expect((await listTrashedProjects()).projects).toEqual([])
  // It goes although it is far younger than thirty days, because its destruction was already
  // decided.
  await purgeExpiredTrash()
  expect(await readdir(join(place.root, '.zq-trash'))).toEqual([])
})

test('read-only files do not stop a deletion, and files behind links stay as they are', async () => {
  const outside = join(place.root, '../rot.txt')
  await writeFile(outside, 'x', { mode: 0o400 })
  const path = await create('Film')
  await symlink(outside, join(path, 'assets/link.txt'))
  await writeFile(join(path, 'assets/fest.mp4'), 'x', { mode: 0o400 })
  // Removing a file needs write permission on its folder, so the deletion has to change modes on
  // its way.
  await chmod(join(path, 'assets'), 0o500)
  expect(await deleteProject(path)).toEqual({ success: true })
  // A change of mode follows links. Had it been applied to link.txt, the file outside would no
  // longer be 0400.
  expect((await import('node:fs')).statSync(outside).mode & 0o777).toBe(0o400)
})

test('only projects can be deleted for good', async () => {
  const folder = await group('Serie')
  // One lies outside the root and one inside; both have a project.json without a project_id, so
  // neither is a project.
  for (const photos of [join(place.root, '../Fotos'), join(place.root, 'Fotos')]) {
    await mkdir(photos)
    await writeFile(join(photos, 'project.json'), '{"name":"web"}')
  }
  // Besides the two foreign folders these are the root, its parent, a group and a folder within
  // the group.
  for (const path of [
    join(place.root, 'Fotos'),
    place.root,
    join(place.root, '..'),
    folder,
    join(place.root, '../Fotos'),
    join(folder, 'details_assets'),
  ]) {
    expect(await deleteProject(path)).toMatchObject({ success: false })
    // A refusal alone is not enough: the folder must still be at its place, not renamed or moved
    // to the trash.
    expect(await pathExists(path)).toBe(true)
  }
})

test('a deletion that comes late spares the project or footage that has taken the place since', async () => {
  const path = await create('Film')
  // The id belongs to no project here. The answer is still success, since the project that was
  // meant is already gone, and "Film" stays.
  expect(await deleteProject(path, { projectId: randomUUID() })).toEqual({ success: true })
  expect(await namesListed()).toEqual(['Film'])
  await rename(path, join(place.root, 'Film 1'))
  // An empty folder without a manifest now has the name; it can't be shown to be the project that
  // was meant, so it stays too.
  await mkdir(path)
  expect(await deleteProject(path, { projectId: randomUUID(), toTrash: true })).toEqual({ success: true })
  expect(await pathExists(path)).toBe(true)
})

test('a project with a file that nobody can remove is gone at once, and from the disk after the next start', async () => {
  const path = await create('Film')
  // Each removal fails until the spy is restored, as with a file that another program holds.
  const removal = vi.spyOn(fs, 'rm').mockRejectedValue(Object.assign(new Error('held'), { code: 'EPERM' }))
  expect(await deleteProject(path)).toEqual({ success: true, renamed: true })
  expect(await namesListed()).toEqual([])
  // When removal fails, the folder is renamed with an ending that the listing skips and the next
  // sweep recognises.
  expect(await readdir(place.root)).toEqual([expect.stringMatching(/^Film\.__pending_delete_\d+$/)])
  removal.mockRestore()
  // Stands for the next start, now that files can be removed again.
  await sweepPendingDeletes()
  expect(await readdir(place.root)).toEqual([])
})

test('the next start removes what a deletion left behind, and nothing that is only called like it', async () => {
  await create('Film')
  await mkdir(join(place.root, 'Film.__pending_delete_17'))
  // Has the words in the middle, without the dot before them and the number at the end, so it is a
  // name that a user may have chosen.
  await mkdir(join(place.root, 'Mein__pending_delete_Film'))
  // Half of a copy, of a program that was killed and of one that still works on it.
  const making = [2 ** 22 + 1, process.ppid].map((pid) => `.zq-making-0a1b.${pid}.${COMPUTER}`)
  // Nobody here can ask whether another computer still copies.
  const elsewhere = [
    `.zq-making-0a1b.${2 ** 22 + 1}.schnittplatz-2`,
    `.zq-making-0c2d.${2 ** 22 + 1}.schnittplatz-2`,
  ]
  for (const name of [...making, ...elsewhere])
    await mkdir(join(place.root, name, 'assets'), { recursive: true })
  // The first of the two is made one hour old, the second 72 hours. For another computer only age
  // can tell whether a copy was given up.
  for (const [i, hours] of [1, 72].entries())
    for (const path of [join(place.root, elsewhere[i]!, 'assets'), join(place.root, elsewhere[i]!)])
      await utimes(path, Date.now() / 1000 - hours * 3600, Date.now() / 1000 - hours * 3600)
  await sweepPendingDeletes()
  // What stays is the copy of the living process, the fresh one from elsewhere and the two that
  // merely are projects or folders of a user.
  expect((await readdir(place.root)).sort()).toEqual(
    [making[1]!, elsewhere[0]!, 'Film', 'Mein__pending_delete_Film'].sort(),
  )
})

test('a project of another process stays out of the trash', async () => {
  const path = await create('Film')
  // The parent process is alive and is not this one, so the lock counts as held by somebody else.
  await writeFile(
    join(path, '.lock'),
    JSON.stringify({ pid: process.ppid, openedAt: new Date().toISOString() }),
  )
  expect(await trashProject(path)).toMatchObject({ locked: true })
  // Here force does get past a foreign lock, unlike the deletion of a folder with an open project.
  expect(await trashProject(path, { force: true })).toMatchObject({ success: true })
})
