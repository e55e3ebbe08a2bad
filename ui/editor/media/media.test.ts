/*
 * Tests how media come into a project, are found and chosen, are laid into the film, read at
 * another rate and removed again. Edits run through a real history, so undo and redo are tested
 * with them, while the desktop host is a stub that records calls or holds back answers. Two
 * helpers set up the larger scenes: open for a film that is read at another rate, bringingIn for
 * imports into an open project. Both set globals, the host's stub among them, and have them taken
 * back when the test ends, or the next test would find them.
 */
import { describe, expect, onTestFinished, test, vi } from 'vitest'
import { defer } from '@/common/async'
import { sleep } from '@/common/basics'
import { createEditorHistory, filmState, type OpenProject } from '@/common/editing'
import { interview } from '@/common/editing/anyInterview/film'
import { clip, clipOf, project, track } from '@/common/editing/testing'
import { getEffectDefinition } from '@/common/effects'
import {
  defaultCanvasSettings,
  type EditorState,
  type MediaItem,
  mediaUsageCounts,
  type SmartBin,
} from '@/common/project'
import { mediumTime, shownFrameTime } from '@/common/timeline'
import { currentProject, loadProjectState } from '@/making/world/projects'
import { openEditor, projectInMemory } from '@/making/world/projects/testing'
import { type FileImport, registerFeatures } from '@/ui/editor/features'
import type { EditorContextValue } from '@/ui/editor/state'
import { globalToast } from '@/ui/shell/toast'
import { filterBySmartBin, mediaOfBin } from './bins/smartBins'
import { removeMedia } from './cards/actions'
import { selectMediaItems } from './cards/selection'
import { formatListDuration, formatListFps } from './cards/texts'
import { applyEffectToSelection } from './effects/filters'
import { importSources } from './import/importFiles'
import { formatImportSize, importKindOf, importSizeClass } from './import/kinds'
import { followUndone, noteImported } from './import/undone'
import { addInSight } from './inSight'
import { convertFrameRate } from './menus/convertFrameRate'
import { constantRatePath, suggestedRate } from './menus/frameRate'
import { interpretFootage } from './menus/interpretFootage'
import { giveUpCopy } from './menus/otherFile'
import { musicActions } from './music/place'
import { ownStickersFor } from './stickers/ownStickers'
import { emojiClip, stickerClipActions } from './stickers/place'
import { ownSoundsNamed } from './stock/LocalSounds'

// Vitest lifts this call above the imports, so the modules under test already get the replaced
// kit. The rest of the kit stays real; askText answers at once with 30, and the conversions below
// expect that rate, as fps 30 or as a path that ends in _cfr30.mp4.
vi.mock('@/ui/editor/kit', async (original) => ({
  ...(await original<object>()),
  askText: async () => '30',
}))

/**
 * The cast lets a test name just the fields it is about; code that reads another one gets
 * undefined.
 */
const item = (id: string, more: Partial<MediaItem> = {}) =>
  ({ id, name: `${id}.mp4`, type: 'video', ...more }) as MediaItem
const MIB = 1024 ** 2

// In the first row name and type disagree, and the name wins. The name clip has no dot, so the
// whole of it is taken for the extension, matches nothing, and the type decides.
test.each([
  ['layers.psd', 'video/mp4', 'psd'],
  ['Intro.MOGRT', '', 'template'],
  ['a.GLB', '', '3dModel'],
  ['clip', 'video/x-matroska', 'video'],
  ['clip.MKV', '', 'video'],
  ['ton.flac', '', 'audio'],
  ['notes.txt', '', 'image'],
] as const)('the file %s (%s) is imported as %s', (name, type, kind) => {
  expect(importKindOf({ name, type })).toBe(kind)
})

// A limit belongs to the class above it: exactly 2048 MiB already warns, and exactly 16 GiB is
// rejected. The first row lies just below. There are no limits for psd, so even 9e12 bytes are ok.
test.each([
  ['video', 1.9 * 1024 * MIB, 'ok'],
  ['video', 2048 * MIB, 'warn'],
  ['video', 16 * 1024 * MIB, 'rejected'],
  ['image', 50 * MIB, 'warn'],
  ['image', 500 * MIB, 'rejected'],
  ['psd', 9e12, 'ok'],
] as const)('a %s of %d bytes is %s', (kind, bytes, sizeClass) => {
  expect(importSizeClass(kind, bytes)).toBe(sizeClass)
})

test('sizes and lengths read as people write them', () => {
  expect([16 * 1024 * MIB, 500 * MIB, 2048].map(formatImportSize)).toEqual(['16.0 GB', '500 MB', '2 KB'])
  // 3725 s are 1 hour, 2 minutes and 5 seconds. 59.6 has to be rounded before it is split into
  // minutes and seconds, or it would read 0:60. A length of 0 counts as unknown, like a missing
  // one.
  expect([3725, 59.6, 0, undefined].map(formatListDuration)).toEqual(['1:02:05', '1:00', '—', '—'])
  // A rate can also arrive as a fraction in a string, hence the cast. 30000/1001 is 29.97; 25/0
  // gives no usable number and reads as a dash.
  const rates = [29.97, '30000/1001', '25/0', undefined] as number[]
  expect(rates.map((fps) => formatListFps(item('a', { fps })))).toEqual(['29.97', '29.97', '—', '—'])
})

test.each([
  [['locked'], 0],
  [['locked', 'free'], 1],
])('an effect on the clips %j is told %d times', (ids, times) => {
  // Only the second clip can be changed. Chosen together, the two lead to one message, and the
  // locked one alone to none, since nothing took the effect.
  const clips = [clip('locked', 0, 2, { locked: true }), clip('free', 2, 2)]
  const history = createEditorHistory(project([track('v', clips)], { selectedClipIds: ids }))
  const told = vi.spyOn(globalToast, 'success').mockReturnValue({ close() {}, say() {} })
  const editor = { ...history, setInspectorRequest() {} } as unknown as EditorContextValue
  applyEffectToSelection(editor, getEffectDefinition('sepia')!)
  expect(told).toHaveBeenCalledTimes(times)
  told.mockRestore()
})

test.each([
  ['it is what the next keys mean', true, 'song'],
  ['who is at something else by now goes on there', false, 'm'],
])('a clip that lands far from the playhead is shown, and %s', (_, isMeant, chosen) => {
  // The clip fills its track from 0 to 60, so the song that is asked for at 5 lands behind it, at
  // 60. The expected names are media ids: m belongs to clip a, which was chosen before, and song
  // to the new clip.
  const history = createEditorHistory(
    project([track('s', [clip('a', 0, 60)], { type: 'audio' })], { selectedClipIds: ['a'] }),
  )
  const bringIntoView = vi.fn()
  const editor = { ...history, getState: history.getState, zoom: { bringIntoView } }
  addInSight(
    editor as unknown as EditorContextValue,
    musicActions(history.getState(), item('song', { type: 'audio' }), 5),
    {},
    isMeant,
  )
  expect(bringIntoView).toHaveBeenCalledExactlyOnceWith(60)
  // One undo and one redo lead back to the film with the song, so the choice is checked as the
  // redone step holds it.
  for (const step of [history.undo, history.redo]) step()
  const { selectedClipIds, tracks } = history.getState()
  expect(tracks[0]!.clips.find(({ id }) => selectedClipIds.includes(id))?.mediaId).toBe(chosen)
})

