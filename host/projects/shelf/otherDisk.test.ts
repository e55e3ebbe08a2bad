/*
 * Runs the shelf's operations against real folders, with projects that lie outside the projects
 * folder: behind links, on a second file system, on a stick that goes away or on a disk that
 * doesn't answer. Each test starts with a project Film in a fresh state, moves or copies it
 * elsewhere, and then checks both what the list says and what is left on disk. Calls to listed()
 * between the steps are often more than checks: a listing is also what makes the target of a link
 * known, so their order matters. A disk that is away is played by renaming its folder to a name
 * ending in .weg.
 */
import { cp, mkdir, mkdtemp, readdir, readFile, rename, rm, symlink, writeFile } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { pathExists } from '@/host/ground'
import { validatePath } from '@/host/paths'
import { askDisksInTurn, atDisk } from '@/platform/disks'
import { givenProjectsRoot } from '@/tests/fixtures/projectsRoot'
import { keepElsewhere } from '../disk/elsewhere'
import { FOLDER_MARKER } from '../disk/layout'
import {
  copyProject,
  createFolder,
  createProject,
  deleteFolder,
  deleteProject,
  listAllProjects,
  listTrashedProjects,
  moveProjectToFolder,
  openProject,
  purgeExpiredTrash,
  purgeTrash,
  releaseLock,
  restoreTrashedProject,
} from '../projectManager'
import { saveTimeline } from '../timeline/timelineManager'
import { isListed } from './contents'

const place = givenProjectsRoot()
/**
 * Gives the folder names from the paths, not the names in the manifests, so that copies made with
 * cp can be told apart.
 */
const listed = async () => (await listAllProjects()).projects.map(({ path }) => basename(path)).sort()

/** What people do when a disk is full: move a folder to another one, and leave a link. */
async function moveAway(path: string) {
  await rename(path, join(place.root, '../Platte', basename(path)))
  // The target is relative and resolves from the folder that holds the link. That fits only paths
  // directly in place.root: from inside Serie, ../Platte would mean a Platte within the projects
  // folder.
  await symlink(join('../Platte', basename(path)), path)
}

let path: string
beforeEach(async () => {
  // rename creates no parent folders, so Platte has to exist before moveAway is called.
  await mkdir(join(place.root, '../Platte'), { recursive: true })
  const made = await createProject('Film')
  if (!made.success) throw new Error(made.error)
  path = made.projectPath
  await releaseLock(path)
})

test('a project on another disk can be copied and put into a folder', async () => {
  await moveAway(path)
  expect(await copyProject(path, 'Kopie')).toMatchObject({ success: true })
  const folder = await createFolder('Serie')
  if (!folder.success) throw new Error(folder.error)
  expect(await moveProjectToFolder(path, folder.folder.path)).toMatchObject({ success: true })
  expect(await listed()).toEqual(['Film', 'Kopie'])
  // The files have stayed on Platte: what went into Serie is the way to them.
  expect(await pathExists(join(place.root, '../Platte/Film/project.json'))).toBe(true)
})

test('a project comes into a series’ folder on another disk, whole, and leaves its own', async () => {
  // /dev/shm is a file system of its own on Linux, so a plain rename to it fails with EXDEV and
  // the move has to copy and then delete. The setup below uses cp and rm for the same reason.
  const disk = await mkdtemp('/dev/shm/zq-disk-')
  onTestFinished(() => rm(disk, { recursive: true }))
  const folder = await createFolder('Serie')
  if (!folder.success) throw new Error(folder.error)
  await cp(folder.folder.path, join(disk, 'Serie'), { recursive: true })
  await rm(folder.folder.path, { recursive: true })
  await symlink(join(disk, 'Serie'), folder.folder.path)
  const manifest = await readFile(join(path, 'project.json'), 'utf8')
  const moved = await moveProjectToFolder(path, folder.folder.path)
  expect(moved).toMatchObject({ success: true })
  // The manifest is compared as text: a move must not give the project a new identity or save
  // time, as a copy would.
  expect(await readFile(join(disk, 'Serie/Film/project.json'), 'utf8')).toBe(manifest)
  expect([await pathExists(path), await listed()]).toEqual([false, ['Film']])
})

