/*
 * Checks what becomes of a video's record when a later look at some windows is laid into it, when
 * it is narrowed to the windows a cut is made from, and when a cut is put into words or compared
 * with the one before. Small helpers build partial records out of bare numbers, and
 * mergeWindowRecord gets the known record first, the new look second and the windows last. Many
 * expectations use toMatchObject, which lets further fields pass but compares lists entry by
 * entry, so a doubled or lost entry fails.
 */
import { expect, test } from 'vitest'
import type { Box, Vdm2Record } from '@/common/analysis'
import { clip, project, track } from '@/common/editing/testing'
import { analysesForWave, sameCutTwice, timelineSummary } from '.'
import { mergeWindowRecord } from './mergeRecords'
import { recordForWindows } from './narrow'
import { edgeWindows } from './windows'

// Both lengths give 15 % at either end: 15 s of 100, 0.15 s of 1. An empty film has no windows at
// all.
test.each([
  [
    100,
    [
      [0, 15],
      [85, 100],
    ],
  ],
  [
    1,
    [
      [0, 0.15],
      [0.85, 1],
    ],
  ],
  [0, []],
])('a film of %d s begins and ends at %o', (seconds, windows) => {
  expect(edgeWindows(seconds)).toEqual(windows)
})

/**
 * Entries of one second each, told apart by their start alone.
 */
const words = (...starts: number[]) => starts.map((start_s) => ({ start_s, end_s: start_s + 1 }))
/**
 * Far from a full record, hence the cast. OCR has covered the first 10 s, while the ranges of the
 * shots are null, which has to outlast a merge.
 */
const base = {
  stages: {
    ocr: { texts: words(0, 10, 20), tracks: [{ t: 1, style_group: 0 }], groups: [{ id: 0 }] },
    shots: { cuts: [5, 15] },
    asr: { words: words(0, 30) },
  },
  analysis: { duration_s: 40, moments: [1, 12] },
  run: { stageCoverage: { ocr: { ranges: [[0, 10]] }, shots: { ranges: null } } },
} as unknown as Vdm2Record

test('what was seen sharply takes the place of what was known of that stretch', () => {
  const part = {
    stages: {
      probe: {},
      ocr: { texts: words(9, 11), tracks: [{ t: 11, style_group: 0 }], groups: [{ id: 0 }] },
      shots: { cuts: [12] },
      faces: { seen: words(10) },
    },
    analysis: { duration_s: 4, moments: [11] },
  } as unknown as Vdm2Record
  // In the window from 8 to 16 the text at 10, the cut at 15 and the moment at 12 give way to
  // those of the look. Its style group 0 becomes 1, as the number is taken, and its track has to
  // follow. The ranges 0–10 and 8–16 join to 0–16, and the length stays 40 s, not the 4 s of the
  // look.
  expect(mergeWindowRecord(base, part, [[8, 16]])).toMatchObject({
    stages: {
      ocr: {
        texts: words(0, 9, 11, 20),
        tracks: [
          { t: 1, style_group: 0 },
          { t: 11, style_group: 1 },
        ],
        groups: [{ id: 0 }, { id: 1 }],
      },
      shots: { cuts: [5, 12] },
      faces: { seen: words(10) },
    },
    analysis: { duration_s: 40, moments: [1, 11] },
    run: { stageCoverage: { ocr: { ranges: [[0, 16]] }, shots: { ranges: null } }, sharpWindows: [[8, 16]] },
  })
})

// The first look counts from its own start, so its 0–4 with an offset of 7 is 7–11 of the film.
// The second already counts in the film's time: of its 0–10 the window from 7 to 11 leaves 7–10.
test.each<[string, number, [number, number][], [number, number][]]>([
  ['of another file, cut out of the film', 7, [[0, 4]], [[7, 11]]],
  ['of the film itself, which was seen elsewhere before', 0, [[0, 10]], [[7, 10]]],
])('later analyses know how closely a stretch was seen by a look %s', (_, timeOffset_s, seen, known) => {
  const looked = (every_s: number, ranges: [number, number][], timeOffset_s = 0): Vdm2Record => ({
    options: { timeOffset_s },
    stages: { ocr: { events: [] } },
    run: { stageCoverage: { ocr: { ranges, looks: [{ ranges, every_s }] } } },
  })
  // The known look took a picture every second, the new one every half second. Both have to be
  // listed, each with its own ranges.
  const merged = mergeWindowRecord(looked(1, [[0, 4]]), looked(0.5, seen, timeOffset_s), [[7, 11]])
  expect(merged?.run?.stageCoverage?.ocr?.looks).toEqual([
    { ranges: [[0, 4]], every_s: 1 },
    { ranges: known, every_s: 0.5 },
  ])
})

