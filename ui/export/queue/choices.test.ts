/*
 * Checks how choices from the queue and the export dialog become the order that a host receives:
 * codecs, size, rate, range, loudness, captions and file name. Most cases build an order with
 * requestOf or filmRequest and compare it directly. The others put jobs into the shared renderJobs
 * store, and where they are started, takeFilms stands in for the host and runRenderQueue hands it
 * the orders. That store outlives a test, so whoever fills it has to empty it at the end, which
 * takeFilms does for its callers.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { type EditorAction, editorInitialState, syncedReducer } from '@/common/editing'
import { clip, project, track } from '@/common/editing/testing'
import { type ExportQueueJob, PICTURE_CODECS, type QueuedExport, SOUND_CONTAINERS } from '@/common/export'
import { type EditorState, MAIN_COMPOSITION_ID, withOpen } from '@/common/project'
import { drawnClips } from '@/common/timeline'
import { filmRequest } from '../dialog/film'
import { changedByHand, type ExportSettings, takesHardware } from '../dialog/settings'
import { resolutionOf, resolutionsFor } from '../dialog/sizes'
import { addJob, addOutput, changeOutput, fitJobs, progressOf, type RenderQueueJob, renderJobs } from './jobs'
import {
  BUILTIN_OUTPUT_MODULES,
  builtInModulesFor,
  CUSTOM_MODULE_ID,
  fitting,
  type OutputModule,
  soundsFor,
  withCodec,
  withSound,
} from './modules'
import { requestOf, runRenderQueue } from './start'

/**
 * This one clip makes the film ten seconds long, which the range tests below count on.
 */
const clips = [{ id: 'c', type: 'color' as const, start: 0, duration: 10 }]
const tracks = [{ id: 't', name: 'Main Track', type: 'video', clips }] as unknown as EditorState['tracks']
const state: EditorState = { ...editorInitialState, tracks }
const canvas = { width: 1920, height: 1080, fps: 25 }
const custom = BUILTIN_OUTPUT_MODULES.find(({ id }) => id === CUSTOM_MODULE_ID)!

const queued = (module: OutputModule, timeRange: { start: number; end: number } | null = null) =>
  requestOf(state, { timeRange }, { module, pass: 'beauty' }, '/film')

test.each(PICTURE_CODECS.map(({ value }) => value))(
  'a job in the queue keeps %s with each sound',
  (codec) => {
    const module = withCodec(custom, codec)
    const sounds = soundsFor(codec).map(({ value }) => withSound(module, value))
    // Keeps the loop from passing with hardly anything to check, should the list of sounds shrink.
    expect(sounds.length).toBeGreaterThan(1)
    for (const { format, audioCodec, ...chosen } of [module, ...sounds]) {
      // SOUND_CONTAINERS lists extensions with their dot, so the format that withCodec and
      // withSound settle on must be among those for its sound.
      expect(SOUND_CONTAINERS[audioCodec!]).toContain(`.${format}`)
      const request = queued({
        ...chosen,
        format,
        audioCodec,
        bitrate: '4M',
        fps: 50,
        width: 640,
        height: 360,
      })
      expect(request).toMatchObject({
        fps: 50,
        scaleTo: { width: 640, height: 360 },
        encoder: { codecWord: codec, soundWord: audioCodec, bitrate: '4M', preferHardware: false },
      })
    }
  },
)

// Only the first row keeps its HDR light. The same preset writes a depth pass as h264 without it,
// and the webm and custom rows get vp9 and h264, also without it.
test.each([
  ['mp4-1080', 'beauty', 'h265', 'hlg'],
  ['mp4-1080', 'depth', 'h264', undefined],
  ['webm-1080', 'beauty', 'vp9', undefined],
  ['custom', 'beauty', 'h264', undefined],
] as const)(
  'HDR footage in the queue by %s, %s, is written as %s with the light %s',
  (id, pass, codecWord, hdrMode) => {
    // The traits of this media item are the only sign of HDR in the state; the clip leads there by
    // its mediaId.
    const media = [{ id: 'm', name: 'iPhone', type: 'video', path: '/m.mov', traits: { hdr: 'hlg' } }]
    const clip = { ...clips[0]!, type: 'video', mediaId: 'm' }
    const bright = { ...state, media, tracks: [{ ...tracks[0]!, clips: [clip] }] } as unknown as EditorState
    const module = BUILTIN_OUTPUT_MODULES.find((one) => one.id === id)!
    const { encoder } = requestOf(bright, { timeRange: null }, { module, pass }, '/film')
    expect(encoder).toMatchObject({ codecWord, hdrMode })
  },
)