test.each([1, 3, 5])(
  'music for interview %i lies under it, and the next song behind the first one',
  (seed) => {
    const history = createEditorHistory(interview(seed))
    const song = item('song', { type: 'audio', duration: 90 })
    const editor = { ...history, zoom: { bringIntoView() {} } } as unknown as EditorContextValue
    // The state is read anew for each song, so the second one meets the first. That lasts 90 s
    // from 2 on and ends at 92, which is where the next one starts although it was asked for at 2
    // as well.
    for (const _ of [1, 2]) addInSight(editor, musicActions(history.getState(), song, 2))
    const laid = history
      .getState()
      .tracks.flatMap(({ clips }) => clips.filter(({ mediaId }) => mediaId === 'song'))
    expect(laid.map(({ start }) => start)).toEqual([2, 92])
    expect(history.getState().selectedClipIds).toEqual([laid[1]!.id])
  },
)

test('a smart bin finds imports by their name, whatever their file is called', () => {
  // Just a passes all criteria. The title Strand counts as the name of b, whatever its file is
  // called; c is a sound, and d is half a second too long. The 5 s of a are exactly the minimum,
  // so the limits themselves are included.
  const media = [
    item('a', { name: 'Interview 1.mov', path: '/p/8f3.mov', duration: 5 }),
    item('b', { title: 'Strand', name: 'interview.mp4', duration: 10 }),
    item('c', { type: 'audio', name: 'Interview.wav', duration: 7 }),
    item('d', { name: 'interview lang.mp4', duration: 10.5 }),
  ]
  const criteria = { type: 'video', namePattern: 'INTERVIEW', durationMin: 5, durationMax: 10 } as const
  expect(filterBySmartBin(media, criteria).map(({ id }) => id)).toEqual(['a'])
  // A subclip is measured by its own piece: 67 − 60 = 7 s stay under 10, although the film that it
  // is taken from runs for 3600 s.
  const answer = item('s', { duration: 3600, isSubclip: true, subclipIn: 60, subclipOut: 67 })
  expect(filterBySmartBin([answer], { durationMax: 10 })).toEqual([answer])
  // The first name holds its umlaut as a letter and a separate mark, as some file systems hand it
  // over, while the pattern is one character. The capital dotted İ becomes an i with an extra mark
  // in lower case. Comparing lower-case text alone would miss both.
  const elsewhere = [item('ü', { name: 'Übung.mp4'.normalize('NFD') }), item('i', { name: 'İstanbul.mp4' })]
  const found = ['übung', 'istanbul'].flatMap((namePattern) => filterBySmartBin(elsewhere, { namePattern }))
  expect(found).toEqual(elsewhere)
  const smartBins = [{ id: 's', criteria }] as unknown as SmartBin[]
  // The bin names d before b, yet the answer follows the order of the media, and the id without a
  // medium drops out. A bin that doesn't exist shows all four media instead of an empty list.
  const bins = [{ id: 'x', name: 'X', color: null, parentId: null, mediaIds: ['d', 'b', 'gone'] }]
  const shown = (bin: string) => mediaOfBin(media, bins, smartBins, bin).map(({ id }) => id)
  expect([shown('s'), shown('x'), shown('deleted').length]).toEqual([['a'], ['b', 'd'], 4])
})

const plain = { shiftKey: false, ctrlKey: false, metaKey: false }

test("the editor's own sounds are found by a part of their names", () => {
  // The blank before the word must not count, and the word need not be the whole name. A word that
  // fits no sound gives an empty list, not all sounds.
  const named = (text: string) => ownSoundsNamed(text).map(({ id }) => id)
  expect(named(' kamera')).toEqual(['camera-shutter'])
  expect(named('Geige')).toEqual([])
})

test('the flame is found by its name and as a fire', () => {
  // The first word is a part of the name. The second one isn't, so the sticker must be found by
  // more than its name.
  const found = (search: string) => ownStickersFor(search).map(({ name }) => name)
  expect([found('flam'), found('Feuer')]).toEqual([['Flamme'], ['Flamme']])
})

// The scale follows the size of the picture and not which way up it stands: 1920 × 1080 and 1080 ×
// 1920 both give 100, and twice the length on each side gives 200.
test.each([
  ['HD', 1920, 1080, 100],
  ['upright HD', 1080, 1920, 100],
  ['4K', 3840, 2160, 200],
])('in %s an emoji takes as much of the picture as in any other film', (_, width, height, scale) => {
  const film = project([], { canvasSettings: { ...defaultCanvasSettings(), width, height } })
  const actions = stickerClipActions(film, emojiClip('😀'), 2)
  expect(actions).toContainEqual({
    type: 'ADD_CLIP_TO_TRACK',
    payload: expect.objectContaining({
      clip: expect.objectContaining({ start: 2, props: expect.objectContaining({ scale }) }),
    }),
  })
})

test('clicks select one, toggle with Ctrl and extend with Shift', () => {
  // Each step starts from the result of the one before. The click leaves b alone and makes it the
  // anchor. Shift takes everything from there to d and keeps the anchor, so a further range would
  // start at b again. Ctrl takes c out and moves the anchor to it, although c is no longer chosen.
  const list = ['a', 'b', 'c', 'd'].map((id) => item(id))
  const one = selectMediaItems({ ids: ['x'], anchor: 'x' }, list, item('b'), plain)
  expect(one).toEqual({ ids: ['b'], anchor: 'b', clickedIn: 'video' })
  const range = selectMediaItems(one, list, item('d'), { ...plain, shiftKey: true })
  expect(range).toEqual({ ids: ['b', 'c', 'd'], anchor: 'b' })
  const toggled = selectMediaItems(range, list, item('c'), { ...plain, ctrlKey: true })
  expect(toggled).toEqual({ ids: ['b', 'd'], anchor: 'c' })
  // The anchor x isn't in the list that is shown, so there is no range to span, and the clicked
  // one alone is chosen.
  const filteredOut = selectMediaItems({ ids: [], anchor: 'x' }, list, item('d'), {
    ...plain,
    shiftKey: true,
  })
  expect(filteredOut.ids).toEqual(['d'])
})

test('a song that was only clicked is not laid with the photos that are chosen next, one chosen with Ctrl is', () => {
  const [photo, other, song] = [
    item('a', { type: 'image' }),
    item('b', { type: 'image' }),
    item('s', { type: 'audio' }),
  ]
  const held = { ...plain, ctrlKey: true }
  // The song is chosen first in a list of its own, then both photos with Ctrl. After a plain click
  // the song falls out when Ctrl goes on among media of another type. Chosen with Ctrl it was held
  // on purpose and stays, in front of the photos.
  const choose = (event: typeof plain) =>
    [photo, other].reduce(
      (chosen, one) => selectMediaItems(chosen, [photo, other], one, held),
      selectMediaItems({ ids: [], anchor: null }, [song], song, event),
    )
  expect([plain, held].map((event) => choose(event).ids)).toEqual([
    ['a', 'b'],
    ['s', 'a', 'b'],
  ])
})

