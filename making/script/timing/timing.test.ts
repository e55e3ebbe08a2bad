/*
 * Checks the timing functions from the estimate of a line's seconds through pauses, splitting and
 * planned clip lengths to the places of finished clips in the film. Most storyboards are built by
 * one helper from small model answers, and measured seconds are given by line ids such as sc1_l1,
 * so the expected numbers can be worked out by hand.
 */
import { expect, test } from 'vitest'
import type { ClipEngine } from '../records'
import { storyboardFromModel } from '../storyboard'
import { STILL_CAMERA } from '../words/camera'
import {
  estimateSpeechSeconds,
  fitPausesToTarget,
  maxLineClipSeconds,
  planShotDurations,
  speechBudget,
  splitLongLineShots,
  sumPlannedSeconds,
  timeBudgetOf,
  timeLinesToShots,
} from '.'

/**
 * One engine makes only clips of 5 or 10 s, the other any length from 1 to 20 s in steps of 0.1,
 * so its results show the plan almost without rounding.
 */
const tens: ClipEngine = { id: 'tens', durations: { kind: 'set', values: [5, 10] } }
const free: ClipEngine = { id: 'free', durations: { min: 1, max: 20, step: 0.1 } }

const turns = { action: 'Das Rad dreht sich' }
/**
 * Everything goes into a single scene, which is why the ids begin with sc1. Shots given here
 * belong to the scene itself and come on top of those that the lines bring along.
 */
const script = (narration: object[], shots?: object[]) =>
  storyboardFromModel({ scenes: [{ narration, ...(shots && { shots }) }] }).storyboard!
/**
 * The extra fields are spread last, so a test can replace the shot or the pause of 0.
 */
const line = (text: string, more: object = {}) => ({ text, shot: turns, pause_after_ms: 0, ...more })

test('how long words take, and how many fit into a minute', () => {
  expect(estimateSpeechSeconds('Hallo, Welt.', { language: 'de' })).toBe(1.4231)
  // 60 s less 3.6 s for pauses leaves 56.4 s, and 733 characters in that time are about 13 a
  // second in German.
  expect(speechBudget(60, { language: 'de' })).toEqual({
    reservedPauseSeconds: 3.6,
    speakingSeconds: 56.4,
    targetChars: 733,
  })
  expect([
    maxLineClipSeconds(tens),
    maxLineClipSeconds({ ...tens, durations: { kind: 'set', values: [3] } }),
  ]).toEqual([6, 3])
})

test.each([
  ['longer than wanted', 1, [0, 0, 0], [200, 200, 200]],
  ['short enough', 60, [250, 250, 600], [250, 250, 600]],
  ['with too much silence', 60, [900, 100, 3000], [450, 450, 1200]],
])('pauses of words that are %s', (_, target, before, after) => {
  const { scenes } = script(
    before.map((pause) => line('Das Rad dreht sich heute.', { pause_after_ms: pause })),
  )
  const fit = fitPausesToTarget(scenes, target, { language: 'de' })
  expect(fit.scenes[0]!.narration.map(({ pauseAfterMs }) => pauseAfterMs)).toEqual(after)
  // Three short sentences are too long for 1 s and far too short for 60 s, so pauses alone can't
  // reach either target.
  expect(fit.needsRevision).toBe(true)
})

test('a line of 12 s keeps one clip of 10 s while it is estimated, and gets two when it is measured', () => {
  const storyboard = script([line(`${'a'.repeat(151)}.`)])
  // The estimate has the wider slack of 0.5 + 0.2 * 10 = 2.5 s, which leaves less than one full
  // clip; the measurement below has only 0.5 s and leaves 11.5 s.
  expect(splitLongLineShots(storyboard, { engine: tens }).splits).toEqual([])
  const { storyboard: split, splits } = splitLongLineShots(storyboard, {
    engine: tens,
    measuredLineSeconds: { sc1_l1: 12 },
  })
  expect(splits).toEqual([{ shotId: 'sc1_s1', parts: 2, seconds: 12 }])
  expect(split.scenes[0]!.shots[1]).toMatchObject({
    id: 'sc1_s1_p2',
    order: 1,
    partOf: 'sc1_s1',
    continuity: { join: 'continue', joinReason: 'part', chainFromShotId: 'sc1_s1' },
  })
})