test('another kind of file for a job has codecs that it can hold', () => {
  // changeOutput runs fitting after each edit, so a new format alone has to settle both codecs:
  // webm clears them, to null and undefined, while mov gets h264 and aac.
  expect(fitting({ ...custom, format: 'webm' })).toMatchObject({ codec: null, audioCodec: undefined })
  expect(fitting({ ...custom, format: 'mov' })).toMatchObject({ codec: 'h264', audioCodec: 'aac' })
})

// An end of 99 is cut to the film's ten seconds. A range that runs backwards, or starts at 12 when
// the film is over, leaves nothing to export and has to throw.
test.each([
  [{ start: 2, end: 5 }, [2, 5]],
  [{ start: 5, end: 99 }, [5, 10]],
  [{ start: 5, end: 2 }, null],
  [{ start: 12, end: 15 }, null],
])('of a film of ten seconds, a job for %o exports %j', (range, part) => {
  // Kept as a function because toThrow must make the call itself; a throw before it would fail the
  // test.
  const make = () => queued(custom, range).payload
  if (part) expect(make()).toMatchObject({ startSec: part[0], endSec: part[1] })
  else expect(make).toThrow('Der Renderbereich ist leer.')
})

test('whoever brings films to their loudness gets that in the queue, too, and passes without sound stay so', () => {
  const loudnessTarget = { presetId: 'youtube', targetLUFS: -14, truePeakLimit: -1 }
  const heard = (pass: 'beauty' | 'depth') =>
    requestOf({ ...state, loudnessTarget }, { timeRange: null }, { module: custom, pass }, '/film').payload
      .editorState.loudnessTarget
  // The state has a target already, yet it stays out of the order until matchLoudness is stored.
  expect(heard('beauty')).toBeUndefined()
  vi.stubGlobal('localStorage', { getItem: () => '{"matchLoudness":true}' })
  onTestFinished(() => void vi.unstubAllGlobals())
  // Both passes are asked under the same setting, so the missing target of the depth pass comes
  // from the pass itself.
  expect([heard('beauty'), heard('depth')]).toEqual([loudnessTarget, undefined])
})

test('a job without a range exports the whole film, whatever is marked in the timeline, and names its beginning', () => {
  // Work area and in and out points name different parts, 1 to 2 and 3 to 4, so either would show
  // in the exported range if it counted.
  const marks = {
    projectName: 'Hochzeit',
    markers: [{ id: 'm', time: 4, label: 'Torte', isChapter: true }],
    workAreaEnabled: true,
    workAreaIn: 1,
    workAreaOut: 2,
    timelineInPoint: 3,
    timelineOutPoint: 4,
  }
  const { payload, chapters } = requestOf(
    { ...state, ...marks },
    { timeRange: null },
    { module: custom, pass: 'beauty' },
    '/film',
  )
  expect(payload).toMatchObject({ startSec: 0, endSec: 10 })
  // The only marker lies at four seconds, so the beginning gets a chapter of its own with the
  // project's name.
  expect(chapters!.map(({ title }) => title)).toEqual(['Hochzeit', 'Torte'])
})

// The last column is the size of the first preset offered. It follows the shape and not the size
// of the film: 3840 × 2160 starts at 1920 × 1080 as well.
test.each([
  [1920, 1080, [1920, 1080]],
  [3840, 2160, [1920, 1080]],
  [1080, 1920, [1080, 1920]],
  [1080, 1080, [1080, 1080]],
  [1080, 1350, [1080, 1350]],
])(
  'a film of %d × %d is offered presets of its shape and rate, without black bars',
  (width, height, usual) => {
    const presets = builtInModulesFor({ width, height }, 25)
    // The vertical preset is offered for films of other shapes too, so it can't be held to theirs.
    const sizes = presets.filter(({ id }) => id !== 'mp4-vertical')
    // Sides are whole pixels, so a ratio may be off by a little; 0.01 allows for that but not for
    // another shape.
    expect(sizes.map((one) => Math.abs(one.width / one.height - width / height) < 0.01)).not.toContain(false)
    expect([presets[0]!.width, presets[0]!.height]).toEqual(usual)
    const rates = Object.fromEntries(presets.map(({ id, fps }) => [id, fps]))
    // The gif keeps its 15 frames a second, while the other two named here take the film's 25.
    expect(rates).toMatchObject({ 'mp4-2160': 25, 'gif-360': 15, custom: 25 })
  },
)