test('a project opens wherever the user moved it, and keeps its name and identity until then', async () => {
  const elsewhere = await mkdtemp('/var/tmp/zq-elsewhere-')
  await rename(path, join(elsewhere, 'Film'))
  await symlink(join(elsewhere, 'Film'), path)
  const manifest = () => readFile(join(elsewhere, 'Film/project.json'), 'utf8')
  const before = await manifest()
  // Nothing has listed the project since it was moved, so its new place is still refused. The
  // listing two steps below is what lets the second openProject succeed.
  expect(await openProject(path)).toMatchObject({ success: false })
  expect(await manifest()).toBe(before)
  expect(await listed()).toEqual(['Film'])
  expect(await openProject(path)).toMatchObject({ success: true })
  expect(await manifest()).toBe(before)
  await rm(elsewhere, { recursive: true })
})

test('a link to what only looks like a project opens nothing to pages', async () => {
  const elsewhere = await mkdtemp('/var/tmp/zq-elsewhere-')
  onTestFinished(() => rm(elsewhere, { recursive: true }))
  await writeFile(join(elsewhere, 'project.json'), '{}')
  await symlink(elsewhere, join(place.root, 'Fremd'))
  // Listing would open the target of a link to a real project, as in the test above. A manifest of
  // {} must not get that far.
  await listed()
  await expect(validatePath(join(elsewhere, 'project.json'))).rejects.toThrow('denied')
})

test('a folder of projects on another disk comes back from the trash', async () => {
  const folder = await createFolder('Serie')
  if (!folder.success) throw new Error(folder.error)
  await moveProjectToFolder(path, folder.folder.path)
  const inside = join(folder.folder.path, 'Film')
  await rename(inside, join(place.root, '../Platte/Film'))
  // An absolute target, since Serie itself moves to Platte below and a relative one would then
  // resolve from there.
  await symlink(join(place.root, '../Platte/Film'), inside)
  // A project that is only a link counts as content, so without force the folder stays.
  expect(await deleteFolder(folder.folder.path)).toMatchObject({ notEmpty: true })
  await moveAway(folder.folder.path)
  expect(await deleteFolder(folder.folder.path, { force: true })).toMatchObject({ success: true })
  expect(await listed()).toEqual([])
  const [entry] = (await listTrashedProjects()).projects
  expect(await restoreTrashedProject(entry!.entryName)).toMatchObject({ success: true, name: 'Serie' })
  // Two links have to hold after the restore: Serie leads to Platte/Serie, and the Film in it
  // leads on to Platte/Film.
  expect(await listed()).toEqual(['Film'])
})

test('a copy opens on another disk also where a folder of the user has its name', async () => {
  const elsewhere = await mkdtemp('/var/tmp/zq-elsewhere-')
  onTestFinished(() => rm(elsewhere, { recursive: true }))
  await mkdir(join(elsewhere, 'Kopie'))
  const copy = await copyProject(path, 'Kopie', { place: join(elsewhere, 'Kopie') })
  if (!copy.success) throw new Error(copy.error)
  // Takes the path from the answer and not the wanted place, whose name was taken. No listing
  // comes between: copying alone makes the new place one that can be opened.
  expect(await openProject(await validatePath(copy.projectPath))).toMatchObject({ success: true })
})