test('clips are as long as their words, or as long as their camera move takes', () => {
  const storyboard = script([
    line('x', { shot: { ...turns, camera: 'orbit' } }),
    line('y'),
    line('z', { shot: { parts: [turns, turns] } }),
  ])
  const measuredLineSeconds = { sc1_l1: 2, sc1_l2: 3, sc1_l3: 8 }
  const plan = planShotDurations(storyboard, { engine: free, measuredLineSeconds })
  // An orbit takes 4 s and rests for 1, so it outlasts its 2 s of words; the 8 s of the last line
  // are shared by its two shots.
  expect(plan.map(({ quantisedSeconds }) => quantisedSeconds)).toEqual([5, 3, 4, 4])
  // The clips add up to 16 s, 1 more than the target: 13 s are speech, and the other 3 are what
  // the orbit needs beyond its words.
  expect(timeBudgetOf(plan, storyboard, { measuredLineSeconds, targetSeconds: 15 })).toEqual({
    targetS: 15,
    plannedS: 16,
    shots: 4,
    speechS: 13,
    beatsS: 0,
    cameraS: 3,
    otherS: 0,
  })
})

// With their rests the moves take 5 + 4.5 + 5 = 14.5 s, without them 4 + 3.5 + 4 = 11.5 s. In 8 s
// only one fits: 4 + 1 + 2 = 7, while a second orbit would make it 9. The last column counts the
// shots that are held still instead.
test.each([
  ['room for every move', 15, [5, 4.5, 5], 0],
  ['time for moves that come to no rest', 12, [4, 3.5, 4], 0],
  ['time for one of its moves', 8, [4, 1, 2], 2],
  ['only time for its words', 5, [2, 1, 2], 3],
])('a film with %s (%d s) has clips of %j s', (_, targetSeconds, seconds, still) => {
  const storyboard = script(
    ['orbit', 'follow', 'orbit'].map((camera) => line('x', { shot: { ...turns, camera } })),
  )
  const measuredLineSeconds = { sc1_l1: 2, sc1_l2: 1, sc1_l3: 2 }
  const plan = planShotDurations(storyboard, { engine: free, measuredLineSeconds, targetSeconds })
  expect(plan.map(({ wantedSeconds }) => wantedSeconds)).toEqual(seconds)
  expect(plan.filter(({ camera }) => camera === STILL_CAMERA)).toHaveLength(still)
})

test('a picture whose sentence was taken out is seen for longer than a moment, however full the film is', () => {
  const storyboard = script([line('x'), line('y')], [{ ...turns, lineId: null, camera: 'orbit' }])
  const measuredLineSeconds = { sc1_l1: 4, sc1_l2: 4 }
  const plan = planShotDurations(storyboard, { engine: free, measuredLineSeconds, targetSeconds: 5 })
  // The words alone take 8 s of a film of 5 s, and the silent picture still gets its 4 s.
  expect(plan.map(({ quantisedSeconds }) => quantisedSeconds)).toEqual([4, 4, 4])
})

// At 13 characters a second the lines take 2 and 3 s. A film of 7 s gives its spare 2 s to the
// last clip, and one of 60 s stops at 6 s instead of stretching it to the end.
test.each([
  [7, 5],
  [60, 6],
])('words for 5 s in a film of %d s end with a clip of %d s', (targetSeconds, last) => {
  const storyboard = script([line('a'.repeat(26)), line('a'.repeat(39))])
  const plan = planShotDurations(storyboard, { engine: free, language: 'de', targetSeconds })
  expect(plan.map(({ quantisedSeconds }) => quantisedSeconds)).toEqual([2, last])
})

test('the clips of a long line share one camera move', () => {
  const storyboard = script([line('x'.repeat(80), { shot: { ...turns, camera: 'orbit' } })])
  const measuredLineSeconds = { sc1_l1: 3.6 }
  const engine: ClipEngine = { id: 'short', durations: { min: 1, max: 3, step: 0.1 } }
  const { storyboard: split } = splitLongLineShots(storyboard, { engine, measuredLineSeconds })
  const plan = planShotDurations(split, { engine, measuredLineSeconds })
  // (3.6 - 0.5) / 3 is just over 1, so there are two parts. They share the 5 s of one orbit with
  // its rest; 5 s for each would be more than the engine can make.
  expect(plan.map(({ quantisedSeconds }) => quantisedSeconds)).toEqual([2.5, 2.5])
})

