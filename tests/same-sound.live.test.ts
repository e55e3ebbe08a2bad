import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { toLocalMediaUrl } from '@/common/media/address'
import type { Composition, MediaItem, TimelineClip, TimelineTrack } from '@/common/project'
import type { MixOptions } from '@/ui/render/mix'
import { type RunningApp, startApp } from './app'
import { ffmpeg } from './helpers'
import './preview-page'
import '@/ui/render/mix/mix.dev'

let monitor: RunningApp
let film: RunningApp
let media: MediaItem[]

/** Sounds that are never the same twice, so that a moment can be found again. */
const SOURCES = {
  music: 'anoisesrc=r=48000:a=0.3:seed=1:c=pink,tremolo=f=1.3:d=0.7,aformat=channel_layouts=stereo',
  voice: 'anoisesrc=r=44100:a=0.5:seed=2:c=brown,tremolo=f=4:d=0.9,aformat=channel_layouts=mono',
}

beforeAll(async () => {
  ;[monitor, film] = await Promise.all([startApp({ devPage: 'preview' }), startApp({ devPage: 'mix' })])
  await monitor.page.waitForFunction('globalThis.preview')
  await film.page.waitForFunction('globalThis.soundMix')
  const folder = join(monitor.projectsRoot, 'sound')
  mkdirSync(folder, { recursive: true })
  media = Object.entries(SOURCES).map(([id, source]) => {
    const path = join(folder, `${id}.wav`)
    ffmpeg('-f', 'lavfi', '-i', source, '-t', '12', path)
    return { id, name: id, type: 'audio', path, url: toLocalMediaUrl(path), duration: 12 } as MediaItem
  })
})
afterAll(() => Promise.all([monitor?.stop(), film?.stop()]))

const clip = (extra: Partial<TimelineClip> = {}): TimelineClip => ({
  id: `${extra.mediaId}${extra.start ?? 0}`,
  type: 'audio',
  mediaId: 'music',
  start: 0,
  duration: 4,
  ...extra,
})
const track = (id: string, clips: TimelineClip[], extra: Partial<TimelineTrack> = {}): TimelineTrack => ({
  id,
  name: id,
  type: 'audio',
  clips,
  ...extra,
})
const keys = (...points: [time: number, value: number][]) => points.map(([time, value]) => ({ time, value }))
const enabled = true
const fade = { type: 'constantPower' as const, duration: 0.5, beyondCut: true }
const inner: Composition = {
  id: 'inner',
  name: 'inner',
  duration: 6,
  frameRate: 30,
  backgroundColor: '#000',
  resolution: { width: 640, height: 360 },
  tracks: [track('i', [clip({ start: 0.4, duration: 5, audio: { volume: 60 } })])],
}
const voiceEffects = {
  voiceEnhance: { enabled, deEsser: 60 },
  compressor: { enabled, ratio: 6 },
  parametricEQ: { enabled, bands: [{ frequency: 250, gain: -9, Q: 1 }] },
  reverb: { enabled, amount: 20, decay: 0.5 },
}

type Timeline = Pick<MixOptions, 'tracks' | 'trackControls' | 'compositions'>

const FROM = 0.4
const TO = 2.2
const RATE = 48_000

/** How far the monitor's sound lies from the film's, and how loud their difference is beside the film. */
function compare(heard: Float32Array[], at: number, mixed: Float32Array[]) {
  const first = Math.round(FROM * RATE)
  const frames = Math.round((TO - FROM) * RATE)
  const begins = Math.round(at * RATE)
  const difference = (shift: number, step: number) => {
    let [power, rest] = [0, 0]
    for (const side of [0, 1])
      for (let i = first; i < first + frames; i += step) {
        const sample = mixed[side]![i]!
        power += sample ** 2
        rest += ((heard[side]![i - begins + shift] ?? 0) - sample) ** 2
      }
    return rest / power
  }
  const shifts = Array.from({ length: 961 }, (_, i) => i - 480)
  const best = shifts.map((shift) => [difference(shift, 61), shift] as const).sort(([a], [b]) => a - b)[0]!
  return { seconds: best[1] / RATE, difference: difference(best[1], 1) }
}

test.each<[string, () => Timeline]>([
  [
    'a voice with its effects',
    () => ({ tracks: [track('t', [clip({ mediaId: 'voice', audio: { effects: voiceEffects } })])] }),
  ],
  [
    'a voice that the razor has cut, with its effects',
    () => ({
      tracks: [
        track(
          't',
          [0, 0.8, 1.5].map((start, i, all) =>
            clip({
              mediaId: 'voice',
              start,
              inPoint: start,
              duration: (all[i + 1] ?? 4) - start,
              audio: { effects: { ...voiceEffects, pitchShift: { enabled, semitones: 3 } } },
            }),
          ),
        ),
      ],
    }),
  ],
  [
    'a drawn volume and pan on a lowered track',
    () => ({
      tracks: [
        track(
          't',
          [clip({ keyframes: { volume: keys([0, 20], [2, 130]), pan: keys([0, -100], [3, 100]) } })],
          {
            gauge: 60,
          },
        ),
      ],
      trackControls: { t: { volume: 140 } },
    }),
  ],
  [
    'music under speech that fades into another sound',
    () => ({
      tracks: [
        track('m', [clip({ props: { isDuckable: true } })]),
        track('s', [
          clip({
            id: 'a',
            mediaId: 'voice',
            start: 0.8,
            duration: 0.7,
            props: { isSpeech: true },
            crossfadeOut: { ...fade, linkedClipId: 'b' },
          }),
          clip({ id: 'b', start: 1.5, inPoint: 5, crossfadeIn: { ...fade, linkedClipId: 'a' } }),
        ]),
      ],
    }),
  ],
  [
    'a nested composition at another speed',
    () => ({
      tracks: [
        track(
          'v',
          [clip({ type: 'precomp', compositionId: 'inner', mediaId: undefined, speed: { rate: 1.25 } })],
          { type: 'video' },
        ),
      ],
      compositions: [inner],
    }),
  ],
])('the monitor sounds like the film: %s', async (_, timeline) => {
  const state = JSON.parse(JSON.stringify({ media, ...timeline() })) as MixOptions
  const samples = await film.page.evaluate(
    async (options) => (await soundMix.render(options)).map((side) => Array.from(side)),
    { ...state, durationSec: 3 },
  )
  const mixed = samples.map((side) => Float32Array.from(side))
  // A machine that stands still for a moment can't play: what never sounds alike is broken.
  await vi.waitFor(async () => {
    const { at, channels } = await monitor.page.evaluate(async (state) => {
      preview.show(state as never)
      // A first play reads the files, however long that takes.
      await preview.listen(0, 1)
      return preview.listen(0, 2.6)
    }, state)
    const { seconds, difference } = compare(
      channels.map((side) => Float32Array.from(side)),
      at,
      mixed,
    )
    expect(Math.abs(seconds)).toBeLessThan(0.005)
    expect(difference).toBeLessThan(0.003)
  })
})