test('what is told of the whole film stays when one stretch is seen sharply', () => {
  const whole = {
    ocr: { events: words(0, 30), unique_text: ['Markt', 'Bahnhof'] },
    asr: { text: 'Guten Tag. Auf Wiedersehen.', word_count: 4 },
    music: { tempo_bpm: 120 },
  }
  // Empty speech and another tempo are true of the stretch, but not of the film, so they must not
  // win. The texts that were read add up instead.
  const stretch = {
    ocr: { events: [], unique_text: ['Rathaus'] },
    asr: { text: '', word_count: 0 },
    music: { tempo_bpm: 61 },
  }
  expect(mergeWindowRecord({ stages: whole }, { stages: stretch }, [[8, 12]])?.stages).toEqual({
    ...whole,
    ocr: { ...whole.ocr, unique_text: ['Markt', 'Bahnhof', 'Rathaus'] },
  })
})

type Sign = [text: string, start_s: number, end_s: number]
// A sign is divided only where the look reads something else: Ä from 20 to 30 leaves A with 5–20
// and 30–50. The same text read again from 20 to 30 must not shorten the sign, nor may one that
// ends right at the window's start be lost.
test.each<[string, Sign[], Sign[], [number, number][], Sign[]]>([
  ['goes on', [['A', 5, 50]], [['A', 20, 30]], [[20, 30]], [['A', 5, 50]]],
  [
    'is read better',
    [['A', 5, 50]],
    [['Ä', 20, 30]],
    [[20, 30]],
    [
      ['A', 5, 20],
      ['Ä', 20, 30],
      ['A', 30, 50],
    ],
  ],
  ['ends before', [['A', 5, 20]], [], [[20, 30]], [['A', 5, 20]]],
  [
    'is handed back whole',
    [['A', 5, 95]],
    [['A', 5, 95]],
    [
      [0, 15],
      [85, 100],
    ],
    [['A', 5, 95]],
  ],
])('a sign that %s stays where a stretch was not seen sharply', (_, before, found, windows, whole) => {
  const signs = (list: Sign[]) => ({
    ocr: { events: list.map(([text, start_s, end_s]) => ({ text, start_s, end_s })) },
  })
  const known = mergeWindowRecord({ stages: signs(before) }, { stages: signs(found) }, windows)
  expect(known?.stages).toEqual(signs(whole))
})

test('writing that was read in a sharper file keeps its place in the picture', () => {
  const read = (width: number, height: number, time: number, bbox: Box) => ({
    media: { video: { width, height } },
    stages: { ocr: { events: [{ text: `${time}`, start_s: time, end_s: time + 1, bbox }] } },
  })
  const known = mergeWindowRecord(
    read(640, 360, 1, [0, 0, 64, 36]),
    read(1920, 1080, 8, [640, 360, 1280, 720]),
    [[8, 12]],
  )
  expect(known?.stages?.ocr?.events?.map(({ bbox }) => bbox)).toEqual([
    [0, 0, 64, 36],
    [320, 180, 640, 360],
  ])
})

/**
 * The last number is no start but the end of the last shot: 0, 10, 40 gives two shots, 0–10 and
 * 10–40.
 */
const shots = (...starts: number[]) =>
  starts.slice(0, -1).map((start_s, at) => ({ index: at + 1, start_s, end_s: starts[at + 1]! }))
const rowOf = (...starts: number[]) => ({ stages: { shots: { shots: shots(...starts) } } }) as Vdm2Record
/**
 * The same windows that edgeWindows gives for a film of 100 s.
 */
const ENDS: [number, number][] = [
  [0, 15],
  [85, 100],
]