test('pictures without words share the time by their weight, in lengths that the engine can make', () => {
  const storyboard = script(
    [],
    [
      { ...turns, weight: 1 },
      { ...turns, weight: 5 },
      { ...turns, weight: 1 },
    ],
  )
  const plan = planShotDurations(storyboard, { engine: tens, targetSeconds: 20 })
  // By weight alone the middle picture would get about 14.3 s and the others 2.9 s each; the
  // engine has only 5 and 10 s to offer.
  expect(plan.map(({ quantisedSeconds }) => quantisedSeconds)).toEqual([5, 10, 5])
  expect(sumPlannedSeconds(plan)).toBe(20)
})

test.each([
  [1, 2.85],
  [8, 8],
])('clips of 5 s over short words make a film of %d s this long: %d s', (targetSeconds, seconds) => {
  const storyboard = script([line('Hallo, Welt.'), line('Hallo, Welt.')])
  const planned = planShotDurations(storyboard, { engine: tens, language: 'de', targetSeconds })
  expect(planned.map(({ quantisedSeconds }) => quantisedSeconds)).toEqual([5, 5])
  // The clips can't be shorter than 5 s, but the film wants less of them: twice 1.4231 s of words,
  // or the 8 s of its target.
  expect(planned[0]!.wantedSeconds + planned[1]!.wantedSeconds).toBeCloseTo(seconds, 1)
})

// A pause of 0.2 s follows the words. Without a recording, 1.423 s of estimated words get 0.7 s
// more around them. Words of 8.5 s need 8.7 s, within the 8 * 1.15 = 9.2 s to which the clip may
// be slowed; 12.2 s are beyond that, so it keeps its 8 s.
test.each([
  ['its recorded words', 3, 0, 3.2],
  ['its camera move', 3, 4, 4],
  ['words of its own, which may begin late', 0, 0, 2.323],
  ['words that are hardly longer', 8.5, 0, 8.7],
  ['a part of words that are much longer', 12, 0, 8],
])('a clip of 8 s is shown as long as is needed for %s', (_, spoken, wanted, shown) => {
  const timing = timeLinesToShots(script([line('Hallo, Welt.')]), {
    shotSeconds: { sc1_s1: 8 },
    wantedSeconds: { sc1_s1: wanted },
    lineSeconds: { sc1_l1: spoken },
    language: 'de',
  })
  expect(timing.videoSeconds).toBe(shown)
})

test('a line begins with its picture, also where the one before has no time for its pause', () => {
  const storyboard = script([line('x', { pause_after_ms: 450 }), line('y'), line('z', { shot: null })])
  const timing = timeLinesToShots(storyboard, {
    shotSeconds: { sc1_s1: 5, sc1_s2: 5 },
    lineSeconds: { sc1_l1: 4.75, sc1_l2: 3, sc1_l3: 1 },
  })
  expect(timing.shots[1]!.startS).toBe(5)
  // The first line ends at 4.75 s and would want 0.45 s of pause, but the second waits only for
  // its picture at 5 s. The third has no picture and follows 0.2 s after the end at 8 s.
  expect(timing.lines.map(({ startS }) => startS)).toEqual([0, 5, 8.2])
})

test('finished clips and recorded lines get their places, and words without pictures are told', () => {
  const storyboard = script([line('x'), line('y', { shot: { ...turns, camera: 'orbit' } })])
  const timing = timeLinesToShots(storyboard, {
    shotSeconds: new Map([
      ['sc1_s1', 5],
      ['sc1_s2', 6],
    ]),
    lineSeconds: { sc1_l1: 3, sc1_l2: 8.34 },
  })
  expect(timing.shots.map(({ startS, endS }) => [startS, endS])).toEqual([
    [0, 3.2],
    [3.2, 9.2],
  ])
  expect(timing.lines.map(({ startS, endS }) => [startS, endS])).toEqual([
    [0, 3],
    [3.2, 11.54],
  ])
  // The scene lacks 11.34 - 9.2 = 2.14 s for its words. The track runs over by 11.54 - 9.2 = 2.34
  // s, as it also holds the pause of 0.2 s between the lines.
  expect(timing.warnings).toEqual([
    'Szene "Szene 1": Sprache ist 2.1 s länger als ihre Bilder.',
    'Die Sprachspur läuft 2.3 s über das letzte Videobild hinaus.',
  ])
})