test('counts the uses of a medium over all compositions', () => {
  const tracks = (...ids: string[]) => [{ clips: ids.map((mediaId) => ({ mediaId })) }]
  // The tracks at the top are those of the open composition, main, so the tracks stored under main
  // must not be counted as well. That makes two uses of a here and one in other, 3 in all;
  // counting main twice would give 4.
  const state = {
    tracks: tracks('a', 'a', 'b'),
    activeCompositionId: 'main',
    compositions: [
      { id: 'main', tracks: tracks('a') },
      { id: 'other', tracks: tracks('a') },
    ],
  } as unknown as EditorState
  const counts = mediaUsageCounts(state)
  expect([...counts]).toEqual([
    ['a', 3],
    ['b', 1],
  ])
  // The same map keeps a thousand cards from drawing again.
  expect(mediaUsageCounts({ ...state, tracks: tracks('a', 'b', 'a') as never })).toBe(counts)
})

test('a medium is in use for as long as a rendered clip can have it back', () => {
  // The clip plays film, and there are no other clips or compositions, so the count of 1 for
  // original can come from renderedFrom alone. Without it, original would look unused and could be
  // removed while the clip still needs it.
  const clips = [{ mediaId: 'film', renderedFrom: { mediaId: 'original' } }]
  const state = { tracks: [{ clips }], compositions: [] } as unknown as EditorState
  expect(mediaUsageCounts(state).get('original')).toBe(1)
})

// A rate in common use stays as it is, others go to one nearby: 27 is 2 away from 25 and almost 3
// from 29.97. 24.5 lies halfway between 24 and 25 and goes down. Without a rate the suggestion is
// 30.
test.each([
  [29.97, 29.97],
  [27, 25],
  [24.5, 24],
  [undefined, 30],
])('a rate of %s suggests %s', (fps, rate) => {
  expect(suggestedRate(fps)).toBe(rate)
})

test('the converted file stands beside its source', () => {
  // Just the extension of the file itself is replaced. Dots in the names of folders stay, so
  // cutting at the last dot of the whole path would be wrong for /a.b/clip, whose file has no
  // extension.
  expect(constantRatePath('/a.mov/clip.mov', 25)).toBe('/a.mov/clip_cfr25.mp4')
  expect(constantRatePath('/a.b/clip', 30)).toBe('/a.b/clip_cfr30.mp4')
})