test('a project that two links lead to, or that lies in a linked folder, is one project and stays itself', async () => {
  await moveAway(path)
  // A link to a link: Liebling leads to Film, which leads to Platte/Film.
  await symlink(path, join(place.root, 'Liebling'))
  const folder = await createFolder('Serie')
  if (!folder.success) throw new Error(folder.error)
  await moveAway(folder.folder.path)
  // Written to the folder's real place, while the list comes to it through the link Serie.
  await copyProject(path, 'Kopie', { place: join(place.root, '../Platte/Serie/Kopie') })
  const known = async () => (await listAllProjects()).projects.map(({ id }) => id).sort()
  const ids = await known()
  // Film counts once in spite of its two links, and Kopie is the second.
  expect(ids).toHaveLength(2)
  // A second listing changes no id. Were the two links taken for copies, one of them would be
  // given a new identity.
  expect(await known()).toEqual(ids)
})

test('a copy at another place names the media whose disk is away', async () => {
  const media = ['Welle.mp4', 'Ton.wav'].map((name) => ({
    id: name,
    name,
    type: 'video',
    path: join(place.root, '../Stick', name),
  }))
  await mkdir(join(place.root, '../Stick'))
  // Only Welle.mp4 gets a file. Looking up Ton.wav fails, and linkedMedia then puts its name into
  // away instead of failing the copy.
  await writeFile(media[0]!.path, 'Welle')
  await saveTimeline(path, { tracks: [], media } as never)
  const copied = await copyProject(path, 'Kopie', {
    place: join(place.root, '../Platte/Kopie'),
    withLinked: true,
  })
  expect(copied).toMatchObject({ success: true, away: ['Ton.wav'] })
})

test('a copy in a new folder among the projects is listed', async () => {
  // A plain folder made without createFolder; the copy within it has to be found all the same.
  await mkdir(join(place.root, 'Kunden'))
  await copyProject(path, 'Kopie', { place: join(place.root, 'Kunden/Kopie') })
  expect(await listed()).toEqual(['Film', 'Kopie'])
})

test('a project saved on another disk is listed, and deleting it for good leaves none of its media there', async () => {
  const stick = join(place.root, '../Stick')
  await mkdir(stick)
  const saved = join(stick, 'Kopie')
  const copy = () => copyProject(path, 'Kopie', { place: saved })
  // A project can't be copied into itself.
  expect(await copyProject(path, 'Film', { place: join(path, 'assets/Film') })).toMatchObject({
    success: false,
  })

  expect(await copy()).toMatchObject({ success: true, projectPath: saved })
  expect(await listed()).toEqual(['Film', 'Kopie'])
  // Deleted by its path in the projects folder, without the trash: the files on the stick have to
  // go at once.
  expect(await deleteProject(join(place.root, 'Kopie'))).toMatchObject({ success: true })
  expect(await pathExists(saved)).toBe(false)

  await copy()
  await listed()
  await rename(stick, `${stick}.weg`)
  // Both the path in the list and the real one answer that the disk is away. That differs from
  // notFound below, where nothing is left to come back.
  for (const folder of [place.root, stick])
    expect(await deleteProject(join(folder, 'Kopie'), { toTrash: true })).toMatchObject({ away: true })
  await rename(`${stick}.weg`, stick)
  // Somebody has removed its Project Folder by hand.
  expect(await deleteProject(join(place.root, 'Serie/Folge'))).toMatchObject({ notFound: true })
  await deleteProject(join(place.root, 'Kopie'), { toTrash: true })
  const [entry] = (await listTrashedProjects()).projects
  await rename(stick, `${stick}.weg`)
  // The refused purge keeps the entry, otherwise the media would stay on the stick with nothing
  // leading to them. The restore that follows relies on it, and works while the stick is still
  // away.
  expect(await purgeTrash({ entryName: entry!.entryName })).toMatchObject({
    error: expect.stringContaining('fehlt'),
  })
  expect(await restoreTrashedProject(entry!.entryName)).toMatchObject({ success: true })
  await rename(`${stick}.weg`, stick)
  expect(await listed()).toEqual(['Film', 'Kopie'])
  await deleteProject(join(place.root, 'Kopie'), { toTrash: true })
  expect(await purgeTrash()).toMatchObject({ removed: 1 })
  expect(await pathExists(saved)).toBe(false)
})

