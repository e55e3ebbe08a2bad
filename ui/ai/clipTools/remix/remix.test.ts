/*
 * Checks how music is brought to a wanted length, from analysis through choosing sections to
 * rendering and encoding them. All input is synthetic, plain section lists or generated tones, so
 * expected lengths and tempos follow by arithmetic. Only `piece` and `RATE` are shared between
 * cases, and neither is changed.
 */
import { expect, it } from 'vitest'
import { emptyTrack, type TimelineClip } from '@/common/project'
import { analyzeMusic, type Section } from './analyse'
import { targetLength } from './remixClip'
import { encodeWav16, renderSections } from './render'
import { fittingSections } from './retime'

const section = (start: number, end: number): Section => ({ start, end })
const piece = [section(0, 4), section(4, 12), section(12, 20), section(20, 30)]

// The whole bars last 180 s, so one leap back gains at most 180 s. Two leaps reach 540 s at most,
// hence three for 600 s.
it.each([
  ['a film that is much shorter', 30, 1],
  ['a film that is a little shorter', 108, 1],
  ['a film that is longer', 240, 1],
  ['one of ten minutes', 600, 3],
])('music ends with %s, bar by bar, and leaps as seldom as it can', (_, target, leaps) => {
  // A bar lasts 2 s here, which is why a start on a bar is an even number below.
  const bars = (start: number, barCount: number) => ({
    ...section(start, start + 2 * barCount),
    barCount,
  })
  // Its last note rings on for a second.
  const song = [bars(0, 10), bars(20, 60), bars(140, 20)]
  const fitting = fittingSections(song, 181, target)
  const track = renderSections({ sampleRate: 100, channels: [new Float32Array(18_100)] }, fitting)
  const length = track.channels[0]!.length / 100
  expect(length).toBeLessThanOrEqual(target + 0.5)
  expect(length).toBeGreaterThan(target - 2)
  expect([fitting[0]!.start, fitting.at(-1)!.end]).toEqual([0, 180])
  // Where it is joined a part begins, as far as there is a choice.
  expect(fitting).toHaveLength(leaps + 1)
  expect(fitting.every(({ start, end }) => end > start && start % 2 === 0)).toBe(true)
})

it('music without a beat is refused, not called remixed', () => {
  // A lone section without a `barCount` offers no place to cut or repeat, so both directions must
  // throw. Being only 0.3 s off leaves the piece as it is.
  expect(() => fittingSections([section(0, 60)], 60, 15)).toThrow('wegfallen können, um sie auf 15,0 s')
  expect(() => fittingSections([section(0, 4)], 4, 60)).toThrow('wiederholen lassen, um sie auf 60,0 s')
  expect(fittingSections(piece, 30, 30.3)).toEqual(piece)
})

it('music that begins later ends with the film, not after it', () => {
  const clip = (start: number, duration: number): TimelineClip => ({
    id: `${start}`,
    type: 'audio',
    start,
    duration,
  })
  const tracks = [{ ...emptyTrack({ id: 'v', name: 'Film', type: 'video' }), clips: [clip(0, 60)] }]
  expect([0, 5, 70].map((start) => targetLength(tracks, clip(start, 8)))).toEqual([60, 55, 8])
  // At double speed 60 s of timeline use up 120 s of the source, and the length is counted in the
  // source.
  expect(targetLength(tracks, { ...clip(0, 8), speed: { rate: 2 } })).toBe(120)
  const music = { ...emptyTrack({ id: 'a', name: 'Musik', type: 'audio' }), clips: [clip(2, 8), clip(20, 5)] }
  expect(targetLength([...tracks, music], music.clips[0]!), 'up to the next piece').toBe(18)
})

const RATE = 8000
/** A tone that gets much louder at 4 s, 12 s and 20 s, with a click on each beat. */
function music(seconds: number, bpm: number) {
  const period = (60 / bpm) * RATE
  return Float32Array.from({ length: seconds * RATE }, (_, at) => {
    // Counts the times already passed and takes that as the index: at 5 s one has passed, which
    // gives 0.4.
    const loud = [0.1, 0.4, 0.15, 0.5][[4, 12, 20].filter((time) => at >= time * RATE).length]!
    const beat = at % period
    return loud * (Math.sin(at / 5) * 0.3 + (beat < 200 ? Math.sin(at) * (1 - beat / 200) : 0))
  })
}

it('finds the beat and the parts of a piece', () => {
  const { bpm, sections } = analyzeMusic(music(30, 120), RATE)
  // One whole lag of 8 envelope frames would read as 117.2 bpm, hence the tolerance.
  expect(Math.abs(bpm - 120)).toBeLessThanOrEqual(4)
  expect(sections.length).toBeGreaterThanOrEqual(4)
  // Else a leap over a minute would stumble.
  expect(Math.abs(analyzeMusic(music(180, 128), RATE).bpm - 128)).toBeLessThan(0.1)
  expect(() => analyzeMusic(new Float32Array(100), RATE)).toThrow('zu kurz')
})

it('joins parts to exactly their length, without a click', async () => {
  const samples = Float32Array.from({ length: 30 * RATE }, (_, at) => Math.sin(at / 7) * 0.5)
  const joined = renderSections(
    { sampleRate: RATE, channels: [samples, samples] },
    [0, 1, 1, 1, 2, 3].map((at) => piece[at]!),
  )
  // 4 + 3 × 8 + 8 + 10 = 46 s; a crossfade must not shorten that.
  expect(joined.channels.map(({ length }) => length / RATE)).toEqual([46, 46])
  const steps = joined.channels[0]!.slice(1).map((value, at) => Math.abs(value - joined.channels[0]![at]!))
  // The sine itself moves by at most 0.5 / 7, about 0.071, per sample, so a larger step comes from
  // a joint.
  expect(steps.reduce((most, step) => Math.max(most, step))).toBeLessThan(0.1)
  // 44 bytes of header, then two channels of two bytes for each frame.
  expect(encodeWav16(joined).size).toBe(44 + 46 * RATE * 4)
})