describe('a film that is read at another rate', () => {
  // Ten seconds at 25 pictures a second are 250 pictures. The lengths in the tests below rest on
  // that: at 50 a second they last 5 s, at 40 a second 6.25 s.
  const film = item('m', {
    path: '/p/assets/a.mp4',
    duration: 10,
    fps: 25,
    width: 640,
    height: 360,
    codec: 'h264',
  })
  // The first clip starts with the film; the second one shows its last four seconds, so it is the
  // one that runs out of pictures when the film gets shorter.
  const ordinary = [
    clip('start', 0, 4, { inPoint: 0, outPoint: 4 }),
    clip('late', 4, 4, { inPoint: 6, outPoint: 10 }),
  ]
  // Sets up the film in a history, the same project on a disk in memory, and a host that answers
  // at once. A conversion given here replaces the host's answer, leaves closes the project while
  // the host is writing, and clips takes the place of the ordinary two.
  function open(conversion?: { success: false; error: string }, leaves = false, clips = ordinary) {
    const closed = new AbortController()
    const main = { ...project([track('v', clips)], { media: [film] }) }
    const history = createEditorHistory(main)
    const disk = projectInMemory('/p', main)
    const updates: [string, Record<string, unknown>][] = []
    // Answers like a conversion that keeps all 250 pictures and changes only their pace, so the
    // length follows from the rate: 250 / 50 = 5.
    const interpret = vi.fn(async (_: string, output: string, { conformFrameRate: fps = 25 }) => {
      if (leaves) closed.abort()
      // The project is gone before the answer is given, so whatever comes after the conversion
      // finds no open project any more.
      if (leaves) currentProject.set(null)
      return conversion ?? { success: true as const, outputPath: output, fps, duration: 250 / fps }
    })
    vi.stubGlobal('desktopApi', {
      ...disk.api,
      fs: { ...disk.api.fs, exists: async () => ({ exists: false }) },
      ffmpegEncodeAPI: {
        onConformVFRProgress: () => () => {},
        interpretFootage: interpret,
        conformVFR: async (_: string, outputPath: string) => ({ success: true, outputPath }),
      },
      ffmpeg: { getMetadata: async () => ({ success: true, fps: 25, duration: 10, codec: 'h264' }) },
      reverseClip: {
        // The path spells out which file was reversed and between which seconds, so a test can
        // read from a clip what was asked of the host.
        process: async (_: string, source: string, { inSec, outSec }: { inSec: number; outSec: number }) => ({
          outputPath: `${source} from ${outSec} to ${inSec}`,
        }),
      },
      assetAPI: {
        ...disk.api.assetAPI,
        // Keeps what the asset registry is told, with the folder, instead of writing it.
        update: async (folder: string, _: string, changed: Record<string, unknown>) =>
          updates.push([folder, changed]),
      },
    })
    // The project is found through this global and not through the editor, so both have to
    // describe the same film. It is cleared at the end of the test together with the host.
    currentProject.set({ path: '/p', signal: closed.signal } as OpenProject)
    onTestFinished(() => {
      currentProject.set(null)
      vi.unstubAllGlobals()
    })
    const editor = history as unknown as EditorContextValue
    // The medium is taken from the history at each call, so a second reading starts from what the
    // first one left. Called without a rate it asks for the film's own file again.
    const read = (conformFrameRate?: number) =>
      interpretFootage(editor, history.getState().media[0]!, { conformFrameRate })
    // Pairs of length and in point, in the order of the clips on the track.
    const places = () =>
      history.getState().tracks[0]!.clips.map(({ duration, inPoint }) => [duration, inPoint])
    return { history, disk, interpret, updates, read, places }
  }

  test.each([null, 'hlg'] as const)(
    'has a light copy where pages show its pictures otherwise (%s), and what the old file was is forgotten',
    async (hdr) => {
      const { history, updates } = open()
      const traits = { hdr } as MediaItem['traits']
      // This answer describes the converted file: with hlg it needs a light copy, with null it
      // doesn't. The last entry in updates shows that the registry is told the same traits as the
      // project, so the two don't differ when the project is opened again.
      const getMetadata = async () => ({ success: true, traits })
      vi.stubGlobal('desktopApi', { ...globalThis.desktopApi, ffmpeg: { getMetadata } })
      const medium = {
        ...history.getState().media[0]!,
        traits: { firstPicture: 0.04 } as MediaItem['traits'],
      }
      await convertFrameRate(history as unknown as EditorContextValue, medium)
      // Also the project's wish to have one of each film is heard then.
      const copy = { needsProxy: hdr !== null, proxyPath: null, proxyStatus: 'pending' }
      expect(history.getState().media[0]).toMatchObject({ fps: 30, traits, ...copy })
      expect(updates.at(-1)?.[1]).toMatchObject({ traits })
    },
  )

  test('at a steady rate takes the place of no file that lies there already', async () => {
    const { history } = open()
    // Both runs convert the same film. In the first one nothing lies at the wanted path, so the
    // film gets the name with _cfr30. In the second the host says of each path that it exists, so
    // the film has to end on another name instead of writing over a file.
    const played = async (exists: boolean) => {
      vi.stubGlobal('desktopApi', { ...globalThis.desktopApi, fs: { exists: async () => ({ exists }) } })
      await convertFrameRate(history as unknown as EditorContextValue, film)
      return history.getState().media[0]!.path
    }
    expect([await played(false), await played(true)]).toEqual([
      expect.stringMatching(/_cfr30\.mp4$/),
      expect.not.stringMatching(/_cfr30\.mp4$/),
    ])
  })

  test.each(['conformVFR', 'interpretFootage'] as const)(
    'stays with another file that was linked in its place during %s, and says so',
    async (name) => {
      const warn = vi.spyOn(globalToast, 'warning')
      const { history } = open()
      const { ffmpegEncodeAPI } = globalThis.desktopApi!
      // The medium is linked to another file before the conversion answers, as if somebody had
      // done it during the wait. The conversion then succeeds for a file that the medium has left,
      // and taking its result over would undo the linking.
      const write = async (_: string, outputPath: string) => {
        const payload = { mediaId: 'm', newPath: '/p/neu.mp4', newUrl: '' }
        history.apply([{ type: 'RELINK_MEDIA', payload }])
        return { success: true, outputPath, fps: 30, duration: 8 }
      }
      const slow = { ffmpegEncodeAPI: { ...ffmpegEncodeAPI, [name]: write } }
      vi.stubGlobal('desktopApi', { ...globalThis.desktopApi, ...slow })
      const editor = history as unknown as EditorContextValue
      await (name === 'conformVFR'
        ? convertFrameRate(editor, film)
        : interpretFootage(editor, film, { conformFrameRate: 30 }))
      // The status must be cleared as well, or the medium would go on looking as if it were being
      // converted.
      const linked = { path: '/p/neu.mp4', vfrConformStatus: null }
      expect(history.getState().media[0]).toMatchObject(linked)
      expect(warn).toHaveBeenCalledWith(expect.stringContaining('andere Datei'))
    },
  )

  test.each([
    ['conformVFR', convertFrameRate],
    ['interpretFootage', (editor, medium) => interpretFootage(editor, medium, { conformFrameRate: 30 })],
  ] as [string, typeof convertFrameRate][])(
    'stays as it is when %s is given up, which is no error',
    async (name, convert) => {
      const tell = vi.spyOn(globalToast, 'error').mockClear()
      const { history } = open()
      const { ffmpegEncodeAPI } = globalThis.desktopApi!
      // The conversion hangs on this promise until it is cancelled, and then answers with a
      // failure as a stopped one does. Without that, the test could not tell a wish to stop from
      // an error.
      const { promise, resolve } = defer<object>()
      const cancelConversion = () => resolve({ success: false, error: 'FFmpeg was cancelled' })
      const slow = { ...ffmpegEncodeAPI, cancelConversion, [name]: () => promise }
      vi.stubGlobal('desktopApi', { ...globalThis.desktopApi, ffmpegEncodeAPI: slow })
      const done = convert(history as unknown as EditorContextValue, film)
      const status = () => history.getState().media[0]!.vfrConformStatus?.status
      // There is something to give up only once the conversion is under way, so the test waits for
      // the status before it cancels. The result is awaited after that; the other way round it
      // would wait for an answer that nobody gives.
      await vi.waitUntil(() => status() === 'conforming')
      giveUpCopy(film)
      await done
      expect(status()).not.toBe('conforming')
      expect(history.getState().media[0]!.path).toBe(film.path)
      expect(tell).not.toHaveBeenCalled()
    },
  )

  test.each([
    [true, 'wird noch aufgenommen'],
    [false, 'liegt nicht im Projekt'],
  ])(
    'is left alone outside of the project (still recorded: %s), and why is said',
    async (isGrowing, reason) => {
      const warn = vi.spyOn(globalToast, 'warning')
      const { history, interpret } = open()
      // Both rows lie outside of /p and differ in isGrowing alone. For a film that is still being
      // recorded, that is the reason given, though its place would be a reason too.
      const outside = { ...film, path: '/karte/a.mp4', isGrowing }
      await interpretFootage(history as unknown as EditorContextValue, outside, { inputColorSpace: 'linear' })
      expect(warn).toHaveBeenLastCalledWith(expect.stringContaining(reason))
      expect(interpret).not.toHaveBeenCalled()
    },
  )

  test('is converted only once it is recorded to its end', async () => {
    const warn = vi.spyOn(globalToast, 'warning')
    const { history } = open()
    // The film lies in the project, so the recording is what holds the conversion back. Its path
    // must be unchanged afterwards.
    await convertFrameRate(history as unknown as EditorContextValue, { ...film, isGrowing: true })
    expect(warn).toHaveBeenLastCalledWith(expect.stringContaining('wird noch aufgenommen'))
    expect(history.getState().media[0]!.path).toBe(film.path)
  })

  test('gets a new small picture only when the old one is gone', async () => {
    const { history } = open()
    const small = () => history.getState().media[0]!.thumbnail
    const payload = { mediaId: 'm', thumbnail: 'old.jpg' }
    history.dispatch({ type: 'UPDATE_MEDIA_THUMBNAIL', payload } as never)
    const { assetAPI } = globalThis.desktopApi!
    // The check sits inside the call: when the registry is told, the project must still show
    // old.jpg, and the picture may go only after that. The number of calls is checked too, since
    // an expectation in a function that nobody calls would pass unnoticed.
    const update = vi.fn(async () => expect(small()).toBe('old.jpg'))
    vi.stubGlobal('desktopApi', { ...globalThis.desktopApi, assetAPI: { ...assetAPI, update } })
    await convertFrameRate(history as unknown as EditorContextValue, history.getState().media[0]!)
    expect([update.mock.calls.length, small()]).toEqual([1, null])
  })

  test('is as bright and as transparent as the file that plays, and as its own one again afterwards', async () => {
    const { history } = open()
    // Only the brightness follows the file that plays. Light levels and sound tracks are missing
    // from what the host tells of a file, and its fields differ from the null here, yet all of
    // them must stay as they are in both passes.
    const own = {
      hdr: 'hlg',
      hasAlpha: false,
      fields: null,
      lightLevels: { maxCLL: 900 },
      soundTracks: ['Deutsch', 'English'],
    }
    // Each path but the film's own reads as null for hdr, so the first pass ends at null. The
    // second one ends at hlg, since the film plays its own file again.
    const getMetadata = async (path: string) => ({
      success: true,
      fps: 25,
      traits: { hdr: path === film.path ? 'hlg' : null, hasAlpha: false, fields: 'upper-first' },
    })
    vi.stubGlobal('desktopApi', { ...globalThis.desktopApi, ffmpeg: { getMetadata } })
    history.dispatch({ type: 'UPDATE_MEDIA', payload: { mediaId: 'm', updates: { traits: own } } } as never)
    for (const [inputColorSpace, hdr] of [
      ['rec709', null],
      ['', 'hlg'],
    ] as const) {
      const editor = history as unknown as EditorContextValue
      await interpretFootage(editor, history.getState().media[0]!, { inputColorSpace })
      expect(history.getState().media[0]!.traits).toEqual({ ...own, hdr })
    }
  })

  test('shows the same first picture in each clip, and ends those that have none left', async () => {
    const { history, interpret, read, places, updates } = open()
    // At 50 the film lasts 5 s. The first clip still finds its 4 s. The second one began at 6 s,
    // which is picture 150 and now comes at 3 s; from there 2 s are left, so it shrinks from 4 to
    // 2.
    await read(50)
    expect(places()).toEqual([
      [4, 0],
      [2, 3],
    ])
    expect(updates).toMatchObject([['/p', { duration: 5, fps: 50 }]])
    // Pressed once more with nothing changed.
    await read(50)
    // The copy for this rate is in place already, so the second reading must not ask the host for
    // another one.
    expect(interpret).toHaveBeenCalledOnce()
    const { media, tracks } = history.getState()
    expect(media[0]).toMatchObject({ duration: 5, interpretedFrom: '/p/assets/a.mp4' })
    expect(tracks[0]!.clips[0]!.path).toBe(media[0]!.path)
    // Undo gives the second clip its 4 s back but leaves its in point at 3. The shortening is a
    // step of the history; the new pace belongs to the medium and is not taken back with it, or
    // the clip would show other pictures than before.
    history.undo()
    expect(places()).toEqual([
      [4, 0],
      [4, 3],
    ])
    // Back at 25, picture 150 lies at 6 s again, twice 3. Since the lengths were restored by undo,
    // both clips are as they were at the start.
    await read()
    expect(history.getState().media[0]).toMatchObject({ path: '/p/assets/a.mp4', duration: 10, fps: 25 })
    expect(places()).toEqual([
      [4, 0],
      [4, 6],
    ])
  })

  test('keeps its clips in step when it is read in two ways at once, or was interrupted before', async () => {
    const { history, read, places } = open()
    // The medium already carries the wish for 50 while its file and its clips still count at 25,
    // as after a reading that broke off. The noted wish must therefore not be taken as proof that
    // the work is done.
    const updates = { interpretation: { conformFrameRate: 50 } }
    history.dispatch({ type: 'UPDATE_MEDIA', payload: { mediaId: 'm', updates } })
    // The later wish counts: 250 pictures at 40 last 6.25 s, and picture 150 lies at 150 / 40 =
    // 3.75 s. If the clip went to 3 s for the first reading and were then converted from 25 a
    // second once more, it would land at 1.875.
    await Promise.all([read(50), read(40)])
    expect(history.getState().media[0]).toMatchObject({ fps: 40, duration: 6.25 })
    expect(places().map(([, inPoint]) => inPoint)).toEqual([0, 3.75])
  })

  test('stays as it is when that is wished while its copy is being written', async () => {
    const { history, read, places } = open()
    const before = places()
    // 25 is the film's own rate, so the second wish takes the first one back while that is still
    // at work. The copy that arrives late must change neither the medium nor its clips.
    await Promise.all([read(50), read(25)])
    expect(history.getState().media[0]).toMatchObject({
      path: film.path,
      duration: 10,
      vfrConformStatus: null,
    })
    expect(places()).toEqual(before)
  })

  // This clip plays a file of its own that holds a piece of the film back to front, here seconds 2
  // to 8. At another rate that file no longer fits the film, so reading the film anew also means
  // making the reversed file anew.
  const backwards = clip('b', 0, 4, {
    isReversed: true,
    reversedMediaPath: '/old.mp4',
    reversedSourceIn: 2,
    reversedSourceOut: 8,
    inPoint: 3,
    outPoint: 7,
  })

  test('stays as it is also when that is wished while its clips are being reversed anew', async () => {
    const { history, read } = open(undefined, false, [backwards])
    const { reverseClip } = globalThis.desktopApi!
    // The wish to go back is raised when the copy at 50 is there but its clips are not yet
    // reversed. The first reading waits here for the second one to end, so the second must not
    // queue behind the first, or both would wait for ever.
    const process = async (...how: Parameters<typeof reverseClip.process>) => {
      await read(25)
      return reverseClip.process(...how)
    }
    vi.stubGlobal('desktopApi', { ...globalThis.desktopApi, reverseClip: { process } })
    await read(50)
    const { media, tracks } = history.getState()
    expect(media[0]).toMatchObject({ path: film.path, duration: 10, vfrConformStatus: null })
    expect(tracks[0]!.clips).toEqual([backwards])
  })

  test('runs backwards from the same picture on at its new pace, up to the first one', async () => {
    const { history, read } = open(undefined, false, [backwards])
    await read(50)
    const [now] = history.getState().tracks[0]!.clips
    // Seconds 0 to 8 of the film at its old pace are 0 to 4 at the new one. The path shows that
    // the piece was reversed from the new copy, not from the film's own file.
    const copy = `${history.getState().media[0]!.path} from 4 to 0`
    expect(now).toMatchObject({ duration: 3.5, reversedMediaPath: copy, inPoint: 0.5 })
    // The three moments of the clip show the copy at 3.5, 2.5 and 0.5 s; times 2 they are 7, 5 and
    // 1 in the old count. Starting at 3.5 and running down, the clip reaches the first picture
    // after 3.5 s, so it can't keep its length of 4.
    const pictures = [0, 1, 3].map((time) => mediumTime(now!, shownFrameTime(now!, time)) * 2)
    expect(pictures).toEqual([7, 5, 1])
  })

  test('is read so also when its project was closed meanwhile', async () => {
    const { history, disk, read } = open(undefined, true)
    // The tracks must be the very same object afterwards: a history whose project was left is not
    // written to. The shortened second clip, 2 s instead of 4, is found in the project's file
    // instead.
    const before = history.getState()
    await read(50)
    expect(history.getState().tracks).toBe(before.tracks)
    expect(disk.file().tracks[0]!.clips.map(({ duration }) => duration)).toEqual([4, 2])
  })

  test('stays as it was when that fails', async () => {
    const { history, read } = open({ success: false, error: 'voll' })
    await read(50)
    // The wish must be gone as well as the path unchanged. If it stayed, the medium would claim a
    // rate that its file doesn't have.
    const { path, interpretation } = history.getState().media[0]!
    expect([path, interpretation]).toEqual(['/p/assets/a.mp4', undefined])
  })
})