test('a Project Folder is not deleted for good while one of its projects lies on a stick that is away', async () => {
  const [stick, folder] = [join(place.root, '../Stick'), await createFolder('Serie')]
  if (!folder.success) throw new Error(folder.error)
  await mkdir(stick)
  await copyProject(path, 'Kopie', { place: join(stick, 'Kopie') })
  await listed()
  // Kopie lies on the stick, but is moved by the path under which the projects folder lists it.
  await moveProjectToFolder(join(place.root, 'Kopie'), folder.folder.path)
  await deleteFolder(folder.folder.path, { force: true })
  const [entry] = (await listTrashedProjects()).projects
  await rename(stick, `${stick}.weg`)
  const purge = () => purgeTrash({ entryName: entry!.entryName })
  expect(await purge()).toMatchObject({ error: expect.stringContaining('fehlt') })
  await rename(`${stick}.weg`, stick)
  expect(await purge()).toMatchObject({ removed: 1 })
  // The project's files are gone from the stick, while the stick's own folder is left alone.
  expect(await readdir(stick)).toEqual([])
})

// Each row names what happens at the project's place between trashing and purging, the file that
// must outlive the purge, and the step that brings it about.
test.each([
  [
    'work that went on at its own place',
    'timeline/timeline_v1.json',
    (saved: string) => saveTimeline(saved, {} as never),
  ],
  [
    'work by another computer, whose clock is behind,',
    'project.json',
    async (saved: string) => {
      // Opening and releasing is enough to count as work, even without a saved timeline.
      await openProject(saved)
      await releaseLock(saved)
    },
  ],
  [
    'a new copy at its place',
    'project.json',
    async (saved: string) => {
      // rm without force fails on a missing path, so this also shows that trashing left the files
      // where they were.
      await rm(saved, { recursive: true })
      await copyProject(path, 'Kopie', { place: saved })
      await listed()
    },
  ],
  [
    'a project of another disk that has its name',
    'project.json',
    async (saved: string) => {
      await rm(saved, { recursive: true })
      // The folder is called Kopie, but its manifest carries Film's identity and not that of the
      // trashed project.
      await cp(path, saved, { recursive: true })
    },
  ],
  [
    'footage that lies in its place by now',
    'Meer.mp4',
    async (saved: string) => {
      // The trashed project now lies in Kopie 2, and its old place holds footage without any
      // manifest.
      await rename(saved, `${saved} 2`)
      await mkdir(saved)
      await writeFile(join(saved, 'Meer.mp4'), '')
    },
  ],
])('the trash, emptied after a month, leaves %s on the other disk', async (_, file, goOn) => {
  const saved = join(place.root, '../Platte/Kopie')
  await copyProject(path, 'Kopie', { place: saved })
  await listed()
  await deleteProject(join(place.root, 'Kopie'), { toTrash: true })
  await goOn(saved)
  // The entry leaves the trash in every row, also where the files on the other disk are spared.
  expect(await purgeTrash()).toMatchObject({ removed: 1 })
  expect(await pathExists(join(saved, file))).toBe(true)
})

// Days by which each computer's clock is off. In both rows the purge sees a gap of 60 days, though
// the project was deleted a moment ago.
test.each([
  ['emptied by one who is ahead', 0, 60],
  ['filled by one who is behind', -60, 0],
])('a trash that two computers share, %s, loses nothing', async (_, whoDeletes, whoStarts) => {
  const day = 24 * 60 * 60 * 1000
  const now = Date.now()
  // Only Date.now is replaced; the times that the file system gives to files stay real, and are
  // what can show the true age.
  const clock = vi.spyOn(Date, 'now').mockReturnValue(now + whoDeletes * day)
  await deleteProject(path, { toTrash: true })
  clock.mockReturnValue(now + whoStarts * day)
  await purgeExpiredTrash()
  expect((await listTrashedProjects()).projects).toHaveLength(1)
})