/** A host that takes films. */
function takeFilms() {
  // The mock records a call before it runs this body, so the first film is already film1.
  const enqueue = vi.fn(async (_: QueuedExport) => ({
    success: true,
    id: `film${enqueue.mock.calls.length}`,
  }))
  // Hands the wished name back inside the path, so that a test can read it from the order. The
  // ending is mp4 for each name; the webm ending expected further down comes from the code that
  // starts the job.
  const renderPath = async (name: string) => ({ success: true, path: `/renders/${name}.mp4` })
  const queue = { getQueue: async () => [], onQueueChanged: () => {} }
  vi.stubGlobal('desktopApi', { exportAPI: { renderPath, enqueue, ...queue } })
  vi.stubGlobal('addEventListener', () => {})
  // Registered for the test that calls takeFilms, so both the jobs and the stubs are gone before
  // the next one.
  onTestFinished(() => {
    renderJobs.set([])
    vi.unstubAllGlobals()
  })
  return enqueue
}
/**
 * Lacks compositionName, which each caller adds.
 */
const wish = {
  projectPath: '/film',
  canvas,
  preset: BUILTIN_OUTPUT_MODULES[0]!,
  renderPasses: ['beauty' as const],
  compositionId: null,
  timeRange: null,
}
const afterwards = { importsResult: false, opensFolder: false, projectPath: '/film' }

test('a second click on start makes no film twice, and none of another project or a deleted composition', async () => {
  takeFilms()
  for (const compositionName of ['a', 'b']) addJob({ ...wish, compositionName })
  addJob({ ...wish, compositionName: 'of another project', projectPath: '/other' })
  addJob({ ...wish, compositionName: 'gone', compositionId: 'gone' })
  // The second run begins while the first still waits for the host, so a job must count as taken
  // before its film has an id.
  await Promise.all([runRenderQueue(state, afterwards), runRenderQueue(state, afterwards)])
  // In the order they were added: two films, then null for the job of /other, which isn't open,
  // and null for the one whose composition is missing. Only the last is an error; the other just
  // goes on waiting.
  expect(renderJobs.get().map(({ films }) => films)).toEqual([['film1'], ['film2'], null, null])
  expect(renderJobs.get().map(({ error }) => error)).toEqual([
    ...[undefined, undefined, undefined],
    expect.stringContaining('gibt es nicht mehr'),
  ])
})

test('an export that waits fills its film, also one that is upright or slower by now, unless something else was chosen', () => {
  onTestFinished(() => renderJobs.set([]))
  const presets = builtInModulesFor(canvas, 25)
  // Chosen against the film on purpose: 1440 × 1080 has another shape than 1920 × 1080, and 60
  // isn't its rate of 25. Neither may be fitted.
  const bars = { ...presets[0]!, width: 1440, fps: 60 }
  for (const preset of [...presets.slice(0, 4), bars]) addJob({ ...wish, preset, compositionName: '' })
  const sizes = () => renderJobs.get().map(({ outputModules: [one] }) => [one!.width, one!.height])
  const rates = () => new Set(renderJobs.get().map(({ preset }) => preset.fps))
  const before = sizes()
  fitJobs(wish, { width: 1080, height: 1920, fps: 24 })
  // Fitting keeps the short edge: 1920 × 1080 has 1080 and becomes 1080 × 1920, and 720 becomes
  // 720 × 1280. The fourth preset and the one with bars stay as they were.
  expect(sizes()).toEqual([[1080, 1920], [720, 1280], [2160, 3840], ...before.slice(3)])
  expect(rates()).toEqual(new Set([24, 60]))
  // The way back works because fitJobs stores the new canvas in each job and compares with that
  // next time. An upright preset now has the shape of that canvas, and only the exemption by its
  // id keeps it from being turned.
  fitJobs(wish, canvas)
  expect(sizes()).toEqual(before)
})

