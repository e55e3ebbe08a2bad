import { expect, test, vi } from 'vitest'
import type { TimelineClip } from '@/common/project'
import { barLevels, forgetDrawn, loadWaveform, makeEnvelope } from '@/ui/editor/waveforms'
import { clipBars } from './clipBars'

/** Two seconds of silence, two of a tone, two of silence. */
const tone = makeEnvelope(
  Array.from({ length: 600 }, (_, i) => (i >= 200 && i < 400 ? 0.4 : 0.0005)),
  6,
)
const clip = (extra: Partial<TimelineClip>): TimelineClip => ({
  id: 'c',
  type: 'audio',
  start: 0,
  duration: 2,
  ...extra,
})
/** Four bars of a clip, as quarters that sound or not. */
const quarters = (extra: Partial<TimelineClip>) => {
  const of = clip(extra)
  return [...clipBars(of, tone, (6 / of.duration) * 2, 0, 12)].map((level) => (level > 0 ? 1 : 0)).join('')
}

const BACKWARDS = { isReversed: true, reversedMediaPath: '/backwards.mp4' }

test.each([
  ['from 1 s: silence, then the tone', { inPoint: 1 }, '0011'],
  [
    'at double speed all of it',
    { inPoint: 0, duration: 3, speed: { mode: 'standard' as const, rate: 2 } },
    '0110',
  ],
  ['backwards', { inPoint: 1, ...BACKWARDS }, '1100'],
  [
    'of the second half of a clip that runs backwards',
    { inPoint: 2.5, duration: 1.5, ...BACKWARDS, reversedSourceIn: 1, reversedSourceOut: 4 },
    '1100',
  ],
  ['beyond the end', { inPoint: 5 }, '0000'],
])('bars %s', (_, extra, expected) => {
  expect(quarters(extra)).toBe(expected)
})

test('bars sink where the sound fades, also where its volume is drawn', () => {
  const sound = clip({ inPoint: 2, audio: { fadeIn: 1, fadeOut: 0.5 } })
  const heights = (of: TimelineClip) => {
    const bars = [...clipBars(of, tone, 6, 0, 12)]
    const full = Math.max(...clipBars(clip({ inPoint: 2 }), tone, 6, 0, 12))
    return bars.map((level) => level / full)
  }
  const faded = heights(sound)
  for (const [i, height] of [0.25, 0.75, 1, 0.5].entries()) expect(faded[i]).toBeCloseTo(height)
  const drawn = { ...sound, keyframes: { volume: [{ time: 0, value: 100 }] } }
  expect(heights(drawn)).toEqual(faded)
})

test('levels that a missing file had not are asked for again once the medium is found elsewhere', async () => {
  const asked: string[] = []
  const getWaveform = async (_project: string, _id: string, path: string) => {
    asked.push(path)
    return path === '/new.wav'
      ? { success: true, rms: [0.5], peaks: [0.5], duration: 1 }
      : { success: false, error: 'ENOENT' }
  }
  vi.stubGlobal('desktopApi', { cacheAPI: { getWaveform } })
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  for (const path of ['/old.wav', '/old.wav', '/new.wav', '/proxy.mp4']) await loadWaveform('m', path, '/p')
  expect(asked).toEqual(['/old.wav', '/new.wav'])
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

test('a copy of a project, whose media have the ids of the first, shows the levels of its own files', async () => {
  const getWaveform = vi.fn(async () => ({ success: true, rms: [0.5], duration: 1 }))
  vi.stubGlobal('desktopApi', { cacheAPI: { getWaveform } })
  for (const project of ['/Lied', '/Lied Kopie', '/Lied'])
    await loadWaveform('song', `${project}/song.wav`, project)
  expect(getWaveform.mock.calls).toEqual([
    ['/Lied', 'song', '/Lied/song.wav'],
    ['/Lied Kopie', 'song', '/Lied Kopie/song.wav'],
  ])
  vi.unstubAllGlobals()
})

test('levels that were being read while a medium got another file are read anew', async () => {
  const getWaveform = vi.fn(async () => ({ success: true, rms: [0.5], duration: 1 }))
  vi.stubGlobal('desktopApi', { cacheAPI: { getWaveform } })
  const reading = loadWaveform('film', '/film.mp4', '/p')
  forgetDrawn('film')
  await reading
  await loadWaveform('film', '/film.mp4', '/p')
  expect(getWaveform).toHaveBeenCalledTimes(2)
  vi.unstubAllGlobals()
})

test('screams in a recording of four hours rise above its speech, which is still high', () => {
  const seconds = 4 * 3600
  const levels = Array.from({ length: 10 * seconds }, (_, i) => (i % 6000 < 20 ? 0.8 : i % 3 ? 0.1 : 0))
  const [scream, , speech] = barLevels(makeEnvelope(levels, seconds), [0, 1, 10, 20])
  expect(scream).toBe(1)
  expect(speech).toBeCloseTo(0.6)
})

test('a single clap in an hour of silence fills its bar', () => {
  const levels = Array.from({ length: 360_000 }, (_, i) => (i > 1000 && i < 1010 ? 0.1 : 0))
  expect(barLevels(makeEnvelope(levels, 3600), [10, 10.1])[0]).toBe(1)
})