test('pictures that are brought into a bin come into the project and the bin in one step', async () => {
  const bin = { id: 'x', name: 'X', color: null, parentId: null, mediaIds: [] }
  const history = createEditorHistory(project([], { mediaBins: [bin] }))
  const playhead = { getEditTime: () => 0 }
  // No project folder is given and the sources have no path, so there is nowhere to copy to, and
  // the pictures have to come from the file objects.
  const editor = { ...history, playhead, view: { get: () => ({ currentProjectPath: null }) } }
  const sources = ['a.png', 'b.png'].map((name) => {
    const file = new File(['.'], name, { type: 'image/png' })
    return { name, type: file.type, size: file.size, path: '', file }
  })
  await importSources(sources, editor as unknown as EditorContextValue, { binId: 'x' })
  const { media, mediaBins } = history.getState()
  expect(mediaBins[0]!.mediaIds).toEqual(media.map(({ id }) => id))
  expect(media).toHaveLength(2)
  // One undo has to empty the media and the bin. Were they two steps, one of the two would still
  // be filled here.
  history.undo()
  expect(history.getState()).toMatchObject({ media: [], mediaBins: [{ mediaIds: [] }] })
})

// The ending stl stands for subtitles as well as for models, so the advice names a form for both.
// A kind that has no advice of its own gets the general one.
test.each([
  ['Teil.stl', 'Untertitel als SRT oder VTT, 3D-Modelle als GLB'],
  ['Szene.blend', '3D-Modelle als GLB'],
  ['Brief.docx', 'die Datei als MP4, WAV oder PNG'],
])('whoever brings in %s is told how to save it', async (name, form) => {
  const told = vi.spyOn(globalToast, 'error')
  const page = { playhead: { getEditTime: () => 0 }, view: { get: () => ({ currentProjectPath: null }) } }
  const editor = { ...createEditorHistory(project([])), ...page } as unknown as EditorContextValue
  await importSources([{ name, type: '', size: 1, path: `/${name}` }], editor)
  expect(told).toHaveBeenCalledWith(expect.stringContaining(`Speichere ${form}.`), undefined)
})

