/*
 * Plays through what becomes of the projects when the disk under their folder goes away, comes
 * back or was none to begin with. Most cases write a configuration, have the root looked up again
 * through setBasePath, and then list, create or restore projects through the project manager. What
 * openRoot decides shows in the answers and in which folders exist. The cases share one set of
 * paths, and make the folders they need themselves.
 */
import {
  cpSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  writeFileSync,
} from 'node:fs'
import { symlink } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { beforeEach, expect, onTestFinished, test } from 'vitest'
import { givenProjectsRoot } from '@/tests/fixtures/projectsRoot'
import {
  createProject,
  deleteProject,
  listAllProjects,
  listTrashedProjects,
  restoreTrashedProject,
  setBasePath,
} from '../projectManager'
import { chooseRoot } from '../shelf/formerRoot'
import { keepElsewhere, linkElsewhere } from './elsewhere'

const place = givenProjectsRoot()
const listed = async () => (await listAllProjects()).projects.map(({ name }) => name).sort()
/**
 * The text is thrown by openRoot; a listing answers with it, while createProject rejects.
 */
const away = { success: false, error: expect.stringContaining('nicht erreichbar') }

/** As an earlier start left it. */
const startWith = (config: object) => {
  mkdirSync(place.userData, { recursive: true })
  writeFileSync(join(place.userData, 'config.json'), JSON.stringify(config))
  // Besides saving the path, this forgets the root found before, so the next call decides anew
  // from the configuration, as a new process would.
  return setBasePath(String(Object.entries(config).find(([name]) => name === 'projectsBasePath')?.[1] ?? ''))
}

// A folder that is no mount point any more stands for the unplugged disk.
let mountPoint: string
let root: string
beforeEach(() => {
  // Only paths are put together here: whether the mount point or the root exists is up to each
  // test.
  mountPoint = join(place.root, '../Platte')
  root = join(mountPoint, 'Projekte')
})

test.each([
  ['by its mark', () => ({ root })],
  ['by its mount point, as earlier versions did', () => ({ root, mountPoint })],
])(
  'a start without the disk of the projects says so, %s, and makes no folder in its place',
  async (_, disk) => {
    mkdirSync(mountPoint, { recursive: true })
    startWith({ projectsBasePath: root, projectsDisk: disk() })
    expect(await listAllProjects()).toMatchObject(away)
    await expect(createProject('Neu')).rejects.toThrow('nicht erreichbar')
    // openRoot has to throw before it reaches ensureFolder, or an empty root would now stand where
    // the disk belongs.
    expect(existsSync(root)).toBe(false)

    // Unsaved work finds another place, and is listed when the disk is back.
    const stick = join(place.root, '../Stick')
    mkdirSync(stick)
    const rescued = await createProject('Gerettet', { place: join(stick, 'Gerettet') })
    expect(rescued).toMatchObject({ success: true, projectPath: join(stick, 'Gerettet') })

    // Whoever has lost the disk goes on elsewhere, and comes back with what was made there.
    const other = join(place.root, '../Anderswo')
    mkdirSync(other)
    expect(await chooseRoot(other)).toBe(other)
    expect(await createProject('Neu')).toMatchObject({ success: true, projectPath: join(other, 'Neu') })
    expect(await listAllProjects()).toMatchObject({ formerRoot: null })
    await createProject('Versehen')
    await deleteProject(join(other, 'Versehen'), { toTrash: true, force: true })
    mkdirSync(root)
    // The mark alone brings the former root back into the answer. Its content doesn't matter, as
    // hasMark only asks whether the file can be reached.
    writeFileSync(join(root, '.zq-projects'), '')
    expect(await listAllProjects()).toMatchObject({ formerRoot: root })
    // With the stick away, the rescued project drops out of the list without an error, and returns
    // once the folder has its name again.
    renameSync(stick, `${stick}.weg`)
    await chooseRoot(root)
    expect(await listed()).toEqual(['Neu'])
    renameSync(`${stick}.weg`, stick)
    expect(await listed()).toEqual(['Gerettet', 'Neu'])
    // The project was thrown away under the other root, so its trash must have come along to this
    // one, too.
    await restoreTrashedProject((await listTrashedProjects()).projects[0]!.entryName)
    expect(await listed()).toEqual(['Gerettet', 'Neu', 'Versehen'])
    expect(await listAllProjects()).toMatchObject({ formerRoot: null })
  },
)