// Every Linux has this second disk.
test.runIf(process.platform === 'linux')(
  'projects in a Project Folder on another disk can be taken out and deleted, also with their folder',
  async () => {
    const disk = await mkdtemp('/dev/shm/zq-serie-')
    onTestFinished(() => rm(disk, { recursive: true, force: true }))
    const folder = await createFolder('Serie')
    if (!folder.success) throw new Error(folder.error)
    const serie = folder.folder.path
    await moveProjectToFolder(path, serie)
    // cp gives all three the same manifest and so the same identity; the list still has to show
    // each of them.
    for (const name of ['Folge 2', 'Folge 3'])
      await cp(join(serie, 'Film'), join(serie, name), { recursive: true })
    await cp(serie, join(disk, 'Serie'), { recursive: true })
    await rm(serie, { recursive: true })
    // Takes the place of a link: the folder is gone from the projects folder, yet the path in
    // serie goes on working below.
    keepElsewhere(join(disk, 'Serie'))
    expect(await listed()).toEqual(['Film', 'Folge 2', 'Folge 3'])

    expect(await moveProjectToFolder(join(serie, 'Film'), null)).toMatchObject({ success: true })
    const folders = (await listAllProjects()).projects.map(({ folderPath }) => folderPath)
    // toSorted compares null as the text 'null', which comes after paths that begin with a slash.
    expect(folders.toSorted()).toEqual([serie, serie, null])
    expect(await moveProjectToFolder(path, serie)).toMatchObject({ success: true })
    expect(await deleteProject(join(serie, 'Folge 2'), { toTrash: true })).toMatchObject({ success: true })
    expect(await listed()).toEqual(['Film', 'Folge 3'])
    await purgeTrash()
    // Film was taken out of Serie and put back, yet its files lie beside Serie on the same disk:
    // the first move kept them on their disk, the second left them there.
    expect((await readdir(disk)).sort()).toEqual(['Film', 'Serie'])

    await deleteFolder(serie, { force: true })
    await purgeTrash()
    // Film goes with its folder although its files lie outside of disk/Serie.
    expect(await Promise.all(['Film', 'Serie/Folge 3'].map((name) => pathExists(join(disk, name))))).toEqual([
      false,
      false,
    ])
  },
)

test.runIf(process.platform === 'linux')(
  'a disk that sleeps holds up no other project, and is listed when it is awake',
  async () => {
    const disk = await mkdtemp('/dev/shm/zq-asleep-')
    onTestFinished(() => rm(disk, { recursive: true, force: true }))
    await copyProject(path, 'Kopie', { place: join(disk, 'Kopie') })
    expect(await listed()).toEqual(['Film', 'Kopie'])
    askDisksInTurn()
    let wake = () => {}
    // Keeps the disk busy with a promise that settles only when wake is called, as a disk does
    // that has to spin up first.
    const asleep = atDisk(disk, () => new Promise<void>((answer) => (wake = answer)))
    await copyProject(path, 'Noch eine', { place: join(place.root, '../Platte/Noch eine') })
    expect(await listed()).toEqual(['Film', 'Noch eine'])
    // The name counts as taken although the disk that holds Kopie gives no answer.
    expect(await createProject('Kopie')).toMatchObject({ projectPath: join(place.root, 'Kopie (2)') })
    // Has to come before the await, which would otherwise never end.
    wake()
    // It would have failed by now, had the list waited for it.
    await asleep
    expect(await listed()).toEqual(['Film', 'Kopie', 'Kopie (2)', 'Noch eine'])
  },
)

test('while the projects folder is away, a Project Folder of another disk is one that is not listed', async () => {
  const folder = join(place.root, 'Stick', 'Reise')
  await mkdir(folder, { recursive: true })
  await writeFile(join(folder, FOLDER_MARKER), '{"id":"reise"}')
  // The second argument is a projects folder that doesn't exist. The answer has to be false and
  // not an error, even with a valid marker in the folder.
  expect(await isListed(folder, join(place.root, 'weg'))).toBe(false)
})
