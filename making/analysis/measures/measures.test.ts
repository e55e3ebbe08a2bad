/*
 * Checks by worked examples how the measures name, clean and count what the stages found. Plain
 * values go through tables of input and expected output, while the tests of writing, things and
 * people build small records with just the fields they need. Where an expected object is matched
 * in part, the fields it leaves out are not checked.
 */
import { expect, test } from 'vitest'
import type { AnalysisStages, Vdm2Record } from '@/common/analysis'
import { cleanCaption, firstSentence, lowerInitial } from './captions'
import { colourNameOfHex, lumaOfLightness } from './colours'
import { peopleOnCameraCount, personTracks } from './people'
import { aspectRatioName, screenCell } from './places'
import { objectPresenceRows, sceneBoxLabels } from './things'
import { onScreenTextGroups, textsInRange } from './writing'

// #FFF0F0 is fully saturated, but its lightness of 0.97 is above 0.96, where only greys are named.
// The hue of #ff0001 lies just under 360 degrees and has to come round to red.
test.each([
  ['#808080', 'mid-grey'],
  ['#FFFFFF', 'white'],
  ['#FFF0F0', 'white'],
  ['#DDDDDD', 'near-white'],
  ['#1E3A8A', 'dark blue'],
  ['F5F5DC', 'light yellow'],
  ['#FF0066', 'mid magenta'],
  ['#ff0001', 'mid red'],
  ['beige', null],
])('%s is called %s', (hex, name) => expect(colourNameOfHex(hex)).toBe(name))

test.each([
  [50, 119],
  [25, 59],
  [0, 0],
  [100, 255],
  [Number.NaN, null],
])('a lightness of %s shows as %s', (lightness, luma) => expect(lumaOfLightness(lightness)).toBe(luma))

// 1000 by 1001 is within the one percent that still passes for 1:1; 1000 by 700 is near no known
// format and gets divided by 100.
test.each([
  [1920, 1080, '16:9'],
  [1080, 1920, '9:16'],
  [1000, 1001, '1:1'],
  [1000, 700, '10:7'],
])('%i by %i is %s', (width, height, name) => expect(aspectRatioName(width, height)).toBe(name))

// The first row depends on the order of the patterns: were "appears to be" replaced before the
// longer one, "what is a man" would be left.
test.each([
  ['The image shows what appears to be a man — standing by a door', 'A man, standing by a door.'],
  ['This *picture* is a close-up of two cats , they appear to be asleep;', 'Two cats, they are asleep.'],
  ['<s>Probably a TV -- it seems like night</s>', 'A TV, night.'],
  ['<pad>  ', ''],
])('%s becomes %s', (said, clean) => expect(cleanCaption(said)).toBe(clean))

test('captions fit into other sentences', () => {
  expect(lowerInitial('TV on a wall.')).toBe('TV on a wall.')
  expect(lowerInitial('A wall.')).toBe('a wall.')
  expect(firstSentence('At 3.5 m. Then more.')).toBe('At 3.5 m.')
  // The cut falls after "two,", whose comma gives way to the full stop.
  expect(firstSentence('one two, three four', 2)).toBe('one two.')
})

test('a place in the picture has a name, a box without an area none', () => {
  // The corners are given right to left; the middle at 0.8 and 0.15 is the same either way.
  expect(screenCell([0.9, 0.1, 0.7, 0.2])).toBe('top-right')
  expect(screenCell({ cx: 0.5, cy: 0.7 })).toBe('bottom-centre')
  expect(screenCell([0.2, 0.2, 0.2, 0.9])).toBeNull()
})

/**
 * Wider than 1280, so ocrSampleFrame makes 1280 by 720 of it, the size of the pixels in the boxes
 * below.
 */
const video = { width: 1920, height: 1080 }
const ocr = (
  events: NonNullable<AnalysisStages['ocr']>['events'],
  scene?: AnalysisStages['scene'],
): Vdm2Record => ({
  media: { video },
  stages: { ocr: { events }, scene },
})