test('a file that is written in another way than its preset says isn’t called after that', async () => {
  const enqueue = takeFilms()
  addJob({ ...wish, compositionId: 'scene', compositionName: 'Szene' })
  addOutput(renderJobs.get()[0]!.id)
  const [{ id, outputModules }] = renderJobs.get() as [RenderQueueJob]
  // changeOutput drops the label along with any edit, so the second file is named by its size,
  // 1920x720, and no longer MP4 1080p.
  changeOutput(id, outputModules[1]!.id, { format: 'webm', height: 720 })
  // A job for a composition looks it up by id in the state, so the scene has to exist there, with
  // a clip to export.
  const scene = { ...state.compositions[0]!, id: 'scene', tracks }
  await runRenderQueue({ ...state, compositions: [...state.compositions, scene] }, afterwards)
  expect(enqueue.mock.calls.map(([{ outputPath }]) => outputPath)).toEqual([
    expect.stringMatching(/Szene MP4 1080p 1 beauty-\d+\.mp4$/),
    expect.stringMatching(/Szene 1920x720 2 beauty-\d+\.webm$/),
  ])
})

test('of a job that writes several files, the one that failed is named', () => {
  onTestFinished(() => renderJobs.set([]))
  const films = ['beauty', 'depth', 'normal'] as const
  addJob({ ...wish, renderPasses: [...films], compositionName: 'Film' })
  // All three films carry an error text, but progressOf may only read it from the one whose status
  // is error.
  const queue = films.map((id) => ({ id, status: id === 'depth' ? 'error' : 'complete', error: 'ENOSPC' }))
  const { error } = progressOf({ ...renderJobs.get()[0]!, films: [...films] }, queue as ExportQueueJob[])
  // The pattern allows a single arrow, so a second failed file in the message would break it.
  // Naming the file relies on films and unitsOf having the same order.
  expect(error).toMatch(/^depth pass -> MP4 fehlt: [^>]*voll[^>]*$/)
})

test('the film of a composition is the same whether it is open or not, also in a film that got another format', async () => {
  const enqueue = takeFilms()
  // The canvas is changed after the scene was created and before it is opened, so a scene that
  // kept its former format would show up in the size.
  const edits: EditorAction[] = [
    { type: 'CREATE_COMPOSITION', payload: { id: 'scene', name: 'Szene' } },
    { type: 'SET_CANVAS_SETTINGS', payload: { width: 1080, height: 1920, fps: 25 } },
    { type: 'SET_ACTIVE_COMPOSITION', payload: { compositionId: 'scene' } },
    { type: 'ADD_TRACK', payload: { track: tracks[0]! } },
  ]
  const open = edits.reduce(syncedReducer, state)
  for (const shown of ['scene', MAIN_COMPOSITION_ID]) {
    // Each round needs a new job, since the one before has its films and isn't started again.
    addJob({ ...wish, compositionId: 'scene', compositionName: 'Szene' })
    await runRenderQueue(withOpen(open, shown), afterwards)
  }
  // The paths end in digits that differ from run to run, so they are blanked before the orders are
  // compared.
  const [whenOpen, whenNot] = enqueue.mock.calls.map(([order]) => ({ ...order, outputPath: '' }))
  expect(whenOpen).toMatchObject({ width: 1080, height: 1920 })
  expect(whenNot).toEqual(whenOpen)
})

const usual: ExportSettings = { format: 'mp4', resolution: '1080p', fps: 30, quality: 80, presetId: 'custom' }
const PRORES = { format: 'mov', codec: 'prores' }