/** An open project that gets media from a card. */
function bringingIn({ history, open, close }: ReturnType<typeof openEditor>, assetAPI: object) {
  // The registry is the caller's part, the rest are plain answers. A test that needs another file
  // system or ffmpeg has to stub it after this call, since this one replaces the whole host.
  vi.stubGlobal('desktopApi', {
    fs: { stat: async () => ({ success: false }), exists: async () => ({ exists: true }) },
    ffmpeg: { missingFrom: async () => ({ from: null }) },
    assetAPI,
  })
  onTestFinished(() => {
    close()
    vi.unstubAllGlobals()
  })
  const view = { get: () => ({ currentProjectPath: open.path }) }
  const playhead = { getEditTime: () => 0 }
  const editor = { ...history, view, playhead } as unknown as EditorContextValue
  // From here on imports that are undone get marked, as in the running editor. What followUndone
  // returns also clears the list of noted imports, which the module keeps for all tests; without
  // that, media of one test would be followed in the next.
  onTestFinished(followUndone(editor))
  return editor
}

test('a medium that is deleted while the disk is full goes once there is room', async () => {
  // The clock has to be replaced before the removal starts, or the wait between two tries would
  // run in real time.
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const full = { success: false, error: 'Der Datenträger ist voll. (ENOSPC)' }
  // The first answer is a full disk, later ones succeed. ENOSPC in the text is what makes
  // markRemoved wait 5 s and try again. The 60 s below leave room for many more tries, so exactly
  // two calls show that it stops after the first success.
  const update = vi.fn(async (): Promise<object> => ({ success: true })).mockResolvedValueOnce(full)
  const opened = openEditor('/p', project([], { media: [item('m')] }))
  await removeMedia(bringingIn(opened, { update }), ['m'])
  await vi.advanceTimersByTimeAsync(60_000)
  for (const nth of [1, 2]) expect(update).toHaveBeenNthCalledWith(nth, '/p', 'm', { removed: true })
  expect(update).toHaveBeenCalledTimes(2)
})

test('photos that find no room on a full disk are told of once, with their number, and so is what lies beside them', async () => {
  const told = vi.spyOn(globalToast, 'error').mockClear()
  const full = { success: false, error: 'Der Datenträger ist voll. (ENOSPC)' }
  const opened = openEditor('/p', project([]))
  // No file is known to the registry, and each copy fails in the same way. The files themselves
  // can be read, which the stubs below say in place of those from bringingIn.
  const editor = bringingIn(opened, { ofFile: async () => ({ uuids: [] }), import: async () => full })
  const fs = { stat: async () => ({ success: true }) }
  const ffmpeg = { missingFrom: async () => ({ success: true, from: null }) }
  vi.stubGlobal('desktopApi', { ...globalThis.desktopApi, fs, ffmpeg })
  const photo = (nr: number) => ({ name: `${nr}.jpg`, type: '', size: 5, path: `/karte/${nr}.jpg` })
  const beside = (nr: number) => ({ name: `${nr}.xmp`, type: '', size: 5, path: `/karte/${nr}.xmp` })
  // Twelve files lead to two messages, one for each kind of trouble. All six photos still become
  // media: without room for a copy they are used from where they lie, while the files beside them
  // don't come in at all.
  await importSources(
    [0, 1, 2, 3, 4, 5].flatMap((nr) => [photo(nr), beside(nr)]),
    editor,
  )
  expect(opened.history.getState().media).toHaveLength(6)
  expect(told.mock.calls).toEqual([
    [expect.stringMatching(/^0\.xmp: Dieses Dateiformat .*Ebenso 3 weitere\.$/), 0],
    [
      expect.stringMatching(/^0\.jpg bleibt, wo es ist, .* Der Datenträger ist voll\. .*Ebenso 3 weitere\.$/),
      0,
    ],
  ])
})

test('a sound that is dragged out of a web page is written into the project, since it lies nowhere else, and looked through there', async () => {
  const opened = openEditor('/p', project([]))
  const written: string[] = []
  const editor = bringingIn(opened, {
    ofFile: async () => ({ uuids: [] }),
    // A copy succeeds only for a path that was written before, which fixes the order: first the
    // file is written into the project, then the registry takes it over from there.
    import: async (_: string, path: string) => ({
      success: written.includes(path),
      uuid: 'm',
      metadata: { type: 'audio', audio_codec: 'mp3', filename: path, local_path: path.replace('/p/', '') },
    }),
  })
  // The number that push returns is above 0, so this notes the path and reports success at once.
  const writeFile = async (path: string) => ({ success: written.push(path) > 0 })
  const missingFrom = vi.fn(async () => ({ success: true, from: null }))
  const stat = async () => ({ success: true, size: 3 })
  vi.stubGlobal('desktopApi', { ...globalThis.desktopApi, fs: { stat, writeFile }, ffmpeg: { missingFrom } })
  const file = new File(['...'], 'Möwen.mp3', { type: 'audio/mpeg' })
  // The source has a file object but no path, so there is nothing on the disk that could be copied
  // or linked.
  await importSources([{ name: file.name, type: file.type, size: 3, path: '', file }], editor)
  expect(opened.history.getState().media).toMatchObject([{ name: 'Möwen.mp3', path: written[0] }])
  expect(written[0]).toMatch(/^\/p\/assets\/media\/audio\/.*\.mp3$/)
  // The search for missing parts needs a path too, so it has to come after the writing and look at
  // the new file.
  expect(missingFrom).toHaveBeenCalledWith(written[0])
})

test('all files of one import are copied, whatever is chosen for the next one meanwhile; made ones always come in', async () => {
  const opened = openEditor('/p', project([]))
  const modes: string[] = []
  const editor = bringingIn(opened, {
    ofFile: async () => ({ uuids: [] }),
    // Each copy turns copying off in the project's settings, as somebody might who chooses
    // otherwise while it runs. All eight songs must go by what was set when their import began.
    async import(_: string, path: string, mode: string) {
      modes.push(mode)
      editor.dispatch({ type: 'SET_INGEST_SETTINGS', payload: { copyToProject: false } })
      const metadata = { type: 'audio', audio_codec: 'mp3', filename: path, local_path: path }
      return { success: true, uuid: path, metadata }
    },
  })
  const song = (nr: number) => ({ name: `${nr}.mp3`, type: '', size: 5, path: `/stick/${nr}.mp3` })
  await importSources(
    Array.from({ length: 8 }, (_, nr) => song(nr)),
    editor,
  )
  // Taking the entries out also empties the list, so the last check sees the second import alone.
  expect(modes.splice(0)).toEqual(Array(8).fill('copy'))
  // What was made in the project goes wherever that goes.
  const film = { ...song(10), path: '/p/Renders/10.mp3' }
  const filled = { ...song(11), path: '/p/Renders/11.mp3', isPassing: true }
  // Copying is off by now. The song from the stick is linked, the film from the project's own
  // folder is copied all the same, and the one marked as passing is moved, so it leaves no second
  // file behind.
  await importSources([song(9), film, filled], editor)
  expect(modes).toEqual(['link', 'copy', 'move'])
})

