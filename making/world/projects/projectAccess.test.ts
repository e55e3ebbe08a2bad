/*
 * Checks that edits made to a project from outside its editor end up where they belong. The tests
 * put a project into memory, let a run edit it through followProject or
 * applyActionsToProjectOnDisk, and compare the saved file, the history of an open editor, or both.
 * What currentProject holds decides the way: with the project open there, edits go into the
 * editor's history, otherwise through the api into the file. The last tests turn to the temporary
 * copy of a source video and to names for new projects.
 */
import { afterEach, expect, test } from 'vitest'
import { createEditorHistory, type EditorAction } from '@/common/editing'
import { anyEdit, chance } from '@/common/editing/anyEdit/testing'
import { WORLDS } from '@/common/editing/anyEdit/worlds'
import { clip, layout, project, run, track } from '@/common/editing/testing'
import type { EditorState, MediaItem } from '@/common/project'
import { currentProject } from '@/making/world/projects'
import { withProjectAlone } from './alone'
import { applyActionsToProjectOnDisk } from './apply'
import { readFilm } from './film'
import { followProject } from './follow'
import { loadProjectState } from './load'
import { uniqueName } from './name'
import { resolveSourcePath } from './source'
import { openEditor, projectInMemory } from './testing'

const path = '/projects/film'
/**
 * Clip a fills 0–4 on track v, and w is empty, so clips added there by default never collide with
 * it.
 */
const start = () => project([track('v', [clip('a', 0, 4)]), track('w', [])])
const add = (id: string, at: number, trackId = 'w'): EditorAction => ({
  type: 'ADD_CLIP',
  payload: { trackId, clip: clip(id, at, 1) },
})
const medium = (id: string): MediaItem => ({ id, name: id, type: 'video' })
/**
 * Follows the order of the lists, not the time of the clips, so it also shows what was added
 * first.
 */
const ids = (state: { tracks: { clips: { id: string }[] }[] }) =>
  state.tracks.flatMap(({ clips }) => clips.map(({ id }) => id))

// The open project is shared by all tests, and they use the same path: one left open would take
// the edits of the next test.
afterEach(() => currentProject.set(null))

test('a run keeps what others saved since it began', async () => {
  const disk = projectInMemory(path, start())
  const mine = await followProject(path, { api: disk.api, graceMs: () => 0 })
  mine.apply([add('mine', 0)])
  // Saved after the run has read the project and before it commits. A commit that wrote the run's
  // own state would lose this clip.
  disk.write(run(start(), add('theirs', 5)))
  await mine.commit()
  // The clip theirs starts at 5 and mine at 0, yet mine comes last: its edit was put on top of the
  // newer state.
  expect(disk.clips()).toEqual(['a', 'theirs', 'mine'])
  mine.apply([add('next', 8)])
  await mine.commit()
  expect(disk.clips()).toEqual(['a', 'theirs', 'mine', 'next'])
  expect(mine.changes).toHaveLength(2)
  // Nothing is pending after the second commit, so a third one must not write again.
  await mine.commit()
  expect(disk.saves).toHaveLength(2)
})

test('an editor that opens in time takes the edits as one step, and nothing is written past it', async () => {
  const disk = projectInMemory(path, start())
  // With a minute of grace the commit still waits when the editor opens; with 0, as in other
  // tests, it would not.
  const mine = await followProject(path, { api: disk.api, graceMs: () => 60_000 })
  mine.apply([add('one', 0)])
  mine.apply([add('two', 2)])
  // Not awaited yet, because the editor has to open while the commit is under way.
  const committed = mine.commit()
  const { history } = openEditor(path, start())
  await committed
  expect(disk.saves).toEqual([])
  expect(ids(history.getState())).toEqual(['a', 'one', 'two'])
  // The first entry stands for the state at opening and is cut off. Both applied edits share the
  // one entry that remains, so a single undo takes them back together.
  expect(history.historyStack.map(({ actionLabel }) => actionLabel).slice(1)).toEqual(['KI-Bearbeitung'])
  history.undo()
  expect(ids(history.getState())).toEqual(['a'])
  // From here on an edit shows in the editor at once, without a commit.
  mine.apply([add('live', 0)])
  expect(ids(history.getState())).toEqual(['a', 'live'])
})