// A start at a window's edge is no cut: 85 in the second case and 50 in the third leave no trace.
// In the fourth, 52 lies inside the window, so the shot from 40 to 70 is divided there.
test.each([
  ['that hands back what it knew', [0, 10, 40, 70, 90, 100], ENDS, [0, 10, 40, 70, 90, 100]],
  ['that takes both ends for one stretch', [0, 10, 85, 90, 100], ENDS, [0, 10, 40, 70, 90, 100]],
  ['of two seconds of a long shot', [50, 52], [[50, 52]], [0, 10, 40, 70, 90, 100]],
  ['that finds another cut', [50, 52, 56], [[50, 56]], [0, 10, 40, 52, 70, 90, 100]],
] as [string, number[], [number, number][], number[]][])(
  'a look %s leaves each shot once, without a hole',
  (_, found, windows, whole) => {
    const known = mergeWindowRecord(rowOf(0, 10, 40, 70, 90, 100), rowOf(...found), windows)
    expect(known?.stages?.shots?.shots).toEqual(shots(...whole))
  },
)

test('a stretch that nobody had looked at before has its shots', () => {
  const known = mergeWindowRecord(rowOf(0, 3, 10), rowOf(50, 53, 56), [[50, 56]])
  const spans = known?.stages?.shots?.shots?.map(({ start_s, end_s }) => [start_s, end_s])
  // Here the start at 50 does count, although it is the window's edge, since no earlier shot
  // covers that time. The hole from 10 to 50 stays: the second shot must not be stretched to the
  // next start.
  expect(spans).toEqual([
    [0, 3],
    [3, 10],
    [50, 53],
    [53, 56],
  ])
})

test('what is seen in a stretch belongs to the shot that it lies in', () => {
  // One list of numbers fills three kinds of findings: a time with a shot, a mask likewise, and a
  // person with a span and a list of shots. The third value names the entry in each of them.
  const seen = (...shots: [shot: number, time_s: number, caption: string][]) => ({
    scene: { per_shot: shots.map(([shot, time_s, caption]) => ({ shot, time_s, caption })) },
    segment: { masks: shots.map(([shot, time_s, label]) => ({ shot, time_s, label })) },
    pose: {
      people: shots.map(([shot, first_s, orientation]) => ({
        first_s,
        last_s: first_s + 0.5,
        orientation,
        shots: [shot],
      })),
    },
  })
  const whole = { ...rowOf(0, 10, 40, 70).stages, ...seen([1, 5, 'a'], [2, 25, 'b'], [3, 51, 'c']) }
  // The look calls its only shot 1, but second 51 lies in the film's third shot. So its entry has
  // to come back with the number 3 and replace `c`, not `a`.
  const stretch = { ...rowOf(50, 52).stages, ...seen([1, 51, 'sharp']) }
  const known = mergeWindowRecord({ stages: whole }, { stages: stretch }, [[50, 52]])
  expect(known?.stages).toMatchObject(seen([1, 5, 'a'], [2, 25, 'b'], [3, 51, 'sharp']))
})

const seenBy = (duration_s: number, stages: object) => ({ media: { duration_s }, stages }) as Vdm2Record
/**
 * The entries for quality carry no times, so only the list of shots of the same record can tell
 * where their numbers belong.
 */
const shotBy = (...shots: [shot: number, start_s: number, end_s: number, grade: string][]) => ({
  color: { per_shot: shots.map(([shot, start_s, end_s, grade]) => ({ shot, start_s, end_s, grade })) },
  quality: { per_shot: shots.map(([shot, , , verdict]) => ({ shot, verdict })) },
})
const people = (...seen: [id: number, first_s: number, last_s: number, screen_time_fraction: number][]) => ({
  track: {
    tracks: seen.map(([id, first_s, last_s, screen_time_fraction]) => ({
      id,
      label: 'person',
      first_s,
      last_s,
      screen_time_fraction,
    })),
  },
})
const kinds = (...seen: [label: string, first_s: number, detections: number][]) => ({
  detect: { class_census: seen.map(([label, first_s, detections]) => ({ label, first_s, detections })) },
})