test('writing that wanders is one text, at another place it is a second one', () => {
  // The text at the other place starts at 0.5 and comes first in the groups, hence the reversal.
  const [first, second] = onScreenTextGroups(
    ocr([
      { text: 'SALE', bbox: [100, 100, 200, 140], start_s: 1, end_s: 2, frames: 2 },
      { text: 'Sale!', bbox: [103, 104, 203, 144], start_s: 4, end_s: 6 },
      { text: 'SALE', bbox: [700, 100, 800, 140], start_s: 0.5, end_s: 2 },
    ]),
  ).groups.toReversed()
  // The box moves by 3 across and 4 down, which is a drift of 5; the event without "frames" counts
  // as one, so 2 and 1 make 3.
  expect(first).toMatchObject({ text: 'SALE', first: 1, last: 6, frames: 3, reads: 2, driftPx: 5 })
  expect(second).toMatchObject({ first: 0.5, driftPx: null })
})

test("a shot's own picture tells where words end, and what was missed", () => {
  const text = [
    { text: 'SALE NOW', bbox: [640, 360, 700, 380] as [number, number, number, number] },
    { text: 'ОТКРЫТО' },
  ]
  const scene = { per_shot: [{ shot: 1, start_s: 0, end_s: 3, frame_w: 1280, frame_h: 720, text }] }
  const record = ocr([{ text: 'SALENOW', bbox: [642, 362, 702, 382], start_s: 1, end_s: 2 }], scene)
  expect(onScreenTextGroups(record).groups).toMatchObject([
    { text: 'ОТКРЫТО', singleFrame: true },
    { text: 'SALE NOW', alternates: ['SALENOW'], respelled: true, sources: ['ocr', 'scene'] },
  ])
  // What was read only in the shot's own picture is not listed here.
  expect(textsInRange(record, 0, 3)).toEqual(['SALE NOW'])
})

test('things count once a frame, with where they are', () => {
  const dog = (x: number) => ({ label: 'dog', confidence: x, bbox: [x, 0.7, x + 0.1, 0.9] as never })
  const cup = { label: 'cup', confidence: 0.9 }
  // Several dogs in a frame are one sighting: two frames of two give a presence of 1, and the
  // score is the best of all the boxes, 0.2.
  const per_frame = [
    { time_s: 0.5, objects: [dog(0.1), dog(0.2), dog(0.15)] },
    { time_s: 1, objects: [dog(0.1), cup] },
  ]
  const { rows, frames, dropped } = objectPresenceRows({ stages: { detect: { per_frame } } }, 1)
  expect([frames, dropped]).toEqual([2, 1])
  expect(rows).toEqual([
    expect.objectContaining({
      label: 'dog',
      presence: 1,
      first: 0.5,
      last: 1,
      score: 0.2,
      cell: 'bottom-left',
    }),
  ])
})

test('a box around the whole picture names nothing in it', () => {
  // The first box covers about 90 percent of the picture and is left out; "cup" is left out
  // because the set passed in already has it.
  const objects = [
    { label: ' Room ', bbox: [0, 0, 95, 95] as never },
    { label: 'Vase', bbox: [0, 0, 20, 20] as never },
    { label: 'cup', bbox: [0, 0, 20, 20] as never },
  ]
  const scene = { per_shot: [{ frame_w: 100, frame_h: 100, objects }] }
  expect(sceneBoxLabels(scene, new Set(['cup']))).toEqual(['vase'])
})

// In the first row one track ends at 2 just as the next begins, which is one person. In the second
// all three overlap from 2 to 2.5. Without times, the number of tracks has to do.
test.each([
  [
    [
      [0, 2],
      [2, 5],
    ],
    1,
  ],
  [
    [
      [0, 3],
      [2, 5],
      [1, 2.5],
    ],
    3,
  ],
  [
    [
      [0, undefined],
      [1, undefined],
    ],
    2,
  ],
])('tracks %j are %i people', (spans, people) => {
  const tracks = spans.map(([first_s, last_s]) => ({ label: 'person', first_s, last_s }))
  expect(peopleOnCameraCount(personTracks({ tracks: [...tracks, { label: 'dog' }] }))).toBe(people)
})
