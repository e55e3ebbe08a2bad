/*
 * Damages one full timeline in place after place and checks that what mendTimeline answers can
 * still be used. pathsOf lists the places, without and withValue make a damaged copy for one of
 * them, and use runs that copy through mending, loading, the reducer, questions of playback and
 * saving. Both helpers work on clones, so the tests can share one file. The later tests look at
 * single rules: drawings, nesting, limits and the counting of losses.
 */
import { expect, test } from 'vitest'
import { editorInitialState, syncedReducer } from '@/common/editing'
import { planSounds, timelineEnd, visibleClipsAt } from '@/common/timeline'
import { loadProjectPayload } from '../load'
import { PROJECT_VERSION } from '../migrations'
import { timelineStateOf } from '../save'
import { clip, track } from '../testing'
import { mendTimeline } from '.'

const keyframe = { time: 0, value: 50, easing: 'linear', bezierHandles: { outX: 0.3 } }
const vertex = { x: 10, y: 10 }
/**
 * The damage tests reach only places that exist in this clip and in file, so a new field of
 * timelineShape has to be added here to be tried.
 */
const rich = clip('A', 0, 4, {
  speed: {
    mode: 'curve',
    rate: 2,
    curve: {
      points: [{ t: 0, v: 1 }],
      part: { of: { points: [{ t: 0, v: 1 }] }, from: 0, to: 0.5 },
    },
  },
  timeRemap: { enabled: true, keyframes: [{ time: 0, value: 0 }] },
  keyframes: { scale: [keyframe as never], volume: [keyframe as never] },
  animation: { in: { presetId: 'fade', durationMs: 300 }, loop: null },
  effectInstances: [
    { instanceId: 'e', effectId: 'blur', name: 'Weich', enabled: true, params: { amount: 5 }, keyframes: {} },
  ],
  transitionIn: { type: 'dissolve', duration: 0.5 },
  audio: { volume: 80, effects: { reverb: { enabled: true } } },
  bezierMasks: [{ id: 'm', name: 'Maske', vertices: [vertex, vertex, vertex] }],
})
const nested = clip('N', 4, 2, { type: 'precomp', compositionId: 'c' })
const file = {
  version: PROJECT_VERSION,
  saved_at: '2026-01-01T00:00:00.000Z',
  duration: 6,
  tracks: [track('t1', [rich, nested]), track('a1', [clip('S', 0, 4, { type: 'audio' })])],
  trackControls: { t1: { volume: 80, height: 56 } },
  linkedPairs: [{ id1: 'A', id2: 'S', videoClipId: 'A', audioClipId: 'S' }],
  markers: [{ id: 'm', time: 1, label: 'Hier' }],
  canvasSettings: {
    aspectRatio: '16:9',
    backgroundColor: '#000000',
    backgroundImage: null,
    backgroundBlur: 0,
  },
  media: [{ id: 'm', name: 'Strand', type: 'video', path: 'assets/a.mp4', duration: 10, width: 1920 }],
  selectedClipIds: ['A'],
  editorExtensions: {
    compositions: [
      {
        id: 'c',
        name: 'Innen',
        tracks: [track('c1', [clip('I', 0, 2)])],
        duration: 2,
        resolution: { width: 640, height: 360 },
        frameRate: 30,
        backgroundColor: '#000000',
      },
    ],
    mediaBins: [{ id: 'root', name: 'Alles', color: null, parentId: null, mediaIds: ['m'] }],
    masterBusEffects: { inserts: [null] },
    sourceMarks: { m: { in: 1 } },
  },
}

type Path = (string | number)[]

/**
 * A value's own path comes before those of its content, so the first one is [] for the whole. { a:
 * [5] } gives [], ['a'] and ['a', '0']; places in lists are texts, as Object.entries gives them.
 */
