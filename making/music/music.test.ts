import { expect, onTestFinished, test, vi } from 'vitest'
import { type EditorAction, editorInitialState, editorReducer } from '@/common/editing'
import type { EditorState, TimelineTrack } from '@/common/project'
import type { StockItem } from '@/making/stock'
import {
  continuedMusic,
  type MusicDeps,
  type MusicRequest,
  musicTypeActions,
  musicVolumePercent,
  resolveMusicBed,
} from '.'
import { speedForBpm } from './rank'

const hit = (id: string, duration: number, more: Partial<StockItem> = {}): StockItem => ({
  id,
  source: 'jamendo',
  type: 'audio',
  title: `Song ${id}`,
  artist: 'Ada',
  duration,
  preview: `http://music/${id}`,
  downloadUrl: `http://music/${id}.mp3`,
  ...more,
})

type Search = MusicDeps['searchJamendoTracks']

function library(
  answer: (tags: string, options: Parameters<Search>[3]) => StockItem[],
  more: Partial<MusicDeps> = {},
) {
  const asked: string[] = []
  const deps: MusicDeps = {
    searchJamendoTracks: async (tags, page = 1, _limit, options) => {
      asked.push(`${tags}|${options?.search ?? ''}|${options?.speed ?? ''}`)
      return { tracks: answer(tags, options), totalResults: 1, page, hasMore: false }
    },
    importStockAsset: async (item) => ({
      id: 'medium',
      name: item.title,
      type: 'audio',
      duration: item.duration,
      source: 'jamendo',
      url: 'local-media:///p/song.mp3',
      assetPath: '/p/song.mp3',
      attribution: { license: 'CC BY' },
    }),
    ...more,
  }
  return { deps, asked }
}

const bed = (
  request: Partial<MusicRequest>,
  deps: MusicDeps,
  state: Pick<EditorState, 'tracks'> = { tracks: [] },
) =>
  resolveMusicBed({ request: { search: 'epic', ...request }, projectPath: '/p', state, deps, now: () => 7 })

const clipsIn = (actions: readonly EditorAction[]) =>
  actions.flatMap((action) => (action.type === 'ADD_CLIP_TO_TRACK' ? [action.payload.clip] : []))

test.each([
  [
    40,
    undefined,
    { startS: 0, endS: 95 },
    [
      [0, 40, 0],
      [40, 40, 0],
      [80, 15, 0],
    ],
  ],
  [120, 100, { startS: 5, endS: 35 }, [[5, 30, 90]]],
  [
    120,
    100,
    { endS: 150 },
    [
      [0, 120, 0],
      [120, 30, 0],
    ],
  ],
  [120, 20, {}, [[0, 100, 20]]],
])('a track of %i s from %s fills %o', async (duration, start, window, pieces) => {
  const { deps } = library(() => [hit('1', duration), hit('2', 1)], {
    rankMusic: start ? async () => ({ scores: { 1: 0.9 }, starts: { 1: start } }) : undefined,
  })
  const { actions } = await bed({ ...window, referenceClap: Array(16).fill(0.1) }, deps)
  expect(clipsIn(actions).map((clip) => [clip.start, clip.duration, clip.inPoint])).toEqual(pieces)
})

test('a bed lies on the timeline as it was planned', async () => {
  const { deps } = library(() => [hit('1', 40)])
  const { actions, trackId, volume } = await bed({ endS: 95, underDb: 14 }, deps)
  const state = actions.reduce(editorReducer, editorInitialState)
  const track = state.tracks.find(({ id }) => id === trackId)!
  expect(track.name).toBe('Music')
  expect(
    track.clips.map(({ title, start, duration, props }) => [title, start, duration, props?.volume]),
  ).toEqual([
    ['Music 1', 0, 40, 20],
    ['Music 1 · 2', 40, 40, 20],
    ['Music 1 · 3', 80, 15, 20],
  ])
  expect(volume).toBe(20)
  expect(state.media[0]).toMatchObject({ name: 'Song 1 - Ada', attribution: { license: 'CC BY' } })
})