// The look begins at 10, exactly where the first shot ends, so a careless comparison of edges
// would touch that shot, too. In the second case the look's person 1 becomes 3, as 1 and 2 are
// taken, and being seen for all of 5 s becomes 0.05 of 100 s. In the third, known counts stand and
// only the dog is added.
test.each([
  [
    'what is told of the shots beside it',
    shotBy([1, 0, 10, 'a'], [2, 10, 40, 'b'], [3, 40, 100, 'c']),
    shotBy([1, 10, 15, 'sharp']),
    shotBy([1, 0, 10, 'a'], [2, 10, 40, 'sharp'], [3, 40, 100, 'c']),
  ],
  [
    'people on either side of the cut apart, each with a number',
    people([1, 0, 10, 0.1], [2, 40, 60, 0.2]),
    people([1, 10, 15, 1]),
    people([1, 0, 10, 0.1], [3, 10, 15, 0.05], [2, 40, 60, 0.2]),
  ],
  [
    'how often things are seen in all of the film',
    kinds(['person', 0, 500], ['car', 12, 300]),
    kinds(['person', 10, 5], ['car', 12, 8], ['dog', 13, 2]),
    kinds(['person', 0, 500], ['car', 12, 300], ['dog', 13, 2]),
  ],
])('a sharp look that begins with a cut leaves %s', (_, before, found, whole) => {
  const base = seenBy(100, { ...rowOf(0, 10, 40, 100).stages, ...before })
  const part = seenBy(5, { ...rowOf(10, 15).stages, ...found })
  expect(mergeWindowRecord(base, part, [[10, 15]])?.stages).toMatchObject(whole)
})

test('random looks lose nobody, count nobody twice and hear each word once', () => {
  // A fixed seed gives the same films in each run, so a failure can be repeated. The product stays
  // below 2^53 and is therefore exact.
  let seed = 7
  const random = (most: number) => {
    seed = (seed * 48271) % 2147483647
    return seed % most
  }
  type Seen = [place: number, first: number, last: number]
  // A look knows people only within its borders, so their spans are clipped to it, and its ids
  // start at 1 again. The same person thus comes back with another id and a shorter span, which
  // the merge has to see through.
  const lookAt = (people: Seen[], from: number, to: number): Vdm2Record => {
    const seen = people.filter(([, first, last]) => last > from && first < to)
    const faces = seen.map(([place, first, last], at) => ({
      id: at + 1,
      first_s: Math.max(first, from),
      last_s: Math.min(last, to),
      bbox_norm: [place / 4, 0, place / 4 + 0.2, 1],
    }))
    // One word per second, 0.8 s long. Windows lie on whole seconds, so no edge runs through a
    // word.
    const words = Array.from({ length: to - from }, (_, at) => ({
      word: `w${from + at}`,
      start: from + at,
      end: from + at + 0.8,
    }))
    const text = words.map(({ word }) => word).join(' ')
    const asr = { words, segments: [{ start: from, end: to - 0.2, text }], text }
    const run = { stageCoverage: { asr: { ranges: [[from, to]] }, faces: { ranges: [[from, to]] } } }
    return { stages: { faces: { faces }, asr }, run } as unknown as Vdm2Record
  }
  for (let film = 0; film < 100; film++) {
    const people = [0, 1, 2, 3].flatMap((place): Seen[] => {
      // A first visit lasts at most 11 s and the second begins at least 14 s after the first
      // began, so the two at one place stay at least 3 s apart. The latest possible end is 39,
      // within the 40 s of the film.
      const [first, pause] = [random(12), 14 + random(8)]
      return [
        [place, first, first + 2 + random(10)],
        [place, first + pause, first + pause + 2 + random(6)],
      ]
    })
    // The first look covers the whole film, so the four later ones can add nothing new. Whatever
    // differs in the end was broken by a merge.
    let known = lookAt(people, 0, 40)
    for (let look = 0; look < 4; look++) {
      const from = random(30)
      const to = from + 2 + random(10)
      known = mergeWindowRecord(known, lookAt(people, from, to), [[from, to]])!
    }
    const { faces, asr } = known.stages as unknown as {
      faces: { faces: { first_s: number; last_s: number; bbox_norm: number[] }[] }
      asr: { text: string; words: { word: string }[] }
    }
    // The left edge times 4 gives back the place. Ids are left out, as they may change from look
    // to look.
    const found = faces.faces.map(({ first_s, last_s, bbox_norm }) => [bbox_norm[0]! * 4, first_s, last_s])
    const inOrder = (list: number[][]) => list.toSorted((a, b) => a[0]! - b[0]! || a[1]! - b[1]!)
    expect(inOrder(found)).toEqual(inOrder(people))
    const spoken = Array.from({ length: 40 }, (_, at) => `w${at}`)
    expect(asr.words.map(({ word }) => word)).toEqual(spoken)
    expect(asr.text.split(' ')).toEqual(spoken)
  }
})