function pathsOf(value: unknown, path: Path = []): Path[] {
  if (typeof value !== 'object' || value === null) return [path]
  return [path, ...Object.entries(value).flatMap(([key, inner]) => pathsOf(inner, [...path, key]))]
}

/**
 * Needs a path of at least one step, since the root has no holder to take it from.
 */
function without(value: unknown, path: Path): unknown {
  const copy = structuredClone(value)
  const holder = path.slice(0, -1).reduce((inner, key) => (inner as never)[key], copy) as Record<
    string,
    unknown
  >
  // Taking an entry out moves the later ones up, where delete would leave a hole in the list.
  if (Array.isArray(holder)) holder.splice(Number(path.at(-1)), 1)
  else delete holder[path.at(-1)!]
  return copy
}

function withValue(value: unknown, [key, ...rest]: Path, other: unknown): unknown {
  // An empty path answers other itself, so the whole file can be replaced as well.
  if (key === undefined) return other
  const copy = structuredClone(value) as Record<string, unknown>
  copy[key] = withValue(copy[key], rest, other)
  return copy
}

/** Opens, looks at and saves a timeline, as the editor does. */
function use(saved: unknown) {
  const mended = mendTimeline(saved)
  if (!mended) return null
  const state = syncedReducer(editorInitialState, {
    type: 'LOAD_PROJECT',
    payload: loadProjectPayload(mended.timeline),
  })
  const timeline = { ...state, mediaById: new Map(state.media.map((medium) => [medium.id, medium])) }
  // 4.5 lies in the precomp clip that starts at 4, the other two times in the clip before it.
  for (const time of [0, 1, 4.5]) visibleClipsAt(timeline, time)
  planSounds(timeline)
  timelineEnd(state.tracks)
  timelineStateOf(state)
  return mended
}

test('a sound timeline stays as it is', () => {
  const mended = use(file)
  // Asks for the same object, not an equal one: a single needless copy at any depth would fail
  // here.
  expect(mended?.timeline).toBe(file)
  expect(mended).toMatchObject({ losses: {}, isWhole: true })
  // Neither groupId nor effects may be null, so both are removed, yet nothing was lost by it and
  // isWhole stays true.
  const withNothing = { ...file, tracks: [track('t1', [{ ...rich, groupId: null, effects: null } as never])] }
  expect(use(withNothing)).toMatchObject({ losses: {}, isWhole: true })
})

test.each([[null], [7], ['x'], [true], [[]], [{}], [[null]], [[7]], [{ x: null }]])(
  'a timeline opens with %j at any depth, or is told to be none',
  (other) => {
    // The first path is [], so other also takes the place of the whole file once, and use may then
    // answer null.
    for (const path of pathsOf(file)) {
      const damaged = withValue(file, path, other)
      expect(() => use(damaged), path.join('.')).not.toThrow()
    }
  },
)

test('a timeline that lacks something opens; only what has no place in time or no name is lost', () => {
  const needed = new Set<unknown>(['id', 'start', 'duration', 'time'])
  for (const path of pathsOf(file).slice(1)) {
    const mended = use(without(file, path))
    // Skipped only after use has run, so even files with an expected loss have to open without
    // throwing.
    if (needed.has(path.at(-1)) || path.join() === 'tracks') continue
    // Empty losses don't mean that nothing went: a transition without its type is left out too,
    // but only lists with a name count.
    expect(mended?.losses, path.join('.')).toEqual({})
  }
})