test('a film that has stayed on its card is copied once somebody who wants copies by now brings it in again', async () => {
  const path = '/karte/C0001.MP4'
  const cut = project([track('v', [clip('a', 0, 4, { mediaId: 'm', path })])], {
    media: [{ ...item('m'), path }],
  })
  const opened = openEditor('/p', { ...cut, ingestSettings: { copyToProject: false } })
  const copyAnew = vi.fn()
  // The registry says that this path belongs to m, so the film must be recognised. The import of a
  // new file is a mock that must stay uncalled to the end.
  const editor = bringingIn(opened, { ofFile: async () => ({ uuids: ['m'] }), import: copyAnew })
  // Brings a known medium into the project. The path in its answer is relative to the project's
  // folder, so assets/m.MP4 becomes /p/assets/m.MP4.
  const gatherMedium = vi.fn(async () => ({ success: true, metadata: { local_path: 'assets/m.MP4' } }))
  Object.assign(globalThis.desktopApi!, { projectAPI: { gatherMedium } })
  // Returns the path of the medium and that of its clip, since both have to change together; a
  // clip left on the card would fail once the card is gone.
  const bringIn = async () => {
    const [known] = await importSources([{ name: 'C0001.MP4', type: '', size: 5, path }], editor)
    return [known!.path, clipOf(editor.getState(), 'a').path]
  }
  expect(await bringIn()).toEqual([path, path])
  editor.dispatch({ type: 'SET_INGEST_SETTINGS', payload: { copyToProject: true } })
  // Whoever drags it into the film has it there also without room for a copy.
  gatherMedium.mockRejectedValueOnce(new Error('ENOSPC'))
  expect(await bringIn()).toEqual([path, path])
  // The attempt before this one failed for want of room and left both paths alone. Bringing the
  // film in once more must try the copy again and not remember the failure.
  expect(await bringIn()).toEqual(['/p/assets/m.MP4', '/p/assets/m.MP4'])
  expect(editor.getState().media).toHaveLength(1)
  // A copy of the project that is opened meanwhile keeps its film, and this one gets no second.
  const openAnew = () => editor.dispatch({ type: 'LOAD_MEDIA', payload: [{ ...item('m'), path }] })
  openAnew()
  // The project is closed inside the copying, so the answer comes back to a project that is no
  // longer the open one. The path on the card has to stay.
  gatherMedium.mockImplementationOnce(async () => {
    opened.close()
    openAnew()
    return { success: true, metadata: { local_path: 'assets/m.MP4' } }
  })
  await bringIn()
  expect(editor.getState().media[0]!.path).toBe(path)
  expect(copyAnew).not.toHaveBeenCalled()
})

test('an import that is taken back while it runs ends, after what was done by hand since it began', async () => {
  const opened = openEditor('/p', project([track('v', [clip('a', 0, 4)])]))
  const { history } = opened
  // Each copy waits here until the test answers it, which lets the test put an undo between two
  // arrivals.
  const arrivals: ((answer: object) => void)[] = []
  const update = vi.fn(async (..._: unknown[]) => ({ success: true }))
  const assetAPI = {
    ofFile: async () => ({ uuids: [] }),
    import: () => new Promise((resolve) => arrivals.push(resolve)),
    update,
  }
  const editor = bringingIn(opened, assetAPI)
  const sources = [1, 2, 3].map((nr) => ({
    name: `${nr}.mp3`,
    type: 'audio/mp3',
    size: 5,
    path: `/karte/${nr}.mp3`,
  }))
  const importing = importSources(sources, editor)
  const arrive = (nr: number) =>
    arrivals[nr - 1]!({
      success: true,
      uuid: `m${nr}`,
      metadata: { type: 'audio', audio_codec: 'mp3', filename: `${nr}.mp3`, local_path: `${nr}.mp3` },
    })
  await vi.waitFor(() => expect(arrivals).toHaveLength(3))
  await sleep(2)
  // This happens after the import has begun and before its first medium arrives. The first undo
  // must give the clip back and leave the medium alone, since the import counts from its
  // beginning; the second undo takes back the import.
  history.dispatch({ type: 'DELETE_CLIP', payload: { clipId: 'a' } })
  arrive(1)
  await vi.waitFor(() => expect(history.getState().media).toHaveLength(1))
  history.undo()
  expect(history.getState().tracks[0]!.clips).toHaveLength(1)
  expect(history.getState().media).toHaveLength(1)
  history.undo()
  // These two copies end after their import was taken back. They must not come into the project,
  // and the import answers with an empty list, also for the first one that had been in it.
  arrive(2)
  arrive(3)
  expect(await importing).toEqual([])
  expect(history.getState().media).toEqual([])
  // All three copies were made, so each has to be marked, including the two that never became
  // media. They are sorted because the order of the marks doesn't matter.
  await vi.waitFor(() => expect(update.mock.calls.map(([, id]) => id).sort()).toEqual(['m1', 'm2', 'm3']))
})

test.each([
  ['psd', 'another composition is open', 'inner'],
  ['mogrt', 'its project was left', null],
])(
  'what is read of a %s lies in the film that it was chosen for, though %s by then',
  async (kind, _, next) => {
    // Just the timeouts are replaced, so reading files and whatever else needs the real clock goes
    // on as usual.
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
    onTestFinished(() => void vi.useRealTimers())
    const inner = { id: 'inner', name: 'Szene', tracks: [track('i', [])] }
    const state = project([track('v', [])])
    const film = { ...state, compositions: [...state.compositions, inner] } as EditorState
    const disk = projectInMemory(`/${kind}`, film)
    const opened = openEditor(disk.path, film)
    // The playhead stands at 3 when the file is chosen and is moved to 8 while it is read. The
    // layer has to lie at 3.
    let time = 3
    const playhead = { getEditTime: () => time } as EditorContextValue['playhead']
    const editor = { ...bringingIn(opened, {}), playhead }
    // Takes the place of the host that bringingIn has just set, so it has to come after it. This
    // one can read and write the project in memory, which is needed once the project is closed.
    vi.stubGlobal('desktopApi', disk.api)
    // The film is left before anything is applied: either another composition is opened or the
    // project is closed. The apply that is handed in must still reach track v of the film that the
    // file was chosen for.
    const run: FileImport['run'] = async ({ start }, { apply }) => {
      if (next) opened.history.dispatch({ type: 'OPEN_PRECOMP', payload: { compositionId: next } })
      else opened.close()
      apply([{ type: 'ADD_CLIP_TO_TRACK', payload: { trackId: 'v', clip: clip('layer', start, 5) } }])
    }
    registerFeatures([{ id: kind, importFile: { extensions: [kind], run } }])
    const close = vi.fn()
    vi.spyOn(globalToast, 'info').mockReturnValue({ close, say() {} })
    const file = new File(['.'], `Plakat.${kind}`)
    let isOver = false
    void importSources([{ name: file.name, type: '', size: 1, path: '', file }], editor).finally(() => {
      isOver = true
    })
    time = 8
    // The replaced clock moves only when it is moved here. Waiting for the import directly could
    // last for ever if it waits for a timeout itself.
    while (!isOver) await vi.advanceTimersByTimeAsync(500)
    // After a change of composition the layer is in the history, after closing it is in the stored
    // project. filmState is needed since the open composition may be another one, in which there
    // is no track v.
    const now = next ? opened.history.getState() : (await loadProjectState(disk.path, disk.api)).state
    const { tracks } = filmState(now)
    expect(tracks[0]!.clips).toMatchObject([{ id: 'layer', start: 3 }])
    // That it is read was said for as long as it took.
    expect(close).toHaveBeenCalledOnce()
  },
)