test('a look at a minute of a concert with thousands of shots is added in seconds', () => {
  // 3000 shots of 3 s make 9000 s, with one person starting in each second.
  const shots = Array.from({ length: 3000 }, (_, i) => ({ index: i + 1, start_s: 3 * i, end_s: 3 * i + 3 }))
  const seen = (length: number): Vdm2Record => {
    const tracks = Array.from({ length }, (_, id) => ({ id, label: 'person', first_s: id, last_s: id + 0.9 }))
    return { stages: { shots: { shots }, track: { tracks } } } as Vdm2Record
  }
  const began = performance.now()
  const { track } = mergeWindowRecord(seen(9000), seen(120), [[0, 120]])!.stages!
  expect(performance.now() - began).toBeLessThan(15_000)
  // 8880 of the 9000 people begin after the window's end at 120. The bound sits just below that,
  // so the speed can't come from dropping them.
  expect(track!.tracks!.length).toBeGreaterThan(8800)
})

test('a sharp look keeps what was shown too shortly for it', () => {
  const read = (
    every_s: number,
    ...signs: [text: string, start_s: number, end_s: number, left: number][]
  ) => ({
    stages: {
      ocr: {
        events: signs.map(([text, start_s, end_s, left]) => {
          const bbox: Box = [left, 0, left + 50, 20]
          return { text, start_s, end_s, bbox }
        }),
        unique_text: signs.map(([text]) => text),
      },
    },
    run: {
      stageCoverage: { ocr: { ranges: null, looks: [{ ranges: [[0, 20]] as [number, number][], every_s }] } },
    },
  })
  // The later look reads once a second from 10 on. Ratnaus stands where it reads Rathaus, so it
  // gives way; Blitz is shown for 0.4 s elsewhere and could slip between two pictures, so it
  // stays. Nebel lasts 2 s and would have been seen, so it goes. Rathaus at 5–9 and 10–16 comes
  // back as one event.
  const close = read(
    0.2,
    ['Rathaus', 5, 9, 0],
    ['Ratnaus', 11, 11.4, 0],
    ['Blitz', 12, 12.4, 100],
    ['Nebel', 13, 15, 200],
  )
  const known = mergeWindowRecord(close, read(1, ['Rathaus', 10, 16, 0]), [[10, 20]])
  expect(known?.stages?.ocr?.events?.map(({ text }) => text)).toEqual(['Rathaus', 'Blitz'])
  expect(known?.stages?.ocr?.unique_text).toEqual(['Rathaus', 'Blitz'])
})

const looked = (every_s: number, ranges: [number, number][], stages: object) => ({
  stages: stages as Vdm2Record['stages'],
  run: { stageCoverage: { detect: { ranges, looks: [{ ranges, every_s }] } } },
})
const pictures = (...times: number[]) => ({ detect: { per_frame: times.map((time_s) => ({ time_s })) } })
const walkers = (...seen: [first_s: number, last_s: number, left: number][]) => ({
  ...rowOf(0, 40).stages,
  faces: {
    faces: seen.map(([first_s, last_s, left]) => ({ first_s, last_s, bbox_norm: [left, 0, left + 0.1, 1] })),
  },
})

test.each<[string, object, object, object]>([
  [
    'the pictures that were looked at between its own',
    pictures(9, 10, 10.5, 11, 11.5, 12.5),
    pictures(10, 11),
    pictures(9, 10, 10.5, 11, 11.5, 12.5),
  ],
  [
    'the colour of both parts of a shot in which it finds a cut',
    { ...rowOf(0, 10, 40).stages, ...shotBy([1, 0, 10, 'a'], [2, 10, 40, 'b']) },
    { ...rowOf(10, 11, 12).stages },
    shotBy([1, 0, 10, 'a'], [2, 10, 11, 'b'], [3, 11, 40, 'b']),
  ],
  [
    'somebody who walks through the picture one person',
    walkers([0, 40, 0.1], [5, 30, 0.8]),
    walkers([10, 12, 0.4], [10, 12, 0.8]),
    walkers([0, 40, 0.1], [5, 30, 0.8]),
  ],
])('a sharp look leaves %s', (_, before, found, whole) => {
  const known = mergeWindowRecord(looked(0.5, [[0, 40]], before), looked(1, [[10, 12]], found), [[10, 12]])
  // The walkers bring shots along as input; what is expected of them concerns the faces.
  const { shots: _shots, ...seen } = whole as { shots?: unknown }
  expect(known?.stages).toMatchObject(seen)
})