// The rows vary how the address is written: capitals, a space, a line break within the word, url()
// around it, and style escapes, where 64 after a backslash stands for d and takes the next space
// with it.
test.each([
  ' DATA:image/svg+xml,<svg/>',
  'data: image/svg+xml,<svg/>',
  'da\nta:image/svg+xml,<svg/>',
  'url("data:image/svg+xml,<svg/>")',
  String.raw`\75 rl("\64 ata:i\mage/\73 vg+xml,<svg/>")`,
])('a drawing that stands in an address or a colour is left out: %j', (drawn) => {
  // Has svg in its content but not in its type, so it has to stay.
  const small = 'data:image/png;base64,svg'
  const props = { solidColor: drawn, text: drawn, emitter: { textureUrl: drawn, colors: ['#fff', drawn] } }
  const clips = [clip('a', 0, 1, { thumbnail: small, src: drawn, props })]
  const mended = use({ ...file, tracks: [track('t', clips)], canvas: { backgroundColor: drawn } })
  // A drawing in a list is set to undefined, which keeps the places of the others; JSON writes
  // that as null in a list and drops it from a record.
  expect(JSON.parse(JSON.stringify(mended!.timeline))).toMatchObject({
    tracks: [{ clips: [{ thumbnail: small, props: { text: drawn, emitter: { colors: ['#fff', null] } } }] }],
  })
  // Two pieces mean that the drawing occurs once: in text, which is spared.
  expect(JSON.stringify(mended).split(JSON.stringify(drawn))).toHaveLength(2)
  expect(mended!.isWhole).toBe(false)
})

test('compositions that show each other ten times each show none, and the rest of the film opens at once', () => {
  // c0 has ten plain clips, and c1 to c11 each show the one below ten times, so the lowest level
  // alone would come to 10 to the power of 12 clips.
  const compositions = Array.from({ length: 12 }, (_, level) => ({
    ...file.editorExtensions.compositions[0],
    id: `c${level}`,
    tracks: Array.from({ length: 10 }, (_, i) => {
      const compositionId = `c${level - 1}`
      const inner = level
        ? clip(`${level}-${i}`, 0, 4, { type: 'precomp', compositionId })
        : clip(`${i}`, 0, 4)
      return track(`t${level}-${i}`, [inner])
    }),
  }))
  const film = track('t', [clip('a', 0, 4, { type: 'precomp', compositionId: 'c11' }), clip('b', 4, 4)])
  const mended = use({ ...file, tracks: [film], editorExtensions: { compositions } })
  // Eleven compositions lose ten precomp clips each, which makes 110. The film's own track keeps
  // its precomp clip, since only the tracks inside compositions are emptied.
  expect(mended).toMatchObject({ losses: { Clip: 110 }, isWhole: false, timeline: { tracks: [film] } })
})

test('a clip has no more effects than can be drawn', () => {
  const [effect] = rich.effectInstances!
  const damaged = withValue(file, ['tracks', 0, 'clips', 0, 'effectInstances'], Array(3000).fill(effect))
  // 3000 given, less the 100 that are allowed.
  expect(use(damaged)).toMatchObject({ losses: { Effekt: 2900 }, isWhole: false })
})

test('what is lost is counted, and the rest is kept', () => {
  // No number can be read from this, so clip A lacks a needed field, while N in the same track
  // stays.
  const damaged = withValue(file, ['tracks', 0, 'clips', 0, 'start'], 'bald')
  const mended = use(damaged)
  expect(mended?.losses).toEqual({ Clip: 1 })
  expect(mended?.timeline.tracks.map(({ clips }) => clips.map(({ id }) => id))).toEqual([['N'], ['S']])
})

test('a title that nobody could read to its end is cut, and the file is kept as it was', () => {
  const damaged = withValue(file, ['tracks', 0, 'clips', 0, 'props'], { text: 'A'.repeat(20_000_000) })
  const mended = use(damaged)
  expect(mended?.isWhole).toBe(false)
  expect(JSON.stringify(mended).length).toBeLessThan(1_000_000)
})

// A file without tracks passes as new only with saved_at or a list of media, which name and
// version don't replace; tracks that are a record are no list.
test.each([[null], [[]], ['x'], [{}], [{ name: 'web', version: '1.0.0' }], [{ tracks: {} }]])(
  '%j is no timeline',
  (value) => expect(mendTimeline(value)).toBeNull(),
)