test('a word is asked for in three ways, failures again, and what is not there once', async () => {
  const nothing = library(() => [])
  await expect(bed({ search: 'Epic', searches: ['calm'] }, nothing.deps)).rejects.toThrow(
    'In der Musikbibliothek gibt es nichts zu „Epic / calm“',
  )
  expect(nothing.asked).toEqual(['Epic||', 'epic||', '|Epic|', 'calm||', '|calm|'])
  let failures = 3
  const shaky = library(() => {
    if (failures-- > 0) throw new Error('busy')
    return [hit('1', 9)]
  })
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const made = bed({}, shaky.deps)
  await vi.runAllTimersAsync()
  await made
  expect(shaky.asked).toHaveLength(4)
  const broken = library(() => {
    throw new Error('Jamendo API key not configured. Configure API key in Settings')
  })
  const refused = expect(bed({}, broken.deps)).rejects.toThrow('Dafür fehlt ein Schlüssel')
  await vi.runAllTimersAsync()
  await refused
})

test('a wish in German finds what the English library has', async () => {
  const chatBlocking = async () => ({ ok: true, fullText: 'festive brass music, a waltz' })
  vi.stubGlobal('desktopApi', { qwen: { chatBlocking, health: async () => ({}) } })
  const { deps, asked } = library((tags) => (tags === 'brass' ? [hit('1', 40)] : []))
  await bed({ search: 'festliche Blasmusik', searches: ['ein Walzer'] }, deps)
  expect(asked.slice(-4)).toEqual(['festive brass music||', 'a waltz||', 'music||', 'brass||'])
  vi.unstubAllGlobals()
})

test('the piece that sounds like the reference is taken if it is long enough', async () => {
  const rankMusic = vi.fn(async () => ({ scores: { a: 0.9, b: 0.7, c: 0.8 }, starts: { c: 3 } }))
  const { deps, asked } = library(
    (tags) => (tags.includes('+') ? [hit('c', 60)] : [hit('a', 10), hit('b', 50)]),
    { rankMusic },
  )
  const request = { endS: 30, moods: ['dark', 'slow', 'x'], bpm: 119, referenceClap: Array(16).fill(1) }
  const { track } = await bed({ ...request, referenceEnergy: { seconds: 9, curve: 1 } }, deps)
  expect(track.id).toBe('c')
  expect(asked).toEqual(['epic||', 'epic+dark||', 'epic+slow||', 'epic||medium', 'epic||'])
  expect(rankMusic).toHaveBeenCalledWith(request.referenceClap, expect.any(Array), {
    energy: { seconds: 30, curve: 1 },
  })
  rankMusic.mockRejectedValueOnce(new Error('away'))
  expect((await bed(request, deps)).track.id).toBe('b')
})

test.each([
  [undefined, 15],
  [14, 20],
  [-18, 13],
  [24, 6],
  [90, 1],
])('music %s dB under the voice plays at %i percent', (db, percent) => {
  expect(musicVolumePercent(db)).toBe(percent)
})

test('the level follows the loudness of what plays; a silent file keeps the plain one', async () => {
  const measureLufs = vi.fn(async () => -12)
  const { deps } = library(() => [hit('1', 40)], { measureLufs })
  const request = { startS: 2, endS: 12, voiceLufs: -16, underDb: 18 }
  expect((await bed(request, deps)).volume).toBe(8)
  expect(measureLufs).toHaveBeenCalledWith('/p/song.mp3', { startS: 0, endS: 10 })
  measureLufs.mockRejectedValueOnce(new Error('Der Clip ist stumm.'))
  expect((await bed(request, deps)).volume).toBe(13)
})

test('a track without a length is measured, and leaves the project when that fails too', async () => {
  const removeAsset = vi.fn(async () => {})
  const { deps } = library(() => [hit('1', 0)], { lengthOf: async () => 33, removeAsset })
  expect(clipsIn((await bed({}, deps)).actions)).toMatchObject([{ duration: 33 }])
  const silent = { ...deps, lengthOf: async () => 0 }
  await expect(bed({}, silent)).rejects.toThrow('„Song 1“ hat keine brauchbare Länge')
  expect(removeAsset).toHaveBeenCalledWith('/p', 'medium')
})