// Clips a, b and c fill 0–4, 4–8 and 8–12. Taking out 9–11 leaves c as 8–9 and 9–10, and deleting
// a then pulls everything forward by 4, which gives 4–5 and 5–6. Were the range taken out only at
// the commit, after the delete, c would already end at 8 and 9–11 would miss it.
test('whoever comes back during a run finds its changes, and what is then deleted by hand moves none of them', async () => {
  const row = ['a', 'b', 'c'].map((id, at) => clip(id, at * 4, 4))
  const film = project([track('t1', row)])
  const disk = projectInMemory(path, film)
  const mine = await followProject(path, { api: disk.api, graceMs: () => 0 })
  mine.apply([{ type: 'EXTRACT_RANGE', payload: { inTime: 9, outTime: 11 } }])
  const { history } = openEditor(path, film)
  history.apply([{ type: 'DELETE_CLIP', payload: { clipId: 'a', forceRipple: true } }])
  await mine.commit()
  expect(layout(history.getState(), 't1')).toBe('b 0–4, c_liftL 4–5, c_liftR 5–6')
  // The editor has the changes, so the file stays unwritten, and the run still counts its one
  // step.
  expect([disk.saves, mine.steps.length]).toEqual([[], 1])
})

test('a run goes on from the last state of an editor that closes', async () => {
  const disk = projectInMemory(path, start())
  const editor = openEditor(path, start())
  const mine = await followProject(path, { api: disk.api, graceMs: () => 0 })
  mine.apply([add('live', 0)])
  // While an editor is open, its state and not the file is what the run works on.
  expect(mine.isOnDisk).toBe(false)
  editor.close()
  // Closing saves, and whoever writes waits for that.
  void withProjectAlone(path, async () => {
    // The delay lets the run apply and begin its commit before the editor's state is written. This
    // write does not contain the clip after, so a commit that did not wait for its turn would be
    // overwritten by it.
    await new Promise((done) => setTimeout(done, 5))
    disk.write(editor.history.getState())
  })
  mine.apply([add('after', 3)])
  // The run already goes on from the editor's last state here, although the file does not have the
  // clip live yet.
  expect(ids(mine.state())).toEqual(['a', 'live', 'after'])
  await mine.commit()
  expect(disk.clips()).toEqual(['a', 'live', 'after'])
})

test.each(['an editor', 'another run'])(
  'what %s has done while a run waited for a service is there when its answer comes',
  async (who) => {
    // Both cases begin with an editor that closes again, so the run has to let go of the state it
    // saw there and look at what came later.
    const disk = projectInMemory(path, start())
    const first = openEditor(path, start())
    const mine = await followProject(path, { api: disk.api, graceMs: () => 0 })
    first.close()
    if (who === 'an editor') {
      const later = openEditor(path, start())
      later.history.dispatch(add('theirs', 5))
      disk.write(later.history.getState())
      later.close()
    } else
      await applyActionsToProjectOnDisk({ projectPath: path, actions: [add('theirs', 5)], api: disk.api })
    // The run has applied nothing itself. It must find the other's clip by merely asking for the
    // state.
    expect(ids(mine.state())).toEqual(['a', 'theirs'])
    mine.end()
  },
)

test.each([true, false])(
  'what was made for a deleted project does not come into a new one of its name (open: %s)',
  async (isOpen) => {
    // The two projects share a path and differ only in their id, which is what the run has to
    // notice.
    const disk = projectInMemory(path, start(), { project_id: 'old' })
    const mine = await followProject(path, { api: disk.api, graceMs: () => 0 })
    const { api, saves } = projectInMemory(path, start(), { project_id: 'new' })
    // The run keeps the api object it was given, so its functions are replaced in place: from now
    // on the same path leads to the new project.
    Object.assign(disk.api, api)
    const { history, close } = openEditor(path, start(), undefined, 'new')
    if (!isOpen) close()
    mine.apply([add('late', 0)])
    await expect(mine.commit()).rejects.toThrow('gibt es nicht mehr')
    // Neither the new project's editor nor its file may have received the clip late.
    expect([ids(history.getState()), saves]).toEqual([['a'], []])
    mine.end()
  },
)