test('whoever stays where they went on without the disk has the projects of both', async () => {
  startWith({ projectsBasePath: root, projectsDisk: { root } })
  await chooseRoot(place.root)
  await createProject('Neu')
  cpSync(join(place.root, 'Neu'), join(root, 'Alt'), { recursive: true })
  writeFileSync(join(root, '.zq-projects'), '')
  expect(await listAllProjects()).toMatchObject({ formerRoot: root })
  // Null stands for staying: the root remains, the projects of the former one join the list, and
  // it is no longer offered.
  await chooseRoot(null)
  // Compared by folder, since Alt is a copy of Neu, with the same files in it.
  expect((await listAllProjects()).projects.map(({ path }) => basename(path)).sort()).toEqual(['Alt', 'Neu'])
  expect(await listAllProjects()).toMatchObject({ formerRoot: null })
})

test('what lies in the empty place of a disk is not taken for the projects, until the user says so', async () => {
  startWith({ projectsBasePath: root, projectsDisk: { root, mountPoint } })
  mkdirSync(root, { recursive: true })
  // A real project without a mark isn't enough: the mount point is known and no disk is there, so
  // the listing refuses until chooseRoot names this very folder.
  mkdirSync(join(root, 'Alt/timeline'), { recursive: true })
  writeFileSync(join(root, 'Alt/timeline/timeline_v1.json'), '{"tracks":[]}')
  expect(await listAllProjects()).toMatchObject(away)
  await chooseRoot(root)
  expect(await listed()).toEqual(['Alt'])
})

test('a home folder that was a disk of its own works on a computer where it is none', async () => {
  const home = join(place.root, '..')
  await createProject('Film')
  // The user data lies under this mount point, so isDiskAway answers false before it asks for the
  // disk.
  startWith({ projectsBasePath: place.root, projectsDisk: { root: place.root, mountPoint: home } })
  expect(await listed()).toEqual(['Film'])
})

test('what is saved on another disk while the projects are being listed is listed next, and only once', async () => {
  const paths = ['Erst', 'Dann'].map((name) => join(place.root, '../Platte', name))
  for (const path of [place.root, ...paths]) mkdirSync(path, { recursive: true })
  keepElsewhere(paths[0]!)
  // Both runs are under way when the second path is added. They may miss it, which is why a third
  // run follows; none of them may link a path twice.
  const listings = [linkElsewhere(place.root), linkElsewhere(place.root)]
  keepElsewhere(paths[1]!)
  await Promise.all(listings)
  await linkElsewhere(place.root)
  expect(readdirSync(place.root).sort()).toEqual(['Dann', 'Erst'])

  // One of the same name, while the first one's stick is away.
  renameSync(join(place.root, '../Platte'), join(place.root, '../Schublade'))
  // The link called Erst now leads nowhere, but still belongs to the first project. The newcomer
  // gets a number and doesn't replace it.
  const other = join(place.root, '../Stick/Erst')
  mkdirSync(other, { recursive: true })
  keepElsewhere(other)
  await linkElsewhere(place.root)
  expect(readdirSync(place.root).sort()).toEqual(['Dann', 'Erst', 'Erst (2)'])
})

// Every Linux has this second disk.
test.runIf(process.platform === 'linux')(
  'projects that were moved to another disk are away with it, and back with it',
  async () => {
    const disk = mkdtempSync('/dev/shm/zq-root-')
    onTestFinished(() => rmSync(disk, { recursive: true, force: true }))
    await createProject('Film')
    const [there, gone] = [join(disk, 'Projekte'), join(disk, 'weg')]
    cpSync(place.root, there, { recursive: true })
    rmSync(place.root, { recursive: true })
    await symlink(there, place.root)
    setBasePath('')
    expect(await listed()).toEqual(['Film'])
    // Listing has left the mark on the second disk and remembered the root without a mount point.
    expect(JSON.parse(readFileSync(join(place.userData, 'config.json'), 'utf8'))).toMatchObject({
      projectsDisk: { root: place.root },
    })
    renameSync(there, gone)
    expect(await listAllProjects()).toMatchObject(away)
    // The link leads nowhere now, so existsSync would say no; findRoot keeps the root only because
    // its disk is known.
    setBasePath('')
    expect(await listAllProjects()).toMatchObject(away)
    renameSync(gone, there)
    expect(await listed()).toEqual(['Film'])
    // Without the mark, the disk itself decides: diskAt still finds one under the root, so it
    // counts as present, and rememberDisk writes the mark again.
    rmSync(join(there, '.zq-projects'))
    expect(await listed()).toEqual(['Film'])
    // As “Projekt öffnen…” names it.
    await deleteProject(join(there, 'Film'), { toTrash: true, force: true })
    expect((await listTrashedProjects()).projects).toHaveLength(1)
  },
)