// The columns are the choice, what the order must hold, and whether hardware can encode it. A
// lower quality raises the crf: with h264, 80 gives 20 and 1 gives 30. Wishes that a format can't
// meet are dropped: h264 loses the HDR light, gif falls from 60 to 15 frames, and exr gets no
// transparency though tiff does.
test.each<[Partial<ExportSettings>, Partial<QueuedExport>, boolean]>([
  [{}, { fps: 30, encoder: { codecWord: 'h264', crf: 20 } }, true],
  [{ quality: 1 }, { encoder: { crf: 30 } }, true],
  [{ fps: 50 }, { fps: 50 }, true],
  [{ codec: 'av1', quality: 50 }, { encoder: { codecWord: 'av1', crf: 24 } }, false],
  [{ codec: 'h265', hdr: 'hlg' }, { encoder: { codecWord: 'h265', hdrMode: 'hlg' } }, false],
  [{ codec: 'h264', hdr: 'hlg' }, { encoder: { codecWord: 'h264', hdrMode: undefined } }, true],
  [PRORES, { encoder: { codecWord: 'prores' } }, false],
  [{ format: 'webm' }, { encoder: { codecWord: 'vp9' } }, false],
  [{ format: 'gif', fps: 60 }, { fps: 15, encoder: { codecWord: 'gif' } }, false],
  [{ format: 'tiff-seq', alpha: true }, { transparent: true, encoder: { codecWord: 'tiff' } }, false],
  [{ format: 'exr-seq', alpha: true }, { transparent: false, encoder: { codecWord: 'exr' } }, false],
  [{ format: 'mxf' }, { encoder: { codecWord: 'xdcam' } }, false],
])('%o in the dialog asks for %o; the graphics card can help: %s', (choice, request, isQuick) => {
  const settings = changedByHand(usual, choice, { fps: 30, canvas })
  const captions = { inPicture: true, inside: false, beside: null }
  const order = { state, settings, canvas, captions, baseName: '', preferHardware: true, matchLoudness: true }
  // Smaller than the canvas, so that scaleTo has to appear in the order.
  const size = { width: 1280, height: 720 }
  const made = filmRequest({ ...order, size }, '/film')
  expect(made).toMatchObject(request)
  expect(made).toMatchObject({
    scaleTo: size,
    payload: { editorState: { loudnessTarget: { targetLUFS: -14 } } },
  })
  expect(takesHardware(settings)).toBe(isQuick)
})

test.each([
  ['mp4', 'srt'],
  ['wav', undefined],
])('%s gets the caption file that the last film had: %s', (format, extension) => {
  // The same wish for an srt file goes to both formats; the sound file must ignore it and not
  // fail.
  const captions = { inPicture: true, inside: false, beside: 'srt' as const }
  const clip = { id: 'c', type: 'text', start: 0, duration: 2, captionData: { text: 'Hallo' } }
  const spoken = { ...state, tracks: [{ id: 't', name: 'Untertitel', type: 'text', clips: [clip] }] } as never
  const order = {
    state: spoken,
    settings: changedByHand(usual, { format }, { fps: 30, canvas }),
    canvas,
    captions,
    baseName: '',
    preferHardware: false,
  }
  expect(filmRequest({ ...order, size: canvas }, '/film').sidecars?.[0]?.extension).toBe(extension)
})

test('captions of a scene go into a file beside the film, whose scene looks as before without them', () => {
  const caption = clip('said', 1, 2, { type: 'text', title: 'Ja', captionData: { text: 'Ja' } })
  // The caption sits one level down, inside a composition that this clip shows, so the search for
  // captions has to go into nested ones.
  const shown = clip('scene', 0, 4, { type: 'precomp', compositionId: 'scene' })
  const film = project([track('over', [shown]), track('below', [clip('film', 0, 4)])])
  const scene = {
    ...film.compositions[0]!,
    id: 'scene',
    tracks: [track('spoken', [caption]), track('shots', [clip('shot', 0, 4)])],
    backgroundColor: '#ff0000',
  }
  const { sidecars, payload } = filmRequest(
    {
      state: { ...film, compositions: [...film.compositions, scene] },
      settings: usual,
      canvas,
      size: canvas,
      captions: { inPicture: false, inside: false, beside: 'srt' },
      baseName: '',
      preferHardware: false,
    },
    '/film',
  )
  expect(sidecars?.[0]?.text).toContain('Ja')
  expect(payload.tracks.flatMap(({ clips }) => clips.map(({ id }) => id))).toEqual(['scene', 'film'])
  // drawnClips also lists what lies inside a scene. The shot is still there and the caption is
  // gone, while the scene itself keeps its place above the film.
  const drawn = drawnClips(payload.tracks, payload.editorState.compositions)
  expect(drawn.map(({ id }) => id)).toEqual(['scene', 'shot', 'film'])
})

test('a film of an odd canvas lacks its last pixels instead of being stretched', () => {
  const captions = { inPicture: true, inside: false, beside: null }
  const odd = { width: 375, height: 667 }
  const order = { state, settings: usual, canvas: odd, captions, baseName: '', preferHardware: false }
  const own = resolutionsFor(odd).find(({ id }) => id === resolutionOf(odd))!
  // Both sides go down to the next even number, 375 to 374 and 667 to 666.
  expect(own).toMatchObject({ width: 374, height: 666 })
  // The order keeps the odd canvas and asks for no scaling, because squeezing 375 pixels into 374
  // would distort the whole picture for the sake of one column.
  expect(filmRequest({ ...order, size: own }, '/film')).toMatchObject({ ...odd, scaleTo: undefined })
})