// The editor shows the composition nested, which has no clips, while clip b belongs on the film's
// track.
test('a run means the film, also while its editor shows a nested composition, and facts of media arrive there', async () => {
  const film = project([track('v', [clip('a', 0, 4)])], { media: [medium('m')] })
  const { api } = projectInMemory(path, film)
  const { history } = openEditor(path, film)
  history.dispatch({ type: 'CREATE_COMPOSITION', payload: { id: 'nested', name: 'Szene' } })
  history.dispatch({ type: 'SET_ACTIVE_COMPOSITION', payload: { compositionId: 'nested' } })
  const metadata = { mediaId: 'm', metadata: { vdm2: 'known' } }
  const after = await applyActionsToProjectOnDisk({
    api,
    projectPath: path,
    // The function gets the tracks of the film, not of the composition on show; otherwise there
    // would be no track v to add b to.
    actions: ({ tracks }) => [
      add('b', 4, tracks[0]!.id),
      { type: 'UPDATE_MEDIA_METADATA', payload: metadata },
    ],
  })
  // The result of the run and the film read afterwards both have b, while the editor's visible
  // tracks stay empty.
  expect([ids(after), ids(await readFilm(path)), ids(history.getState())]).toEqual([
    ['a', 'b'],
    ['a', 'b'],
    [],
  ])
  // The editor is still in the nested composition, and the metadata has reached its media all the
  // same.
  expect(history.getState()).toMatchObject({
    activeCompositionId: 'nested',
    media: [{ metadata: { vdm2: 'known' } }],
  })
})

test('nested compositions, the size of a new project and its newer name survive a run', async () => {
  const nested = { id: 'comp', name: 'Innen', tracks: [track('n', [clip('inner', 0, 1)])] }
  const base = start()
  const state = { ...base, compositions: [...base.compositions, nested as never] }
  // The name in the manifest differs from the one in the timeline and has to win when the project
  // is loaded.
  const disk = projectInMemory(path, state, { name: 'Neuer Name' })
  await applyActionsToProjectOnDisk({ projectPath: path, actions: [add('b', 0)], api: disk.api })
  const again = await loadProjectState(path, disk.api)
  expect(ids(again.state.compositions.find(({ id }) => id === 'comp')!)).toEqual(['inner'])
  expect(again.state.projectName).toBe('Neuer Name')

  const fresh = projectInMemory(path, start(), { fps: 25, resolution: { width: 1080, height: 1920 } })
  // The file is changed in place, so that its timeline knows neither rate nor size and only the
  // manifest has them.
  Object.assign(fresh.file(), { canvasSettings: undefined, fps: undefined })
  // Even without actions the project is loaded and saved, which writes the manifest's 25 and 1080
  // × 1920 into the timeline.
  await applyActionsToProjectOnDisk({ projectPath: path, api: fresh.api })
  expect(fresh.file()).toMatchObject({ fps: 25, canvasSettings: { width: 1080, height: 1920 } })
})

test('a clip begins hard once the one before it is deleted in a closed project', async () => {
  const fade = { type: 'crossfade', duration: 0.5 }
  // The fade is noted on both clips. Deleting a must therefore also clear transitionIn of b, or b
  // would fade in from nothing.
  const clips = [clip('a', 0, 4, { transitionOut: fade }), clip('b', 4, 4, { transitionIn: fade })]
  const disk = projectInMemory(path, project([track('v', clips)]))
  const actions: EditorAction[] = [{ type: 'DELETE_CLIP', payload: { clipId: 'a' } }]
  await applyActionsToProjectOnDisk({ projectPath: path, actions, api: disk.api })
  const { state } = await loadProjectState(path, disk.api)
  // The default makes a missing transition and one set to null look alike.
  expect(state.tracks[0]!.clips.map(({ id, transitionIn = null }) => [id, transitionIn])).toEqual([
    ['b', null],
  ])
})

// Here the fade is not in the file but comes from the run, and goes again within the same run. The
// result has to be the same whether the steps end up in the file or in an editor opened before the
// commit.
test.each([false, true])(
  'so it does where a run has joined them itself before; opened meanwhile: %s',
  async (isOpened) => {
    const film = project([track('v', [clip('a', 0, 4), clip('b', 4, 4)])])
    const disk = projectInMemory(path, film)
    const mine = await followProject(path, { api: disk.api, graceMs: () => 0 })
    const transition = { type: 'crossfade', duration: 0.5 }
    mine.apply([{ type: 'ADD_TRANSITION', payload: { clipAId: 'a', clipBId: 'b', transition } }])
    mine.apply([{ type: 'DELETE_CLIP', payload: { clipId: 'a' } }])
    const history = isOpened ? openEditor(path, film).history : undefined
    await mine.commit()
    const { tracks } = history?.getState() ?? (await loadProjectState(path, disk.api)).state
    expect(tracks[0]!.clips.map(({ id, transitionIn = null }) => [id, transitionIn])).toEqual([['b', null]])
  },
)