test('captions in several languages that are brought in together are taken back together', async () => {
  const { captionsFeature } = await import('@/ui/editor/captions/feature')
  registerFeatures([captionsFeature])
  const opened = openEditor('/p', project([track('v', [clip('a', 0, 4)])]))
  const editor = bringingIn(opened, {})
  // Each language is a file of its own with one caption, so three files are brought in by one
  // call.
  const sources = ['de', 'en', 'fr'].map((code) => {
    const name = `Film.${code}.srt`
    const file = new File([`1\n00:00:01,000 --> 00:00:02,000\nHallo ${code}\n`], name)
    return { name, type: '', size: file.size, path: '', file }
  })
  await importSources(sources, editor)
  // The track with the clip and one for each language make 4. A single undo has to lead back to 1,
  // so the three files share one step.
  expect(opened.history.getState().tracks).toHaveLength(4)
  opened.history.undo()
  expect(opened.history.getState().tracks).toHaveLength(1)
})

test('a card that is dropped once more while it is brought in comes in once', async () => {
  const opened = openEditor('/p', project([]))
  const { history } = opened
  const copied: string[] = []
  const assetAPI = {
    // The ids here are the paths themselves, and a path is known once its medium is in the
    // project. During the copying the registry says nothing of it, so the second import has to
    // notice by itself that the first one is at work on the same files.
    ofFile: async (_: string, path: string) => ({
      uuids: history.getState().media.flatMap(({ id }) => (id === path ? id : [])),
    }),
    import: async (_: string, path: string) => {
      copied.push(path)
      // The first one takes longest.
      await sleep(path === '/karte/1.mp3' ? 30 : 1)
      const metadata = { type: 'audio', audio_codec: 'mp3', filename: path, local_path: path }
      return { success: true, uuid: path, metadata }
    },
  }
  const editor = bringingIn(opened, assetAPI)
  const [card, again] = [
    [1, 2, 3],
    [1, 2, 3, 4],
  ].map((numbers) =>
    numbers.map((nr) => ({ name: `${nr}.mp3`, type: 'audio/mp3', size: 5, path: `/karte/${nr}.mp3` })),
  )
  // Each import answers with all the media that it was given, three and four, also those that the
  // other one copied. Still each path was copied once, and the project holds four media.
  const all = await Promise.all([importSources(card!, editor), importSources(again!, editor)])
  expect(all.map(({ length }) => length)).toEqual([3, 4])
  expect(copied.toSorted()).toEqual(again!.map(({ path }) => path))
  expect(history.getState().media).toHaveLength(4)
})

// The columns are where the copy came from, whether that file still exists, and the marks after
// undo and redo. A stock film has no source, so whether one exists isn't asked. In the last row
// the source is gone, so undo marks nothing, and the false comes from redo.
test.each([
  ['goes with its copy when the project opens again', '/karte/m.mp4', true, [true, false]],
  ['goes when it was a stock film, which can be had again', null, false, [true, false]],
  ['keeps a copy that is the only one by now', '/karte/m.mp4', false, [false]],
])('an import that is undone %s', async (_, source, exists, marks) => {
  const history = createEditorHistory(project([]))
  const editor = { ...history, view: { get: () => ({ currentProjectPath: '/p' }) } } as never
  const marked: unknown[] = []
  vi.stubGlobal('desktopApi', {
    fs: { exists: async () => ({ exists }) },
    assetAPI: {
      update: async (_: string, id: string, { removed }: { removed: boolean }) =>
        marked.push(id === 'm' && removed),
    },
  })
  onTestFinished(() => void vi.unstubAllGlobals())
  onTestFinished(followUndone(editor))
  // Only noted imports are followed; a medium that was merely added would be undone without any
  // mark.
  noteImported('m', source)
  history.dispatch({ type: 'ADD_MEDIA', payload: item('m') })
  history.undo()
  // Redo adds the last mark, so after undo there is one fewer than in the end. Waiting for it
  // keeps the two apart: a redo that came too early would make the pending mark void.
  await vi.waitFor(() => expect(marked).toHaveLength(marks.length - 1))
  history.redo()
  await vi.waitFor(() => expect(marked).toEqual(marks))
})

test('a film that is still being copied when its project is left comes into it, and stays when that opens again', async () => {
  // One project is opened twice, under the same path but with a history for each time, so the test
  // can tell which of them the film comes into.
  const [first, again] = [createEditorHistory(project([])), createEditorHistory(project([]))]
  const editorOf = (history: typeof first) =>
    ({
      ...history,
      playhead: { getEditTime: () => 0 },
      view: { get: () => ({ currentProjectPath: '/p' }) },
    }) as unknown as EditorContextValue
  const open = ({ getState: state, apply }: typeof first, signal: AbortSignal) =>
    currentProject.set({ path: '/p', id: null, state, apply, save: async () => true, signal })
  const metadata = { type: 'video', codec: 'h264', filename: 'm.mp4', local_path: 'm.mp4', duration: 3 }
  let arrive = (_: object) => {}
  const update = vi.fn()
  const assetAPI = {
    ofFile: async () => ({ uuids: [] }),
    import: () => new Promise((resolve) => (arrive = resolve)),
    update,
  }
  vi.stubGlobal('desktopApi', { fs: { exists: async () => ({ exists: true }) }, assetAPI })
  onTestFinished(() => {
    currentProject.set(null)
    vi.unstubAllGlobals()
  })
  const leaving = new AbortController()
  open(first, leaving.signal)
  const source = { name: 'm.mp4', type: 'video/mp4', size: 5, path: '/karte/m.mp4' }
  const importing = importSources([source], editorOf(first))
  await vi.waitFor(() => expect(arrive).toHaveLength(1))
  // The first opening ends before the second begins, while the copy is still on its way. Its
  // answer therefore comes to a history that is left, and the film has to find the one that is
  // open now.
  leaving.abort()
  open(again, new AbortController().signal)
  onTestFinished(followUndone(editorOf(again)))
  await new Promise((resolve) => setTimeout(resolve))
  arrive({ success: true, uuid: 'm', metadata })
  await importing
  // followUndone compares when the media change, so another medium is added to make it look once
  // more. The film is there, so nothing may be marked; the 20 ms give a wrong mark time to show
  // up.
  again.dispatch({ type: 'ADD_MEDIA', payload: item('other') })
  await new Promise((resolve) => setTimeout(resolve, 20))
  expect(update).not.toHaveBeenCalled()
  expect(again.getState().media.map(({ id }) => id)).toEqual(['m', 'other'])
})
