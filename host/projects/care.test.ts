/*
 * Tries out, on real folders and files, what keeps a user's work from getting lost: gathering and
 * relinking media, copying and archiving projects, the journal of unsaved work, and the check of
 * the computer's clock. Most tests start from a new project with a short tone linked from outside,
 * then change the disk behind the program's back by renaming, linking or writing files. The result
 * is read back through the same functions or straight from the disk. The clock check remembers
 * earlier calls, so the order of its calls matters.
 */
import { execFileSync } from 'node:child_process'
import {
  existsSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { mkdir, rm } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { expect, test } from 'vitest'
import { toLocalMediaUrl } from '@/common/media'
import type { UnsavedWork } from '@/host/bridge'
import { runHandler, type Sender } from '@/host/handlers'
import { ffmpeg } from '@/tests/fixtures/keptMedia'
import { givenProjectsRoot } from '@/tests/fixtures/projectsRoot'
import { archiveProject } from './archive/archive'
import { changeIndex, loadIndex } from './assets/assetIndex'
import { gatherMedium } from './assets/gatherMedium'
import { importAsset } from './assets/importAsset'
import { relinkMedium } from './assets/relinkMedium'
import { getBasePath } from './disk/root'
import { registerCareHandlers } from './handlers/care'
import { setCurrentProject } from './opening/currentProject'
import { copyProject, createProject, openProject } from './projectManager'
import { isClockBelieved } from './shelf/clock'
import { readJournal, writeJournal } from './timeline/journal'
import { loadTimeline, saveTimeline } from './timeline/timelineManager'

givenProjectsRoot()

async function projectWithOutsideFile() {
  const project = await createProject('Reise')
  if (!project.success) throw new Error(project.error)
  // Beside the folder of all projects, not in it, so the tone counts as external. Blanks and a
  // long dash in the name have to survive as well.
  const outside = join(dirname(getBasePath()), 'Karte', 'Ton – 1.wav')
  await mkdir(dirname(outside), { recursive: true })
  ffmpeg('-f', 'lavfi', '-i', 'sine=d=1', outside)
  const linked = await importAsset(project.projectPath, outside, 'link')
  if (!linked.success) throw new Error(linked.error)
  return { path: project.projectPath, outside, uuid: linked.uuid }
}

test('a gathered medium stays itself and outlives its source', async () => {
  const { path, outside, uuid } = await projectWithOutsideFile()
  const record = () => loadIndex(path).then(({ assets }) => assets[uuid]!)
  expect(await record()).toMatchObject({ storage: 'external' })
  // Its clips play it, and its card stays away.
  await changeIndex(path, ({ assets }) => Object.assign(assets[uuid]!, { removed: true }))
  // Told that the file is the same, `relinkMedium` takes over what `keptOf` gives of the old
  // record; the removed mark comes along through `removedAs`.
  expect(await relinkMedium(path, uuid, outside, true)).toMatchObject({ success: true })
  expect(await record()).toMatchObject({ storage: 'external', removed: true })
  // Whoever has given up on a large file begins anew while it is still copied.
  const gatherAfter = (ms: number) => sleep(ms).then(() => gatherMedium(path, uuid, outside))
  // The second call starts 20 ms after the first, which may still be copying. Both must come to an
  // end without disturbing each other.
  await Promise.all([0, 20].map(gatherAfter))
  // One file means that the second call made no further copy and that no half-written one was left
  // behind.
  expect(readdirSync(join(path, 'assets/media/audio'))).toHaveLength(1)
  // With the source gone, the check for the file below can succeed through the copy in the project
  // alone.
  await rm(outside)
  expect(await record()).toMatchObject({ storage: 'internal', filename: 'Ton – 1.wav', removed: true })
  expect(existsSync(join(path, (await record()).local_path!))).toBe(true)
})

test.each(['elsewhere', 'in the project'])(
  'what a medium played before stays in the project when its new file, which lies %s, is gathered there',
  async (place) => {
    const { path, outside } = await projectWithOutsideFile()
    const first = await importAsset(path, outside, 'copy')
    if (!first.success) throw new Error(first.error)
    // In the second case the file lies in the project's top folder, so `relinkMedium` notes it as
    // internal with a relative path, and gathering starts from a file that is inside already.
    const other = join(place === 'elsewhere' ? dirname(outside) : path, 'Ton – 2.wav')
    ffmpeg('-f', 'lavfi', '-i', 'sine=d=2', other)
    // As the file is said to be another one, what was made of the old one is removed; the old copy
    // itself must not go with it.
    expect(await relinkMedium(path, first.uuid, other, false)).toMatchObject({ success: true })
    const gathered = await gatherMedium(path, first.uuid, other)
    if (!gathered.success) throw new Error(gathered.error)
    // Tones of one and two seconds differ in size, so the lengths show whether gathering wrote the
    // new file over the old copy.
    const held = [first, gathered].map(
      ({ metadata }) => readFileSync(join(path, metadata.local_path!)).length,
    )
    expect(held).toEqual([outside, other].map((file) => readFileSync(file).length))
  },
)

test('a file that lies in the place of its copy already outlives an import that fails', async () => {
  const { path, outside } = await projectWithOutsideFile()
  const first = await importAsset(path, outside, 'copy')
  if (!first.success) throw new Error(first.error)
  const file = join(path, first.metadata.local_path!)
  const facts = {
    // Throws as soon as the import reads the width, which makes it fail without a broken file.
    get width(): number {
      throw new Error('unreadable')
    },
  }
  // Source and target are the same file here, as the id is that of the first import. Tidying up
  // after the failure must not take the target away, since that would be the user's source.
  expect(await importAsset(path, file, 'copy', facts, first.uuid)).toMatchObject({ success: false })
  expect(existsSync(file)).toBe(true)
})

test('new media follow a folder that the user has moved to another disk', async () => {
  const { path, outside, uuid } = await projectWithOutsideFile()
  await gatherMedium(path, uuid, outside)
  const [media, disk] = [join(path, 'assets/media'), join(getBasePath(), '../Platte')]
  renameSync(media, disk)
  // The project finds its media folder under the old path still, but now through a link.
  symlinkSync(disk, media)
  expect(await openProject(path)).toMatchObject({ success: true })
  expect(await importAsset(path, outside, 'copy')).toMatchObject({ success: true })
  // The gathered tone and the new copy: the second import has gone through the link and made no
  // new folder in its place.
  expect(readdirSync(join(disk, 'audio'))).toHaveLength(2)
})

test('what is saved at another place has all media in it: linked ones, moved ones and those that found no room', async () => {
  const { path, outside, uuid } = await projectWithOutsideFile()
  const inside = await importAsset(path, outside, 'copy')
  if (!inside.success) throw new Error(inside.error)
  const [media, disk] = [join(path, 'assets/media'), join(getBasePath(), '../Platte')]
  renameSync(media, disk)
  symlinkSync(disk, media)
  // Three kinds of media: one linked from outside, one that the timeline names but the index has
  // no record of, and one copied into the project, whose folder has moved behind a link.
  const places = { [uuid]: outside, lose: outside, [inside.uuid]: join(path, inside.metadata.local_path!) }
  const clip = { type: 'audio', start: 0, duration: 1 }
  const entries = Object.entries(places).map(([id, path]) => ({ ...clip, id, mediaId: id, path }))
  await saveTimeline(path, { tracks: [{ id: 't', type: 'audio', clips: entries }], media: entries } as never)

  // Outside the folder of all projects. Just the parent is made, and the last part is left for the
  // copy to create.
  const place = join(getBasePath(), '../Stick/Reise')
  await mkdir(dirname(place))
  expect(await copyProject(path, 'Reise', { place, withLinked: true })).toMatchObject({ success: true })
  // Everything that the copy was made from goes away, so a path that still leads there is found
  // out by `existsSync`.
  for (const gone of [path, disk, dirname(outside)]) await rm(gone, { recursive: true })
  const copy = await loadTimeline(place)
  if (!copy.success) throw new Error(copy.error)
  const files = [...copy.timeline.media!, ...copy.timeline.tracks[0]!.clips].map((entry) => entry.path!)
  // The same three entries serve as media and as clips, hence six paths to check.
  expect(files).toHaveLength(6)
  for (const file of files) expect([file.startsWith(place), existsSync(file)]).toEqual([true, true])

  // Another film may lie there by now.
  await changeIndex(place, ({ assets }) => {
    const [record] = Object.values(assets)
    // From now on the index of the copy has a record that names the outside path as its own
    // source.
    assets.neu = { ...record!, uuid: 'neu', storage: 'external', local_path: null, original_path: outside }
  })
  await saveTimeline(place, { tracks: [{ id: 't', type: 'audio', clips: entries }], media: [] } as never)
  const later = await loadTimeline(place)
  // The clips were saved with their former paths again. The first is that of the linked tone, and
  // as a record claims this path, it must not be turned to the copied file, even though nothing
  // lies there at the moment.
  expect(later.success && later.timeline.tracks[0]!.clips[0]!.path).toBe(outside)
})

test('an archive is whole, and opens with all media as a project where it is unpacked', async () => {
  const { path, uuid } = await projectWithOutsideFile()
  // As somebody else's project may say.
  const secret = join(getBasePath(), '../id_rsa')
  writeFileSync(secret, 'geheim')
  await changeIndex(path, ({ assets }) => {
    // The record is that of a proper linked tone, but its source is a text file with a key's name.
    // The archive must not carry it along.
    assets.fremd = { ...assets[uuid]!, uuid: 'fremd', original_path: secret }
  })
  writeFileSync(join(path, 'assets/media/video/groß & weit.bin'), Buffer.alloc(3_000_000, 7))
  writeFileSync(join(path, 'cache/thing'), 'made again')
  const target = join(getBasePath(), 'Reise.zip')
  const percents: number[] = []
  await archiveProject(path, target, (percent) => percents.push(percent), undefined, true)
  expect(percents.at(-1)).toBe(100)
  // Python's own zip module reads the archive, so the format is judged by a program that had no
  // part in writing it.
  const python = (...args: string[]) =>
    execFileSync('python3', ['-m', 'zipfile', ...args], { encoding: 'utf8' })
  expect(python('-t', target)).toContain('Done testing')
  const elsewhere = join(getBasePath(), 'Anderswo')
  python('-e', target, elsewhere)
  const unpacked = join(elsewhere, 'Reise')
  expect(readFileSync(join(unpacked, 'assets/media/video/groß & weit.bin'))).toHaveLength(3_000_000)
  expect(existsSync(join(unpacked, 'cache/thing'))).toBe(false)
  expect(await openProject(unpacked)).toMatchObject({ success: true, integrityIssues: [] })
  const { [uuid]: linked, fremd } = (await loadIndex(unpacked)).assets
  // Its record stays as it was, pointing elsewhere, while the tone's record has been turned to a
  // file within the unpacked project.
  expect(fremd).toMatchObject({ storage: 'external' })
  expect([linked!.storage, existsSync(join(unpacked, linked!.local_path!))]).toEqual(['internal', true])
  // Nothing is copied into the project itself.
  expect((await loadIndex(path)).assets[uuid]).toMatchObject({ storage: 'external' })
})

test('a file that a project names elsewhere comes along only when the user says so', async () => {
  const { path, outside } = await projectWithOutsideFile()
  const target = join(getBasePath(), 'Reise.zip')
  const asked: (string | undefined)[] = []
  const packedAfter = async (answer: number) => {
    // Stands in for the dialog: it notes the details shown to the user and answers with the number
    // of a button.
    registerCareHandlers(async ({ detail }) => {
      asked.push(detail)
      return answer
    })
    // A window that stays open: its signal is not aborted, and progress messages go nowhere.
    const sender = { gone: new AbortController().signal, notifyKey() {} } as unknown as Sender
    await runHandler(sender, 'project:archive', ['a', { projectPath: path, targetPath: target }])
    return execFileSync('python3', ['-m', 'zipfile', '-l', target], { encoding: 'utf8' })
  }
  // Answer 0 leaves the linked tone out, and answer 1 packs it. The archive is written to the same
  // target, so the second run replaces the first.
  expect(await packedAfter(0)).not.toContain('.wav')
  expect(await packedAfter(1)).toContain('.wav')
  // The question comes both times and names the file and the folder it lies in; an earlier answer
  // is not remembered.
  expect(asked).toEqual(Array(2).fill(`${basename(outside)} → ${dirname(outside)}`))
})

test('an archive and a copy made while the project is saved hold only what is whole', async () => {
  const { path } = await projectWithOutsideFile()
  const half = [
    'assets/proxies/a.partial.mp4',
    'draft_cover.jpg.part-0123456789ab',
    'project.json.tmp.0123456789ab',
  ]
  // Names as unfinished writes have them: a proxy, a cover and a manifest. Neither the archive nor
  // the copy may contain them.
  for (const name of half) writeFileSync(join(path, name), 'half')
  writeFileSync(join(path, 'assets/media/video/a.bin'), Buffer.alloc(3_000_000))
  await writeJournal(path, '{}')
  const target = join(getBasePath(), 'Reise.zip')
  // Its first progress comes when all files are listed.
  await archiveProject(path, target, () => rmSync(join(path, 'timeline/unsaved.json'), { force: true }))
  const packed = execFileSync('python3', ['-m', 'zipfile', '-l', target], { encoding: 'utf8' })
  expect(packed).toContain('assets/media/video/a.bin')
  expect(packed).not.toContain('unsaved.json')
  const copy = await copyProject(path, 'Kopie')
  if (!copy.success) throw new Error(copy.error)
  for (const name of half) {
    expect(packed).not.toContain(name)
    expect(existsSync(join(copy.projectPath, name))).toBe(false)
  }
})

test('what was not saved is there again until it is', async () => {
  const { path } = await projectWithOutsideFile()
  expect(await readJournal(path)).toBeNull()
  const journal = { entries: [{ timestamp: 5, label: 'Schnitt' }], timeline: { tracks: [] } } as never
  await writeJournal(path, JSON.stringify(journal))
  expect(await readJournal(path)).toMatchObject(journal)
  await writeJournal(path, null)
  expect(await readJournal(path)).toBeNull()

  // Who is killed right after a save finds nothing older offered, but what came during the save.
  await writeJournal(path, JSON.stringify(journal))
  // A save makes the journal written before it needless, so it is gone afterwards.
  await saveTimeline(path, { tracks: [] })
  expect(await readJournal(path)).toBeNull()
  await writeJournal(path, JSON.stringify(journal))
  // Not awaited on purpose: the next journal is written while the save runs. It may hold edits
  // that the save does not include, so the save must leave it in place.
  const saving = saveTimeline(path, { tracks: [] })
  await writeJournal(path, JSON.stringify(journal))
  await saving
  expect(await readJournal(path)).toMatchObject(journal)
})

test('what a slow disk has not written yet when a project is saved and closed is not offered as lost', async () => {
  const { path } = await projectWithOutsideFile()
  const file = join(path, 'timeline/unsaved.json')
  await setCurrentProject(path)
  // Thirty million characters take a while to write, which makes any disk a slow one.
  const work = (label: string) => JSON.stringify({ entries: [{ label }], text: 'x'.repeat(3e7) })
  const edits = ['Schnitt', 'Titel'].map((label) => writeJournal(path, work(label)))
  // Asked for while the two large writes are still under way. Neither may put its file back after
  // this, or saved work would be offered as lost.
  void writeJournal(path, null)
  await Promise.all(edits)
  expect(existsSync(file)).toBe(false)

  void writeJournal(path, work('Ton'))
  // Closing the project has to wait for the write that was just begun; otherwise the last edits
  // would be missing here.
  await setCurrentProject(null)
  expect(existsSync(file)).toBe(true)
})

test('unsaved work that comes back gives up nothing that others have saved since', async () => {
  const { path } = await projectWithOutsideFile()
  registerCareHandlers(async () => 0)
  const found = () =>
    runHandler(null as never, 'timeline:readJournal', [path]) as Promise<{ journal: UnsavedWork }>
  await saveTimeline(path, { projectName: 'Hier' })
  const work = { entries: [{ timestamp: 5, label: 'Schnitt' }], timeline: { tracks: [] } }
  await writeJournal(path, JSON.stringify(work))
  // The timeline on disk is still the one that the journal was based on, so there is no other
  // state to keep.
  expect((await found()).journal).toMatchObject({ ...work, keptOther: undefined })

  const file = join(path, 'timeline/timeline_v1.json')
  // Another name and another time of saving make the file look like the work of somebody else.
  const theirs = { ...JSON.parse(readFileSync(file, 'utf8')), projectName: 'Dort', saved_at: '2026-01-01' }
  writeFileSync(file, JSON.stringify(theirs))
  // Reading the journal keeps their timeline as an earlier state and gives its name, before the
  // next save writes over the file.
  const { keptOther } = (await found()).journal
  await saveTimeline(path, { projectName: 'Hier' })
  expect(await loadTimeline(path, keptOther)).toMatchObject({ timeline: { projectName: 'Dort' } })
})

test('what a killed process left outlives a save that does not know it', async () => {
  const { path } = await projectWithOutsideFile()
  const left = { entries: [{ timestamp: 5, label: 'Schnitt' }], timeline: { tracks: [] } }
  // Written past `writeJournal`, so this process knows nothing of it, just as after a crash.
  writeFileSync(join(path, 'timeline/unsaved.json'), JSON.stringify(left))
  // A save clears the journal that this process wrote. This one holds work that nobody has seen
  // yet, and must stay.
  await saveTimeline(path, { tracks: [] })
  expect(await readJournal(path)).toMatchObject(left)
  writeFileSync(
    join(path, '.lock'),
    JSON.stringify({ pid: process.ppid, openedAt: new Date().toISOString() }),
  )
  expect(await readJournal(path), 'of a process that still runs').toBeNull()
  rmSync(join(path, '.lock'))
  writeFileSync(join(path, 'timeline/unsaved.json'), '{"entries":[')
  // A cut-off journal has to raise an error: null would mean that there was no unsaved work.
  await expect(readJournal(path), 'nobody may take it for nothing').rejects.toThrow()
})

test('what is edited while another computer has the project is kept, and offered once that one has left', async () => {
  const { path } = await projectWithOutsideFile()
  const work = (label: string) => JSON.stringify({ entries: [{ label }], timeline: { tracks: [] } })
  const theirs = join(path, 'timeline/unsaved.json')
  writeFileSync(theirs, work('Dort'))
  // The other host name is what counts: a process number says nothing about a process on another
  // computer.
  const lock = { pid: 1, hostname: 'studio', openedAt: new Date().toISOString() }
  writeFileSync(join(path, '.lock'), JSON.stringify(lock))
  registerCareHandlers(async () => 0)
  const pieces = [work('Hier')]
  const sender = { gone: new AbortController().signal } as Sender
  await runHandler(sender, 'timeline:writeJournal', [path, { id: 1, from: null, pieces }])
  // The journal in the project belongs to the other computer while its lock is there, so the edits
  // made here must be kept somewhere else.
  expect(readFileSync(theirs, 'utf8')).toContain('Dort')
  rmSync(join(path, '.lock'))
  // With the lock gone, the work from this computer is offered, not the text that still lies in
  // the project.
  expect((await readJournal(path))?.entries).toMatchObject([{ label: 'Hier' }])
})

test('unsaved work of a project that was moved since finds its files there', async () => {
  const { path, outside } = await projectWithOutsideFile()
  const cleaned = await importAsset(path, outside, 'copy')
  if (!cleaned.success) throw new Error(cleaned.error)
  // Gives the two forms in which a clip names a file, a plain path and a media address, for any
  // folder the project may lie in.
  const filesIn = (folder: string) => ({
    reversedMediaPath: join(folder, 'cache/reversed/0123456789ab_reversed.mp4'),
    props: { audio: { url: toLocalMediaUrl(join(folder, cleaned.metadata.local_path!)) } },
  })
  const clips = [{ id: 'c', ...filesIn('/before') }]
  await writeJournal(path, JSON.stringify({ entries: [], timeline: { tracks: [{ clips }] } }))
  const found = await readJournal(path)
  // Both must lead to the present folder. The reversed film was not made here, so its path is
  // changed without the file being there.
  expect(found?.timeline.tracks).toMatchObject([{ clips: [filesIn(path)] }])
})

test('what is not saved yet outlives a project whose disk takes nothing', async () => {
  const { path } = await projectWithOutsideFile()
  const work = (label: string) => JSON.stringify({ entries: [{ label }], timeline: { tracks: [] } })
  const found = async () => (await readJournal(path))?.entries.map(({ label }) => label)
  await writeJournal(path, work('Schnitt'))
  // To the program this looks like a disk that was pulled out: the path is simply gone.
  renameSync(path, `${path}-fort`)
  await writeJournal(path, work('Titel'))
  // Writing must not create the folder anew, as a disk that comes back could then not take its old
  // path.
  expect(existsSync(path)).toBe(false)
  // The same disk under another name.
  renameSync(`${path}-fort`, `${path}-1`)
  // The journal on the disk still says `Schnitt`. The newer one, written while the disk was away,
  // must win and must be found by the project, not by its path.
  expect((await readJournal(`${path}-1`))?.entries).toEqual([{ label: 'Titel' }])
  renameSync(`${path}-1`, path)
  expect(await found()).toEqual(['Titel'])
  await writeJournal(path, work('Ton'))
  expect(await found()).toEqual(['Ton'])
  // Clears both places; otherwise the older text kept elsewhere would come up again.
  await writeJournal(path, null)
  expect(await found()).toBeUndefined()

  await rm(path, { recursive: true })
  await writeJournal(path, work('Farbe'))
  expect(await found()).toEqual(['Farbe'])
  await createProject('Reise')
  // The path is the same as before, so it alone must not decide whose work this is.
  expect(await found(), 'a new project of the same name has no part in it').toBeUndefined()
})

test('a clock that was ahead neither hides new states nor empties the trash', async () => {
  const { path } = await projectWithOutsideFile()
  const history = join(path, 'timeline/history')
  // A state as a clock far ahead would have named it. By plain time, each later save would sort
  // before it.
  writeFileSync(join(history, 'timeline_2999-01-01T00-00-00-000Z.json'), '{}')
  await saveTimeline(path, { tracks: [] })
  // The new name is one millisecond after the latest state, not the present time, so it still
  // sorts last.
  expect(readdirSync(history).toSorted().at(-1)).toBe('timeline_2999-01-01T00-00-00-001Z.json')

  const [now, day] = [Date.now(), 24 * 60 * 60 * 1000]
  // Each answer depends on the calls before it. The leap from day 1 to day 90 is doubted, and so
  // is one millisecond more; by day 94 the clock has gone on long enough to be believed. Going
  // back to day 2 is believed at once.
  const believed = [now, now + day, now + 90 * day, now + 90 * day + 1, now + 94 * day, now + 2 * day]
  expect(believed.map(isClockBelieved)).toEqual([true, true, false, false, true, true])
})

test.each([7.1, 30])('who comes every %i days has an empty trash in the end', (pause) => {
  // Beyond the 94 days of the test before, whose times are still remembered.
  const from = Date.now() + 200 * 24 * 60 * 60 * 1000
  const visits = Array.from({ length: 6 }, (_, index) => from + index * pause * 24 * 60 * 60 * 1000)
  isClockBelieved(from + 1)
  // For pauses of 7.1 days the visits fall on days 0, 7.1 and so on up to 35.5. The first pause is
  // doubted, but the same pause again is taken as a habit, so the trash gets its turn from the
  // third visit on.
  expect(visits.map(isClockBelieved)).toEqual([true, false, true, true, true, true])
  // The clock of such a computer can be wrong, too.
  expect(isClockBelieved(visits.at(-1)! + 20 * 365 * 24 * 60 * 60 * 1000)).toBe(false)
})