test('a closed project is edited as an open one', async () => {
  // Compares times and incoming transitions, track by track, and leaves ids out.
  const shown = ({ tracks }: EditorState) =>
    tracks.map(({ clips }) =>
      clips.map(({ start, duration, transitionIn }) => [start, duration, transitionIn]),
    )
  // The seed picks one of four worlds in turn and feeds the choice of edits. The same actions then
  // go through an editor's history and through the file, and a mismatch prints them.
  for (let seed = 1; seed <= 400; seed++) {
    const state = WORLDS[seed % 4]!(seed)
    const actions = anyEdit(state, chance(seed))
    const open = createEditorHistory(state)
    open.apply(actions)
    const { api } = projectInMemory(path, state)
    const closed = await applyActionsToProjectOnDisk({ projectPath: path, actions, api })
    expect(shown(closed), JSON.stringify(actions)).toEqual(shown(open.getState()))
  }
})

test('texts come in front of a plate, and a refused save is told', async () => {
  const plate = track('plate', [{ ...clip('p', 0, 4), type: 'solid' }])
  const texts = (id: string) => ({ ...track(id, []), type: 'text' as const })
  const disk = projectInMemory(
    path,
    project([track('top', []), plate, texts('t1'), track('v', []), texts('t2')]),
  )
  const state = await applyActionsToProjectOnDisk({ projectPath: path, api: disk.api })
  // Both text tracks move directly in front of the plate and keep their order, t1 before t2. The
  // track top was in front already and stays first, and v stays behind.
  expect(state.tracks.map(({ id }) => id)).toEqual(['top', 't1', 't2', 'plate', 'v'])
  // A save that answers with a failure, instead of throwing, must still reject the whole call with
  // its reason.
  const save = async () => ({ success: false, error: 'Platte voll' })
  Object.assign(disk.api.timelineAPI, { save })
  await expect(applyActionsToProjectOnDisk({ projectPath: path, api: disk.api })).rejects.toThrow(
    'Die Timeline konnte nicht gespeichert werden: Platte voll',
  )
})

test('a video of the page gets a file that the application may remove again', async () => {
  const written: string[] = []
  const removed: string[] = []
  const api = {
    system: { getPath: async () => '/tmp' },
    fs: {
      // push returns the new length, so this notes the path and reports success in one go.
      writeFile: async (target: string) => ({ success: written.push(target) > 0 }),
      deleteTemp: async (target: string) => ({ success: removed.push(target) > 0 }),
    },
  } as never
  const source = await resolveSourcePath(new File(['x'], 'Über Ärger.mp4'), api)
  // Each run of letters outside \w becomes one underscore: Über Ärger.mp4 turns into
  // _ber_rger.mp4, and the separator before it makes the second underscore.
  expect(source.path).toMatch(/^\/tmp\/zq-plan-source-\d+_\w+__ber_rger\.mp4$/)
  await source.release()
  expect(removed).toEqual(written)
  const own = await resolveSourcePath({ path: '/videos/a.mp4' }, api)
  // A video that already lies on the disk is used where it is. Releasing it must delete nothing,
  // so the count stays at 1.
  await own.release()
  expect([own.path, removed.length]).toEqual(['/videos/a.mp4', 1])
  await expect(resolveSourcePath({}, api)).rejects.toThrow('keine Videodatei')
})

test.each([
  ['', 'KI-Schnitt'],
  ['a/b:c', 'a b c'],
  [' Wale?  am \n Meer ', 'Wale am Meer'],
  ['Urlaub', 'Urlaub (2)'],
])('a project wished as %j is called %j', (wished, name) => {
  // Urlaub is taken in each case, but only the wish for that very name gets a number.
  expect(uniqueName(wished, ['Urlaub'])).toBe(name)
})
