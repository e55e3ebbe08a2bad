/*
 * Checks saving and loading of timelines against real files: each test creates a project, saves or
 * damages something in it, and looks at the JSON on the disk or at what loading answers. The first
 * tests are about what a save writes into the timeline and the manifest. Later ones cover fields
 * of later versions, simultaneous saves, versions by name and media paths after a move. The last
 * ones follow the history folder, which has to receive whatever a save would otherwise overwrite
 * unseen, and the answer to a timeline that is only partly readable.
 */
import { link, readdir, readFile, rename, rm, symlink, utimes, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { editorInitialState, syncedReducer } from '@/common/editing'
import { Desk } from '@/common/graphics/testing'
import { toLocalMediaUrl } from '@/common/media'
import {
  type EditorState,
  FILE_FIELDS,
  loadProjectPayload,
  type MediaItem,
  type TimelineState,
  timelineStateOf,
} from '@/common/project'
import { givenProjectsRoot } from '@/tests/fixtures/projectsRoot'
import { createProject } from '../shelf/createProject'
import { autoSave, keepLastState, loadTimeline, saveTimeline, seeAnew } from './timelineManager'

givenProjectsRoot()

/**
 * Ends at 10 + 5 = 15, the length that many of the tests below expect.
 */
const clip = { id: 'c', type: 'video', start: 10, duration: 5 } as const
const tracks = [{ id: 't1', name: 'V', type: 'video', clips: [clip] }] as TimelineState['tracks']

/**
 * A failed creation throws here, so that no test goes on without a project. `read` parses the file
 * anew at each call and thus shows what the latest save left.
 */
async function newProject() {
  const project = await createProject('Film')
  if (!project.success) throw new Error(project.error)
  const read = async (file: string) => JSON.parse(await readFile(join(project.projectPath, file), 'utf8'))
  return { path: project.projectPath, read }
}

test('a save keeps the length of the clips, not the one the editor remembers', async () => {
  const { path, read } = await newProject()
  // The 40 loses against the 15 of the clip. Zoom 0 is saved as 1, yet an in point of 0 and
  // `snapping: false` stay: not everything falsy may be replaced by a default.
  await saveTimeline(path, { tracks, projectDuration: 40, zoom: 0, timelineInPoint: 0, snapping: false })
  const saved = await read('timeline/timeline_v1.json')
  expect(saved).toMatchObject({
    duration: 15,
    zoom: 1,
    timelineInPoint: 0,
    timelineOutPoint: null,
    snapping: false,
    canvasSettings: { aspectRatio: '16:9' },
  })
  // Compares arrays, so the order of the keys counts too: these four have to open the file.
  expect(Object.keys(saved).slice(0, 4)).toEqual(['version', 'saved_at', 'duration', 'tracks'])
  expect(await read('project.json')).toMatchObject({
    name: 'Film',
    duration: 15,
    last_saved_at: saved.saved_at,
  })

  // This state has no tracks to measure, so the remembered length is all there is, and it counts.
  await saveTimeline(path, { projectDuration: 40 })
  expect((await read('project.json')).duration).toBe(40)
})

test('a project is as long as the multicam film that lies beside its recordings', async () => {
  const { path, read } = await newProject()
  // The same clip, but starting at 0: this composition ends at 5, while the main tracks end at 15.
  // The manifest has to take the 5.
  const compositions = [{ id: 'cut', tracks: [{ ...tracks![0]!, clips: [{ ...clip, start: 0 }] }] }]
  await saveTimeline(path, { tracks, editorExtensions: { compositions, lastCompositionId: 'cut' } as never })
  expect((await read('project.json')).duration).toBe(5)
})

test('a graphic is listed in the format of the composition that films show', async () => {
  const { path, read } = await newProject()
  // A rate of 25/1 is listed as the plain number 25, and the size goes into `resolution`.
  const { doc } = new Desk().run('comp.settings', { width: 1080, height: 1920, fps: { num: 25, den: 1 } })
  await saveTimeline(path, { editorExtensions: { graphicDocument: doc } as never })
  expect(await read('project.json')).toMatchObject({ resolution: { width: 1080, height: 1920 }, fps: 25 })
})

test('the logs of a project add nothing to a file that has a second name elsewhere', async () => {
  const { path } = await newProject()
  const [theirs, log] = [join(path, '../Notizen.txt'), join(path, 'logs/autosave.log')]
  await writeFile(theirs, 'Milch')
  // The log has to go first, since a link can't be made where a file already lies. After that both
  // names lead to the same content, and a line added to the log would show up in the note.
  await rm(log)
  await link(theirs, log)
  expect(await autoSave(path, { tracks })).toMatchObject({ success: true })
  expect(await readFile(theirs, 'utf8')).toBe('Milch')
})

test('a project is saved while the disk that has its versions is away', async () => {
  const { path, read } = await newProject()
  await rm(join(path, 'timeline/history'), { recursive: true })
  // The link leads nowhere, so no snapshot can be written there. The save must still succeed and
  // write the timeline itself.
  await symlink('/nirgends/Platte', join(path, 'timeline/history'))
  expect(await saveTimeline(path, { tracks })).toMatchObject({ success: true })
  expect(await read('timeline/timeline_v1.json')).toMatchObject({ duration: 15 })
})

test('every field that the table saves comes back from the file, and so does what a later version saved', async () => {
  const { path, read } = await newProject()
  // These fields get values of a fitting kind, and 15 is also where the clip ends. Each other
  // field gets its own name and position as text, so two fields that were mixed up would show.
  const uneven = { canvasSettings: { width: 1234, height: 567 }, fps: 24, zoom: 33, projectDuration: 15 }
  const values = Object.fromEntries(
    FILE_FIELDS.map((field, n) => [field, uneven[field as 'fps'] ?? `${field}${n}`]),
  )
  // `tracks`, `editorExtensions` and `version` replace the made-up texts. `hologram` and `haptics`
  // stand for what a later version adds.
  const given = {
    ...values,
    tracks,
    editorExtensions: { hologram: { depth: 7 } },
    version: '1.99.0',
    haptics: [3, 5],
  }
  await saveTimeline(path, given as unknown as TimelineState)
  // The length is left out of the comparison, because the file holds it as `duration`.
  const { projectDuration: _, ...kept } = given as Record<string, unknown>
  expect(await read('timeline/timeline_v1.json')).toMatchObject(kept)
})

test('a project of a later version is saved with all that this one does not know', async () => {
  const { path, read } = await newProject()
  const file = join(path, 'timeline/timeline_v1.json')
  const later = {
    ...(await read('timeline/timeline_v1.json')),
    version: '1.99.0',
    haptics: { strength: 3 },
    editorExtensions: { hologram: { depth: 7 }, masterVolume: 80 },
  }
  await writeFile(file, JSON.stringify(later))
  const loaded = await loadTimeline(path)
  if (!loaded.success) throw new Error(loaded.error)
  // Goes the whole way of an open project: from the file through the payload into the editor's
  // state, and from there back into a save. A field dropped at any of these steps would be missing
  // below.
  const state = syncedReducer(editorInitialState, {
    type: 'LOAD_PROJECT',
    payload: loadProjectPayload(loaded.timeline),
  })
  // Only the volume is changed, from 80 to 60. The new value must win without taking its unknown
  // neighbour `hologram` along.
  await saveTimeline(path, timelineStateOf({ ...state, masterVolume: 60 }))
  expect(await read('timeline/timeline_v1.json')).toMatchObject({
    version: '1.99.0',
    haptics: { strength: 3 },
    editorExtensions: { hologram: { depth: 7 }, masterVolume: 60 },
  })

  // 1.99.0 was loaded above, but a higher first number is refused with a message instead of being
  // read wrongly.
  const misread = JSON.stringify({ ...later, version: '2.0.0' })
  await writeFile(file, misread)
  expect(await loadTimeline(path)).toMatchObject({ error: expect.stringContaining('neueren Fassung') })
})

test('of many saves at once the last one asked for wins', async () => {
  const { path, read } = await newProject()
  // All four are asked for before the first has ended. Whatever happens to those in between, the
  // file must end with the fourth.
  await Promise.all([1, 2, 3, 4].map((n) => saveTimeline(path, { projectName: `Stand ${n}` })))
  expect((await read('timeline/timeline_v1.json')).projectName).toBe('Stand 4')
})

test('fifty snapshots stay, and states that pages keep beside them', async () => {
  const { path } = await newProject()
  const history = join(path, 'timeline/history')
  // Fifty files, from 10 to 59. The numbers have two digits throughout, so sorting by name is
  // sorting by age. The save adds one more, and number 10 has to make room.
  for (let n = 10; n < 60; n++) await writeFile(join(history, `timeline_2020-01-${n}.json`), '{}')
  // Without the prefix `timeline_` it is no snapshot: it neither counts towards the fifty nor is
  // cleared away.
  await writeFile(join(history, 'Rohschnitt.json'), '{"tracks":[]}')
  await saveTimeline(path, { projectName: 'Neu' })
  const names = await readdir(history)
  expect(names.filter((name) => name.startsWith('timeline_'))).toHaveLength(50)
  expect(names).not.toContain('timeline_2020-01-10.json')
  expect(await loadTimeline(path, 'Rohschnitt')).toMatchObject({ success: true })
  // The save's own snapshot sorts behind those of 2020. A version is asked for by its file name
  // without the ending.
  const newest = names
    .filter((name) => name.startsWith('timeline_'))
    .sort()
    .at(-1)!
  expect(await loadTimeline(path, newest.replace('.json', ''))).toMatchObject({
    timeline: { projectName: 'Neu' },
  })
})

// The version becomes part of a path, so what could lead out of the history folder is refused. The
// number breaks the declared type on purpose, since types are not checked when the program runs.
test.each(['../project', 'a/b', 5])('version %j is refused', async (version) => {
  const { path } = await newProject()
  expect(await loadTimeline(path, version as string)).toEqual({
    success: false,
    error: 'Invalid version parameter',
  })
})

test('a manifest that points outside of the project is not followed', async () => {
  const { path, read } = await newProject()
  await writeFile(
    join(path, 'project.json'),
    JSON.stringify({ ...(await read('project.json')), active_timeline: '../other/timeline.json' }),
  )
  // Saving and loading both have to fall back to the usual file. If only one did, the project
  // would open without what was just saved.
  await saveTimeline(path, { projectName: 'Innen' })
  expect(await read('timeline/timeline_v1.json')).toMatchObject({ projectName: 'Innen' })
  expect(await loadTimeline(path)).toMatchObject({ timeline: { projectName: 'Innen' } })
})

test.each([
  ['listed media', true, false],
  ['unlisted media', false, false],
  ['unlisted media of a composition', false, true],
  ['listed media of a composition', true, true],
  ['cleaned voice, all else being linked,', false, false],
])(
  'clips find their %s after a move, and other files stay where they are',
  async (kind, isListed, isInside) => {
    const { path } = await newProject()
    const local = 'assets/media/video/a b.mp4'
    const index = { version: '1.0.0', assets: { m1: { uuid: 'm1', local_path: local } } }
    await writeFile(join(path, 'assets/index.json'), JSON.stringify(index))
    const file = `${path}/${local}`
    // Names the file in each way a clip can: as a path, as a URL and as a URL with a query, which
    // has to survive the move. The cleaned voice has nothing but a URL deep within its props,
    // without a medium's id.
    const playing = (path: string) => {
      const url = toLocalMediaUrl(path)
      return kind.startsWith('cleaned')
        ? { ...clip, props: { audio: { url } } }
        : { ...clip, mediaId: 'm1', path, url, thumbnail: `${url}?size=5` }
    }
    const used = playing(file)
    // This folder begins with the same letters as the project's, but lies beside it. Comparing
    // paths without regard to the slash would wrongly move it along.
    const linked = { ...clip, id: 'd', path: `${path}-2/c.mp4`, url: toLocalMediaUrl(`${path}-2/c.mp4`) }
    // It was made in the folder that the project had before an earlier move.
    const medium = {
      id: 'm1',
      name: 'a b.mp4',
      type: 'video',
      original_path: `/Früher/${local}`,
    } as MediaItem
    const tracks = [{ id: 't1', name: 'V', type: 'video', clips: [used, linked] }] as EditorState['tracks']
    // The composition has the clips in every case, the main tracks only when `isInside` is false.
    // So one case has just the composition to tell the former folder by.
    await saveTimeline(path, {
      tracks: isInside ? [] : tracks,
      media: isListed ? [{ ...medium, path: file }] : [],
      editorExtensions: { compositions: [{ id: 'inner', name: 'inner', tracks }] },
    } as TimelineState)
    const elsewhere = `${path} Ablage`
    // Renamed behind the program's back, so the file still names the old folder everywhere when it
    // is loaded.
    await rename(path, elsewhere)
    const answer = await loadTimeline(elsewhere)
    if (!answer.success) throw new Error(answer.error)
    const moved = `${elsewhere}/${local}`
    // Only `path` follows the move; `original_path` still names the folder of before.
    expect(answer.timeline.media).toEqual(isListed ? [{ ...medium, path: moved }] : [])
    const { compositions } = answer.timeline.editorExtensions as Pick<EditorState, 'compositions'>
    for (const { clips } of [answer.timeline.tracks, compositions[0]!.tracks].flat())
      expect(clips).toEqual([playing(moved), linked])
  },
)

test('the last autosave becomes a state to return to, once', async () => {
  const { path } = await newProject()
  const states = () => readdir(join(path, 'timeline/history'))
  await keepLastState(path)
  // A project that was never saved has nothing to return to.
  expect(await states()).toEqual([])
  // With false as the third argument a save leaves no state in the history, so the one found below
  // comes from `keepLastState`. Its second call must not add the same state again.
  await saveTimeline(path, { tracks }, false)
  await keepLastState(path)
  await keepLastState(path)
  const [state, ...others] = await states()
  expect(others).toEqual([])
  // Valid JSON, but no timeline. It must not become a state, and the good one from before has to
  // stay and load.
  await writeFile(join(path, 'timeline/timeline_v1.json'), '{"tracks": 5}')
  await keepLastState(path)
  expect(await states()).toEqual([state])
  expect(await loadTimeline(path)).toEqual({ success: false, error: 'In dieser Datei steht keine Timeline.' })
  expect(await loadTimeline(path, state!.replace('.json', ''))).toMatchObject({
    timeline: { duration: 5 + 10 },
  })
})

test('a timeline that could not be read for a moment stays a state to return to', async () => {
  const { path, read } = await newProject()
  await saveTimeline(path, { tracks, projectName: 'Alles' }, false)
  const file = join(path, 'timeline/timeline_v1.json')
  await seeAnew(path)
  await rename(file, `${file}.away`)
  // A link to itself can't be opened, though the name is there. The real file is only set aside
  // and takes the link's place again by the second rename.
  await symlink('timeline_v1.json', file)
  expect(await loadTimeline(path)).toMatchObject({ success: false })
  await rename(`${file}.away`, file)
  // After the failed load an empty state is about to replace the full one. The save has to put
  // that into the history first and tell its name in `keptOther`.
  const answer = await saveTimeline(path, { tracks: [], projectName: 'Leer' }, false)
  const [state] = await readdir(join(path, 'timeline/history'))
  expect(answer).toMatchObject({ keptOther: state!.replace('.json', '') })
  expect(await read(`timeline/history/${state}`)).toMatchObject({ projectName: 'Alles' })
})

test('what another program has saved meanwhile stays a state to return to', async () => {
  const { path, read } = await newProject()
  await saveTimeline(path, { tracks, projectName: 'Hier' }, false)
  await saveTimeline(path, { tracks, projectName: 'Hier, weiter' }, false)
  const states = () => readdir(join(path, 'timeline/history'))
  // Changes the file's time but not its content, as a copy or a sync might. That alone is not
  // another's work, so the next save keeps no state.
  await utimes(join(path, 'timeline/timeline_v1.json'), 1, 1)
  await saveTimeline(path, { tracks, projectName: 'Hier, am Ende' }, false)
  expect(await states()).toEqual([])
  // Another name and another `saved_at`: this is what a save from elsewhere looks like, and it
  // must be kept before it is overwritten.
  const theirs = { ...(await read('timeline/timeline_v1.json')), projectName: 'Dort', saved_at: '2026-01-01' }
  await writeFile(join(path, 'timeline/timeline_v1.json'), JSON.stringify(theirs))
  const answer = await saveTimeline(path, { tracks, projectName: 'Hier' }, false)
  const [state, ...others] = await states()
  expect([others, (await read(`timeline/history/${state}`)).projectName]).toEqual([[], 'Dort'])
  expect(answer).toMatchObject({ keptOther: state!.replace('.json', '') })

  // The same foreign state again, but now it is loaded before the save. What has been seen here
  // needs no copy, so `keptOther` is undefined.
  await writeFile(join(path, 'timeline/timeline_v1.json'), JSON.stringify(theirs))
  await seeAnew(path)
  await loadTimeline(path)
  const next = await saveTimeline(path, { tracks, projectName: 'Hier, nach dem Öffnen' }, false)
  expect(next).toMatchObject({ success: true, keptOther: undefined })
})

test('lost clips are told before the rest is shown', async () => {
  const { path } = await newProject()
  // The second clip has no usable start. Loading names the kind and the number of what is lost
  // instead of dropping it silently.
  const broken = [{ ...tracks![0], clips: [clip, { ...clip, id: 'd', start: null }] }]
  await saveTimeline(path, { tracks: broken as unknown as TimelineState['tracks'] })
  expect(await loadTimeline(path)).toEqual({
    success: false,
    error: 'In der Timeline ist nicht alles lesbar: Clip (1×).',
  })
  // Asked for in place of a version, `remains` gives what is readable: clip `c` without `d`.
  const rest = await loadTimeline(path, 'remains')
  expect(rest).toMatchObject({ timeline: { tracks: [{ clips: [{ id: 'c' }] }] } })
})
