/*
 * Checks how the graphics in a film keep up with their projects: finding a project again, loading
 * clips anew, telling of changes, and inserting a graphic as a clip or as layers. Each test stubs
 * desktopApi with just the calls it needs. Where a film is needed, a real editor history stands in
 * for the editor context, so selection, undo and the resulting clips can be read from its state.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { createEditorHistory } from '@/common/editing'
import { clip, project as film, track } from '@/common/editing/testing'
import { buildGraphicClip, type GraphicClip, resolveGraphicComp } from '@/common/graphics'
import { COMP, Desk } from '@/common/graphics/testing'
import { selectedClipIdsOf } from '@/common/project'
import { currentProject } from '@/making/world/projects'
import type { EditorContextValue } from '@/ui/editor/state'
import { globalToast } from '@/ui/shell/toast'
import { tellChanged } from './changed'
import { refreshGraphics } from './edit'
import { graphicClipFeature } from './feature'
import { placeGraphic, placeGraphicLayers } from './place'
import { findGraphicProject } from './project'

const project = (id: string, path: string, projectType = 'graphic') => ({ id, path, projectType })

// The clip's path is /p/Logo in each row, and the stub finds no file on disk, so the list of
// projects alone decides. With an id only the id counts: in the third row a project lies at the
// very same path, yet the answer is null. Without an id, the last part of the path is compared
// among graphic projects and must fit exactly one, so two alike or a video give null.
test.each([
  ['moved into a folder', [project('a', '/p/Serie/Logo')], 'a', '/p/Serie/Logo'],
  ['moved, and another one in its place', [project('b', '/p/Logo'), project('a', '/p/Alt')], 'a', '/p/Alt'],
  ['deleted, and another one in its place', [project('b', '/p/Logo')], 'a', null],
  ['moved, of an older clip', [project('a', '/p/Serie/Logo')], undefined, '/p/Serie/Logo'],
  [
    'moved, of an older clip, two alike',
    [project('a', '/p/1/Logo'), project('b', '/p/2/Logo')],
    undefined,
    null,
  ],
  ['moved, of an older clip, a film alike', [project('a', '/p/Serie/Logo', 'video')], undefined, null],
])('the project of a graphic is found: %s', async (_, projects, graphicProjectId, found) => {
  vi.stubGlobal('desktopApi', {
    projectAPI: { listAll: async () => ({ success: true, projects }) },
    fs: { exists: async () => ({ success: true, exists: false }) },
  })
  expect(await findGraphicProject({ graphicProjectId, graphicProjectPath: '/p/Logo' })).toBe(found)
})

test.each([
  [['g', 'h', 'i'], ''],
  // Its project is in the trash.
  [['g', 'i'], 'Grafik: „h“ wurde ausgelassen: Das Projekt dieser Grafik gibt es nicht mehr.'],
])(
  'graphics that are chosen together are loaded anew in one step, wherever the film uses them: %s',
  async (there, left) => {
    // Names every item of the document, so that the name tells later which version a clip holds.
    const saved = (name: string) => {
      const doc = new Desk().run('layer.new.solid').doc
      return { ...doc, items: doc.items.map((item) => ({ ...item, name })) }
    }
    // Four clips from three projects, starting at 0, 4, 8 and 12. The first two share project g,
    // so one project has to serve several clips.
    const uses = ['g', 'g', 'h', 'i'].map((id, i) => ({
      ...buildGraphicClip({ doc: saved('Anna'), start: 4 * i })!,
      id: `${i}`,
      title: id,
      graphicProjectId: id,
      graphicProjectPath: `/p/${id}`,
    }))
    const timeline = { editorExtensions: { graphicDocument: saved('Änne') } }
    vi.stubGlobal('desktopApi', {
      projectAPI: {
        // In the second case h is not in this list, and exists answers false as well, so no place
        // is found for it.
        listAll: async () => ({ success: true, projects: there.map((id) => project(id, `/p/${id}`)) }),
      },
      timelineAPI: { load: async () => ({ success: true, timeline }) },
      fs: { exists: async () => ({ success: true, exists: false }) },
    })
    const history = createEditorHistory(film([track('t', uses)], { selectedClipIds: ['0', '1', '2', '3'] }))
    const told = vi.spyOn(globalToast, 'error').mockReset()
    // Only the first clip is handed over, but all four are selected, and the refresh has to reach
    // the whole selection.
    await refreshGraphics(history as unknown as EditorContextValue, uses[0]! as GraphicClip)
    expect(told.mock.calls.join()).toBe(left)
    const isOld = (clip: unknown) => JSON.stringify(clip).includes('Anna')
    const old = () => history.getState().tracks[0]!.clips.filter(isOld)
    // Without project h, its one clip keeps the old graphic, while the other three are renewed all
    // the same.
    expect(old()).toHaveLength(left ? 1 : 0)
    history.undo()
    // One undo brings back all four old clips, which shows that the refresh was a single step in
    // the history.
    expect(old()).toHaveLength(4)
  },
)

test.each([
  [{}, { posX: 400, scale: 160 }],
  // Where it may not be touched, it holds nobody up.
  [{ locked: true }, { posX: 200, scale: 80 }],
])('a title that hangs on a graphic on a track with %o, once that has more pixels', async (lock, then) => {
  const desk = new Desk().run('layer.new.solid')
  const place = { graphicProjectId: 'g', graphicProjectPath: '/p/Name' }
  const logo = { ...buildGraphicClip({ doc: desk.doc })!, id: 'logo', ...place }
  const props = { text: 'Änne', posX: 200, scale: 80 }
  const title = clip('title', 0, 4, { type: 'text', parentClipId: 'logo', props })
  // The saved graphic has twice the width and height of the one in the clip. To look the same in
  // the film, the clip's scale drops to 50. The title's values count within its parent, so they
  // must double to stay in place: posX from 200 to 400, scale from 80 to 160.
  const graphicDocument = desk.run('comp.settings', { width: 3840, height: 2160 }).doc
  vi.stubGlobal('desktopApi', {
    projectAPI: { listAll: async () => ({ success: true, projects: [project('g', '/p/Name')] }) },
    timelineAPI: {
      load: async () => ({ success: true, timeline: { editorExtensions: { graphicDocument } } }),
    },
  })
  // The lock lies on the title's track alone. The title then keeps 200 and 80, but the graphic on
  // the other track is still renewed.
  const history = createEditorHistory(film([track('t', [title], lock), track('v', [logo])]))
  await refreshGraphics(history as unknown as EditorContextValue, logo as GraphicClip)
  const [shown, led] = history.getState().tracks.map(({ clips }) => clips[0]!.props)
  expect([led!.scale, shown]).toMatchObject([50, then])
})

test('three compositions of one graphic stay three in the film when it is loaded anew, and it says that they have changed', async () => {
  const desk = new Desk().run('layer.new.solid').run('comp.new', COMP).run('comp.new', COMP)
  const comps = desk.doc.items.map(({ id }) => id)
  // One clip for each composition. They share the document and the project and differ in the
  // composition they show, which is what a refresh could mix up.
  const uses = comps.map((compId, i) => ({
    ...buildGraphicClip({ doc: desk.doc, compId, start: 4 * i })!,
    id: compId,
    graphicProjectId: 'g',
    graphicProjectPath: '/p/Name',
  }))
  // The stub reads this variable at each load, so assigning another document to it acts like
  // saving the project again.
  let saved = desk.doc
  vi.stubGlobal('desktopApi', {
    projectAPI: { listAll: async () => ({ success: true, projects: [project('g', '/p/Name')] }) },
    timelineAPI: {
      load: async () => ({ success: true, timeline: { editorExtensions: { graphicDocument: saved } } }),
    },
  })
  const history = createEditorHistory(film([track('t', uses)]))
  const editor = history as unknown as EditorContextValue
  expect(await tellChanged(editor)).toBeNull()
  saved = desk.run('layer.new.solid').doc
  // Also where all of them lie in a composition that isn't open.
  const told = vi.spyOn(globalToast, 'info').mockReturnValue(undefined as never)
  // In this second history the three clips move into a new composition, so the open tracks no
  // longer hold a graphic themselves. The first history keeps its flat track for the refresh
  // further down.
  const nested = createEditorHistory(history.getState())
  nested.apply([{ type: 'PRECOMPOSE_CLIPS', payload: { clipIds: comps, name: 'Titel' } }])
  graphicClipFeature.follow!(nested as unknown as EditorContextValue)
  // The check that follow starts runs on without a promise to await, so the test waits for the
  // toast itself.
  await vi.waitFor(() => expect(told).toHaveBeenCalledOnce())
  await (await tellChanged(editor))!.refresh()
  const clips = history.getState().tracks[0]!.clips as GraphicClip[]
  // Each clip must still show its own composition, in the same order, and not all of them the
  // active one of the saved document.
  expect(clips.map((clip) => resolveGraphicComp(clip)!.id)).toEqual(comps)
  expect(await tellChanged(editor)).toBeNull()

  // Another composition is none of the film's concern, and one that was deleted there stays in it.
  desk.run('comp.new', COMP)
  // Two changes at once that must go unmentioned: a composition that no clip uses has been added,
  // and the one of the first clip is gone from the project.
  saved = { ...desk.doc, items: desk.doc.items.filter(({ id }) => id !== comps[0]) }
  expect(await tellChanged(editor)).toBeNull()
  // The first clip may be as its project is, and the next one older.
  desk.doc = { ...saved, settings: { ...saved.settings, activeCompId: comps[2]! } }
  // The active composition was set to the third one just above, so the new layer concerns the last
  // clip. A comparison that stopped at the first clip would miss it.
  saved = desk.run('layer.new.solid').doc
  await (await tellChanged(editor))!.refresh()
  const fresh = history.getState().tracks[0]!.clips as GraphicClip[]
  expect(fresh.map((clip) => resolveGraphicComp(clip)!.id)).toEqual(comps)
  expect(await tellChanged(editor)).toBeNull()
})

test('a graphic that lands behind the clips of a track is chosen and shown', async () => {
  const timeline = { editorExtensions: { graphicDocument: new Desk().run('layer.new.solid').doc } }
  vi.stubGlobal('desktopApi', { timelineAPI: { load: async () => ({ success: true, timeline }) } })
  // This clip covers the track from 0 to 60, so the start of 3 asked for below is taken and the
  // graphic has to land behind it.
  const history = createEditorHistory(film([track('t', [clip('a', 0, 60)])]))
  const bringIntoView = vi.fn()
  const editor = { ...history, zoom: { bringIntoView } } as unknown as EditorContextValue
  await placeGraphic(editor, project('g', '/p/Logo') as never, { start: 3, trackId: 't' })
  const [, landed] = history.getState().tracks[0]!.clips
  expect(selectedClipIdsOf(history.getState())).toEqual([landed!.id])
  // The view has to go to the start where the clip really lies, not to the 3 that was asked for.
  expect(bringIntoView).toHaveBeenCalledExactlyOnceWith(landed!.start)

  // Whoever wants it away again presses "Entf": nothing else may be chosen.
  const { tracks: before } = history.getState()
  await placeGraphicLayers(editor, project('g', '/p/Logo') as never, 3)
  // Tracks whose id was not there before are those made for the layers. Their first clips must
  // make up the whole selection, which leaves out the graphic placed earlier.
  const layers = history.getState().tracks.filter(({ id }) => !before.some((known) => known.id === id))
  expect(selectedClipIdsOf(history.getState())).toEqual(layers.map(({ clips }) => clips[0]!.id))
})

test('an older graphic that comes into a film without its photos says so', async () => {
  // This project was saved with tracks but no graphic document, so the document has to be made
  // from its clips. The shape comes along, and the other clip is the one counted as missing.
  const timeline = { tracks: [track('v', [clip('a', 0, 4, { type: 'shape' }), clip('b', 4, 4)])] }
  vi.stubGlobal('desktopApi', { timelineAPI: { load: async () => ({ success: true, timeline }) } })
  const told = vi.spyOn(globalToast, 'warning')
  const editor = { ...createEditorHistory(film([track('t', [])])), zoom: { bringIntoView() {} } }
  const graphic = project('g', '/p/Logo')
  await placeGraphic(editor as unknown as EditorContextValue, { ...graphic, name: 'Logo' }, { start: 0 })
  expect(told).toHaveBeenCalledExactlyOnceWith('„Logo“: 1 Medien-Clip fehlt')
})

test('a film keeps the picture in a graphic whose project goes, and finds nothing changed in it', async () => {
  // The address holds the encoded path of the picture. Only the folder differs between the
  // graphic's project and the film, so both can be compared directly.
  const own = (folder: string) =>
    `local-media://${encodeURIComponent(`/p/${folder}/assets/media/images/band.jpg`)}`
  const graphicDocument = new Desk().run('layer.new.solid', { image: own('Logo') }).doc
  // Plays the disk: exists looks into this set, and a copy succeeds only if its source is in it,
  // which then adds the target.
  const files = new Set(['/p/Logo/assets/media/images/band.jpg'])
  const copyFile = vi.fn(async (from: string, to: string) => ({
    success: files.has(from) && Boolean(files.add(to)),
  }))
  const update = vi.fn(async () => ({ success: true }))
  vi.stubGlobal('desktopApi', {
    projectAPI: { listAll: async () => ({ success: true, projects: [project('g', '/p/Logo')] }) },
    timelineAPI: {
      load: async () => ({ success: true, timeline: { editorExtensions: { graphicDocument } } }),
    },
    assetAPI: {
      import: async (_: string, local_path: string) => ({
        success: true,
        uuid: 'a',
        metadata: { local_path },
      }),
      update,
    },
    fs: { exists: async (path: string) => ({ success: true, exists: files.has(path) }), copyFile },
  })
  // The picture is copied into the folder of the current project, so the film has to be that
  // project. The reset afterwards keeps it from leaking into other tests.
  currentProject.set({ path: '/p/Film' } as never)
  onTestFinished(() => currentProject.set(null))
  const history = createEditorHistory(film([track('t', [])]))
  const editor = { ...history, zoom: { bringIntoView() {} } } as unknown as EditorContextValue
  await placeGraphic(editor, project('g', '/p/Logo') as never, { start: 0, trackId: 't' })
  // The clip's picture now points into the film's folder and the saved one into the graphic's, and
  // that difference alone must not count as a change.
  expect(await tellChanged(editor)).toBeNull()
  const [shown] = history.getState().tracks[0]!.clips as GraphicClip[]
  expect(resolveGraphicComp(shown!)!.comp.layers[0]!.source!.image).toBe(own('Film'))
  // A set keeps the order of insertion, so spreading it gives the source first and then the copy,
  // just as copyFile was called.
  expect(copyFile).toHaveBeenCalledExactlyOnceWith(...[...files])
  expect(update).toHaveBeenCalledExactlyOnceWith('/p/Film', 'a', { removed: true })

  // Of an older film, which shows those of the graphic's project: looking at it copies nothing.
  files.delete('/p/Film/assets/media/images/band.jpg')
  // This clip points to the picture in the graphic's project again, and the film's copy has been
  // deleted. A comparison that copied pictures would therefore raise the count of copyFile above
  // one.
  const older = { ...shown!, graphicDocument }
  const olderFilm = createEditorHistory(film([track('t', [older])])) as unknown as EditorContextValue
  expect(await tellChanged(olderFilm)).toBeNull()
  expect(copyFile).toHaveBeenCalledOnce()
  // Without its picture, the rest of a graphic still comes into the film.
  files.clear()
  // No file is left, so copying answers without success. The clip must still arrive, which makes
  // two with the one from before, on whichever track it lands.
  await placeGraphic(editor, project('g', '/p/Logo') as never, { start: 9, trackId: null })
  expect(history.getState().tracks.flatMap(({ clips }) => clips)).toHaveLength(2)
})