const track = (more: Partial<TimelineTrack>, ...spans: [number, number][]): TimelineTrack => ({
  id: 't2',
  name: ' music ',
  type: 'audio',
  clips: spans.map(([start, duration]) => ({
    id: `clip${start}`,
    title: '',
    type: 'audio',
    start,
    duration,
  })),
  ...more,
})

test.each([
  ['a free one of that name', [track({})], 't2'],
  ['one with room', [track({}, [50, 9])], 't2'],
  ['a new one beside what the user has laid there', [track({}, [5, 9])], 't7'],
  ['none that nobody hears', [track({ muted: true })], 't7'],
  ['none that carries the sound of the film', [track({ isMainAudioTrack: true })], 't7'],
  ['none that was turned down for other music', [track({ id: 'low' }, [50, 9])], 't7'],
  ['a new one with another name where that is taken', [track({ id: 't7', type: 'video' })], 'audio_music_7'],
] as const)('music goes onto %s', async (_, tracks, trackId) => {
  const { deps } = library(() => [hit('1', 40)])
  const state = { tracks: [...tracks], trackControls: { low: { volume: 30 } } }
  expect((await bed({ endS: 20 }, deps, state)).trackId).toBe(trackId)
})

test('a second wave replaces what the first one laid, and nothing else', async () => {
  const { deps } = library(() => [hit('1', 40)])
  const state = { ...editorInitialState, tracks: [track({}, [0, 20], [30, 9])], rippleMode: true }
  const options = { request: { search: 'a', endS: 20 }, projectPath: '/p', state, deps }
  const { trackId, actions } = await resolveMusicBed({ ...options, isReplaced: ({ id }) => id === 'clip0' })
  expect(trackId).toBe('t2')
  const [left] = actions.reduce(editorReducer, state).tracks
  expect(left!.clips.map(({ start }) => start)).toEqual([30, 0])
})

test('further stretches go on in the track, and from its beginning when it ends', async () => {
  const { deps } = library(() => [hit('1', 40)])
  const clips = clipsIn((await bed({ endS: 30 }, deps)).actions)
  const more = continuedMusic(clips, [
    { startS: 50, endS: 110 },
    { startS: 120 },
    { startS: 130, endS: 130.4 },
    { startS: 140, endS: 145, clipName: 'End' },
  ])
  expect(more.map((clip) => [clip.title, clip.start, clip.duration, clip.inPoint])).toEqual([
    ['Music 2', 50, 10, 30],
    ['Music 2 · 2', 60, 40, 0],
    ['Music 2 · 3', 100, 10, 0],
    ['End', 140, 5, 10],
  ])
})

test('a placed bed is music for the mixer where the plan says so', async () => {
  const { deps } = library(() => [hit('1', 40)])
  const { actions } = await bed({ endS: 30 }, deps)
  const lines = ['Clip-Typ [Music 1] Musik', 'Clip-Typ [Voice]']
  const typed = musicTypeActions(actions, undefined, lines)
  const { tracks } = [...actions, ...typed.actions].reduce(editorReducer, editorInitialState)
  const music = { essentialSoundType: 'music', props: { isSpeech: false, isDuckable: true } }
  expect(tracks.flatMap(({ clips }) => clips)).toMatchObject([music])
  expect(typed.unapplied).toEqual(['Clip-Typ [Voice]'])
  expect(musicTypeActions([], undefined, lines)).toEqual({ actions: [], unapplied: lines })
})

test.each([
  [0, null],
  [69, 'verylow'],
  [119, 'medium'],
  [120, 'high'],
  [200, 'veryhigh'],
])('%i beats a minute are %s', (bpm, speed) => {
  expect(speedForBpm(bpm)).toBe(speed)
})