test('a cut from one stretch gets what is known of it, and all that is said', async () => {
  // The text at 0 is over before 9 and goes, as does the moment at 1. Speech stays whole, even the
  // word at 30.
  const narrow = recordForWindows(base, [[9, 21]])
  expect(narrow).toMatchObject({
    stages: { ocr: { texts: words(10, 20) }, asr: { words: words(0, 30) } },
    analysis: { duration_s: 40, moments: [12] },
    run: { directorParts: [[9, 21]] },
  })
  const analysed = { analysisBlob: new Blob([JSON.stringify(base)]), reportBlob: null }
  const results = { reference: analysed, targets: [analysed, analysed] }
  // Only the second target has windows. The reference and the first target, which is also
  // `target`, must be handed on as the very same objects, not as copies.
  const sent = await analysesForWave(results, [{ target: 1, windows: [[9, 21]] }])
  expect(sent.reference).toBe(analysed)
  expect(sent.target).toBe(analysed)
  expect(JSON.parse(await sent.targets[1]!.analysisBlob.text())).toEqual(JSON.parse(JSON.stringify(narrow)))
})

// A shot counts as seen when it began before the window and goes on in it, as the third does for
// 50–52. For 10–40 the first is left out, since it ends right at the start, while the one that
// starts at 40 is in. The numbers stay those of the whole film.
test.each<[[number, number][], number[]]>([
  [[[50, 52]], [3]],
  [[[12, 45]], [2, 3]],
  [[[10, 40]], [2, 3]],
  [
    [
      [5, 6],
      [95, 99],
    ],
    [1, 5],
  ],
])('a cut from %j of a film knows the shots that are seen there', (windows, seen) => {
  const { stages } = recordForWindows(rowOf(0, 10, 40, 70, 90, 100), windows)
  expect(stages?.shots?.shots?.map(({ index }) => index)).toEqual(seen)
})

test('a cut is told in words', () => {
  const half = { props: { clipRect: { x: 0, y: 50, w: 100, h: 50 } } }
  // Clips of 2, 4, 6 and 8 s start 10 s apart, so the last ends at 38. The usual length is told as
  // 6.0 s, though the mean is 5.
  const main = [2, 4, 6, 8].map((length, at) => clip(`m${at}`, at * 10, length, at === 0 ? half : {}))
  const state = project([
    track('s', [clip('u', 0, 2, { type: 'text', props: { text: 'Hallo' } })], {
      type: 'text',
      name: 'Untertitel',
    }),
    track('x', [clip('t', 0, 2, { type: 'text', props: { text: 'Titel' } })], {
      type: 'text',
      name: 'Titel',
    }),
    track('i', [clip('p', 4, 3, { type: 'image' })], { name: 'Inserts' }),
    track('m', main, { name: 'Main Track' }),
  ])
  expect(timelineSummary(state).split('\n')).toEqual([
    'Länge: 38.0 s',
    'Videoclips: 4 (meist 6.0 s)',
    'Texteinblendungen: 1, Untertitelzeilen: 1',
    'Bilder: 1, Tonspuren-Clips: 0',
    'Inserts: 1 Clips, 4.0–7.0 s',
    'Layout: Sprecher-Clips 1× Bildteil 50–100 % der Höhe, 3× ganzes Bild',
    'Texte: „Titel“',
  ])
  // Without clips there is no usual length to tell, and the lines about layout and texts are
  // missing: the pattern ends after the inserts.
  expect(timelineSummary(project([]))).toMatch(
    /^Länge: 0.0 s\nVideoclips: 0\n.*\n.*\nInserts: 0 Clips, 0.0–0.0 s$/,
  )
})

const told = (length: number, clips?: number) =>
  `Länge: ${length} s${clips ? `\nVideoclips: ${clips} (meist 1 s)` : ''}`
// 1.5 s of difference still passes as the same cut, 2.1 s does not. Another number of clips makes
// it a different one, but a number missing on one side does not. Without a cut before there is
// nothing to repeat.
test.each([
  [told(41.5, 9), told(43, 9), true],
  [told(41.5, 9), told(43.6, 9), false],
  [told(41.5, 8), told(41.5, 9), false],
  [told(41.5), told(41.5, 9), true],
  [null, told(41.5, 9), false],
])('the same cut twice: %o and %o', (before, after, isSame) => {
  expect(sameCutTwice(before, after)).toBe(isSame)
})
