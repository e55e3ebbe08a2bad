/*
 * Checks the logic behind the animation panel without rendering it: which slots exclude each
 * other, how lengths are limited, how a chosen animation is played once, and how sound becomes
 * keyframes. Playback runs on a real PlayheadClock whose frames are called by hand, so the tests
 * set the time themselves. The sound tests use made-up samples with a regular beat, which makes
 * the expected level of a frame easy to work out.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { evaluateClipAnimation } from '@/common/animations'
import { clip, clipOf, project, run, track } from '@/common/editing/testing'
import { keyframeValueAt } from '@/common/keyframes'
import { PlayheadClock } from '@/ui/editor/state'
import { heardParts, levelsDuring, moveWithSound } from './heardParts'
import { playOnce, playWhenLoaded } from './playOnce'
import {
  type AnimationSlot,
  currentPresetFor,
  presetsFor,
  withoutPreset,
  withPreset,
  withSlot,
} from './slots'
import { usualRange } from './soundRange'
import { clampAnimationDuration, formatLength, withLoopEdge } from './timing'

const part = (presetId: string, durationMs = 500) => ({ presetId, durationMs })

test('a clip has ways in and out of their own, or both in one', () => {
  const single = { in: part('a'), out: part('b'), loop: part('c') }
  // A combination takes the place of both ways, while the loop is independent and stays.
  const combined = withSlot(single, 'combo', part('d'))
  expect(combined).toEqual({ loop: part('c'), combo: part('d') })
  // The combination counts as the current preset of the way in too, so taking away the way in, as
  // below, removes it.
  expect(currentPresetFor('einblenden', combined)).toBe('d')
  expect(withoutPreset(combined, 'einblenden')).toEqual({ loop: part('c') })
  expect(withoutPreset(combined, 'schleife')).toEqual({ combo: part('d') })
  // The other direction: a single way drives out the combination.
  expect(withSlot(combined, 'in', part('a'))).toEqual({ loop: part('c'), in: part('a') })
  expect(withSlot(single, 'loop', null)).toEqual({ in: part('a'), out: part('b') })
})

test('presets are found by their tag', () => {
  // More than one hit is asked for because the check of every tag below would also pass on an
  // empty list.
  expect(presetsFor('einblenden', 'BELIEBT').length).toBeGreaterThan(1)
  expect(presetsFor('einblenden', 'BELIEBT').every(({ tag }) => tag === 'Beliebt')).toBe(true)
})

// The columns are the animation, the wanted length, the clip's length and the result. The first
// row leaves 4000 - 1500 = 2500. In the second both ways together exceed the clip, and the one
// dragged gives way: 5000 - 3000 = 2000. The third shows the shortest length, 100.
test.each([
  [{ in: part('a', 500), out: part('b', 1500) }, 9999, 4000, 2500],
  [{ in: part('a', 3000), out: part('b', 3000) }, 2900, 5000, 2000],
  [{ combo: part('a', 6000) }, 50, 5000, 100],
])('%j dragged to %s ms in a clip of %s ms lasts %s ms', (animation, wanted, total, expected) => {
  expect(clampAnimationDuration(wanted, 'in', animation, total)).toBe(expected)
})

test('a loop keeps a stretch to run in', () => {
  const loop = { ...part('a'), startMs: 1000, endMs: 3000 }
  // The end cannot come nearer than 100 ms to the start at 1000, nor, in the next line, the start
  // to the end at 3000. An end at the clip's own end is not stored, so the loop stays open there.
  expect(withLoopEdge(loop, 'end', 1050, 5000).endMs).toBe(1100)
  expect(withLoopEdge(loop, 'start', 9000, 5000).startMs).toBe(2900)
  expect(withLoopEdge(loop, 'end', 5000, 5000).endMs).toBeUndefined()
})

test.each([
  [250, '250ms'],
  [4000, '4.0s'],
  [65_500, '1:05.5'],
])('%s ms read %s', (ms, text) => expect(formatLength(ms)).toBe(text))

test('a loop goes on in a clip that was made longer', () => {
  const animation = withPreset({}, 'schleife', presetsFor('schleife', '')[0]!, 4)
  // The preset is chosen for 4 s, but all samples lie after that, from 5 s to about 7.7 s. Had the
  // loop stopped at the old end, they would all be alike. Steps of a seventh of a second avoid
  // hitting the same phase of the loop each time.
  const moved = Array.from({ length: 20 }, (_, i) => evaluateClipAnimation(animation, 5 + i / 7, 0, 10))
  expect(new Set(moved.map((state) => JSON.stringify(state))).size).toBeGreaterThan(1)
})

test('a length that was set stays while other animations are tried', () => {
  const [first, second] = presetsFor('einblenden', '')
  // Only the length is changed by hand, as a drag on the bar would do; the next preset has to take
  // it over.
  const slow = { in: { ...withPreset({}, 'einblenden', first!, 5).in!, durationMs: 2000 } }
  expect(withPreset(slow, 'einblenden', second!, 5).in).toMatchObject({
    presetId: second!.id,
    durationMs: 2000,
  })
})

// Both times lie 0.6 s from an edge of the 5 s clip: after its start for the way in, before its
// end for the way out.
test.each([
  ['in', 'einblenden', 'ausblenden', 0.6],
  ['out', 'ausblenden', 'einblenden', 4.4],
] as const)(
  'a title with a quick "%s" stands there, alone and with the other way',
  (slot, first, second, time) => {
    for (const one of presetsFor(first, '')) {
      const single = withPreset({}, first, one, 5)
      // The first way is stretched over the whole clip before the second is added, so withPreset
      // has to shorten it or the title would never stand still.
      const slow = { [slot]: { ...single[slot]!, durationMs: 5000 } }
      const both = withPreset(slow, second, presetsFor(second, '')[0]!, 5)
      const combined = withPreset(both, 'kombi', presetsFor('kombi', '')[0]!, 5)
      for (const animation of [single, both, combined])
        expect(evaluateClipAnimation(animation, time, 0, 5)).toMatchObject({ opacity: 1, scale: 1 })
    }
  },
)

// The numbers are the playhead's place before, the start of playing and the place afterwards, in
// seconds. The clip lies from 4 to 9 and the chosen animation takes 2 s, so a way in plays from 4
// to 6 and a way out from 7 to 9. In the fourth row the playhead ends at 4.5, because the other
// way in lasts 500 ms.
test.each<[string, AnimationSlot, number, number, number]>([
  ['a title that is still coming is left where it stands', 'in', 4, 4, 6],
  ['one that is on its way out is left where it stood', 'out', 9, 7, 7],
  ['a place outside of the way in is kept', 'in', 8, 4, 8],
  ['a title whose way out is chosen at its start is shown after its way in', 'out', 4, 7, 4.5],
  ['a loop changes no place', 'loop', 5, 4, 5],
])('a chosen animation is played once: %s', (_, slot, time, first, last) => {
  let draw: (ms: number) => void = () => {}
  // Keeps the callback instead of running it. As the clock's now is fixed at 0, draw(1000) means
  // one second after the start.
  const requestFrame = (callback: typeof draw) => {
    draw = callback
    return 1
  }
  const playhead = new PlayheadClock({ duration: 20, now: () => 0, requestFrame, cancelFrame: () => {} })
  const editor = { playhead, getState: () => ({ tracks: [], projectDuration: 20 }) } as never
  // When the slot is the way in, the second entry replaces the first, and only the long animation
  // is left.
  const animation = { in: part('b', 500), [slot]: part('a', 2000) }
  const clip = { id: 't', start: 4, duration: 5, animation } as never
  playhead.seek(time)
  playOnce(editor, clip, slot)
  expect([playhead.playing, playhead.getTime()]).toEqual([true, first])
  draw(1000)
  expect(playhead.getTime()).toBe(first + 1)
  draw(2500)
  expect([playhead.playing, playhead.getTime()]).toEqual([false, last])

  playOnce(editor, clip, slot)
  draw(200)
  // Whoever moves the playhead during playback keeps the place: a frame that comes later must not
  // bring it back to the old one.
  playhead.stepForward()
  const chosen = playhead.getTime()
  draw(5000)
  expect([playhead.playing, playhead.getTime()]).toEqual([false, chosen])
})

test('transitions that are tried in quick succession lead back to where the playhead was', async () => {
  // Registered before the stubs are set, so that they are removed even if the test fails.
  onTestFinished(() => void vi.unstubAllGlobals())
  vi.stubGlobal('document', { querySelectorAll: () => [] })
  vi.stubGlobal('requestAnimationFrame', (callback: () => void) => setTimeout(callback))
  let draw: (ms: number) => void = () => {}
  const requestFrame = (callback: typeof draw) => {
    draw = callback
    return 1
  }
  const playhead = new PlayheadClock({ duration: 60, now: () => 0, requestFrame, cancelFrame: () => {} })
  const editor = { playhead, getState: () => ({ tracks: [], projectDuration: 60 }) } as never
  playhead.seek(48)
  // Started together, without waiting for one another: only the last may play, from 39.
  await Promise.all([
    playWhenLoaded(editor, { from: 7, to: 9 }),
    playWhenLoaded(editor, { from: 31, to: 33 }),
    playWhenLoaded(editor, { from: 39, to: 41 }),
  ])
  expect([playhead.playing, playhead.getTime()]).toEqual([true, 39])
  draw(1000)
  // This one interrupts a running playback at 40. The place to return to must remain 48, not the
  // spot where the interrupted one happened to be.
  await playWhenLoaded(editor, { from: 11, to: 13 })
  expect([playhead.playing, playhead.getTime()]).toEqual([true, 11])
  draw(2500)
  expect([playhead.playing, playhead.getTime()]).toEqual([false, 48])
})

test('a clip moves with the music that is heard while it is seen', () => {
  const music = (id: string, start: number, more = {}) => ({
    id,
    type: 'audio',
    mediaId: 'm',
    start,
    duration: 10,
    ...more,
  })
  // The clip is seen from 12 to 18, and every result counts from its start.
  const heard = (clips: object[], ...further: object[]) =>
    heardParts(
      [{ clips }, ...further] as never,
      { id: 'm', type: 'audio', duration: 60 },
      { start: 12, duration: 6 },
    )
  // The first piece ends at 10, before the clip begins. The second starts at 10 with 5 s cut off,
  // so at 12 it has reached 5 + 2 = 7.
  expect(heard([music('a', 0), music('b', 10, { inPoint: 5 })])).toEqual([
    { from: 0, length: 6, source: 7, rate: 1 },
  ])
  // Begins 2 s after the clip, which leaves 4 s, played at double speed from the start of the
  // song.
  expect(heard([music('fast', 14, { speed: { mode: 'standard', rate: 2 } })])).toEqual([
    { from: 2, length: 4, source: 0, rate: 2 },
  ])
  // A song that is not heard during the clip is taken from its beginning.
  expect(heard([music('elsewhere', 40)])).toEqual([{ from: 0, length: 6, source: 0, rate: 1 }])
  // An earlier try of the same song lies there still, silenced.
  const old = music('old', 11)
  // Silenced once on the clip and once through the track.
  const silenced = [{ clips: [{ ...old, audio: { muted: true } }] }, { clips: [old], muted: true }]
  // The audible one wins: 12 - 10 = 2. If only a silenced one lies there, as in the next line, its
  // place counts after all: 12 - 11 = 1.
  expect(heard([music('a', 10)], ...silenced)).toEqual([{ from: 0, length: 6, source: 2, rate: 1 }])
  expect(heard([], silenced[0]!)).toEqual([{ from: 0, length: 6, source: 1, rate: 1 }])
})

test('a clip moves with a microphone that is heard on one side alone, also after a minute', async () => {
  const rate = 8000
  const samples = {
    rate,
    async read(first: number, frames: number) {
      // Loud during the first quarter of each second. The beat follows the place in the file, not
      // in the piece being read, so it comes out the same however the reading is divided.
      const beats = Float32Array.from({ length: frames }, (_, i) => ((first + i) % rate < rate / 4 ? 0.5 : 0))
      // The left side is silent, so a measurement of the first channel alone would find nothing.
      return [new Float32Array(frames), beats] as [Float32Array<ArrayBuffer>, Float32Array<ArrayBuffer>]
    },
  }
  const files = { rate, openFile: async () => ({ samples, begins: 0 }), openAddress: async () => samples }
  const item = { id: 'm', name: 'Ansteckmikrofon', type: 'audio' as const, url: 'http://a', duration: 70 }
  const levels = await levelsDuring(files, clip('A', 0, 65), item, { tracks: [], fps: 10, band: 'amplitude' })
  // At 10 frames a second, frame 620 is at 62.0 s, on a beat, and 605 at 60.5 s, between two. A
  // beat of 0.5 gives level 1, so levels are relative to the loudest.
  expect([0, 5, 20, 605, 620, 645].map((frame) => levels[frame])).toEqual([1, 0, 1, 0, 1, 0])
  const reversed = { mediaId: 'm', isReversed: true, reversedMediaPath: '/back.wav' }
  const tracks = [
    track('a', [clip('voice', 0, 65, { type: 'audio', inPoint: 1, outPoint: 66, ...reversed })]),
  ]
  const back = await levelsDuring(files, clip('A', 0, 65), item, { tracks, fps: 10, band: 'amplitude' })
  // Backwards from the out point at 66 s: frame 9 is at 65.1 s, within a beat, and frame 5 at 65.5
  // s, in the silence.
  expect([0, 5, 9, 29, 605, 649].map((frame) => back[frame])).toEqual([0, 0, 1, 1, 0, 1])
})

// The scale rises by a fifth of where it stands, 25 to 30 or 100 to 120, and the position by 100.
// Opacity takes its full range whatever the clip has.
test.each([
  ['scale', { scale: 25 }, { minimum: 25, maximum: 30 }],
  ['scale', {}, { minimum: 100, maximum: 120 }],
  ['posX', { posX: 600 }, { minimum: 600, maximum: 700 }],
  ['opacity', { opacity: 80 }, { minimum: 0, maximum: 100 }],
] as const)('%s of a clip with %j moves with a sound from where it stands', (property, props, range) => {
  expect(usualRange({ props }, property)).toEqual(range)
})

test('a clip that is cut while its sound is measured moves with it in both pieces', () => {
  const whole = project([track('v', [clip('A', 2, 4)])])
  const cut = run(whole, { type: 'SPLIT_CLIP', payload: { clipId: 'A', splitTime: 3 } })
  // Times count from the start of the clip before it was cut, and the value grows by 1 each
  // second.
  const beats = [0, 1, 2, 3].map((time) => ({
    id: `${time}`,
    time,
    value: 100 + time,
    easing: 'linear' as const,
  }))
  // The tracks are already cut while the clip is still the whole one, as when a cut happens during
  // measuring.
  const moved = run(cut, ...moveWithSound(cut.tracks, clipOf(whole, 'A'), 'scale', beats))
  const scales = moved.tracks[0]!.clips.map(({ keyframes }) => keyframeValueAt(keyframes, 'scale', 0.5))
  // The second piece begins 1 s into the old clip, so its 0.5 s is the old 1.5 s and reads 101.5.
  expect(scales).toEqual([100.5, 101.5])
})
