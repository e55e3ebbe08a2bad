import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, describe, expect, test, vi } from 'vitest'
import type { Composition, EditorState, MediaItem, TimelineClip, TimelineTrack } from '@/common/project'
import { type RunningApp, startApp } from './app'
import { ffmpeg } from './helpers'
import './preview-page'

let app: RunningApp
let media: MediaItem[]

const SOURCES = {
  tone: 'sine=f=440:r=48000,volume=4',
  clicks: "aevalsrc='if(lt(mod(t,0.5),0.002),0.8,0)':s=48000",
}
/** Mixed down, each side is this many times as loud as full scale. */
const SURROUND_PEAK = 2 + Math.SQRT1_2
const SURROUND = `aevalsrc=${[1, 1, 1, 0, 1, 1].map((part) => `${part}*sin(880*PI*t)`).join('|')}:c=5.1:s=48000`

beforeAll(async () => {
  app = await startApp({ devPage: 'preview' })
  await app.page.waitForFunction('globalThis.preview')
  const folder = join(app.projectsRoot, 'sound')
  mkdirSync(folder, { recursive: true })
  media = Object.entries(SOURCES).map(([id, source]) => {
    const path = join(folder, `${id}.m4a`)
    ffmpeg('-f', 'lavfi', '-i', source, '-t', '30', '-b:a', '192k', path)
    return { id, name: id, type: 'audio', path, duration: 30 } as MediaItem
  })
  const path = join(folder, 'surround.wav')
  ffmpeg('-f', 'lavfi', '-i', SURROUND, '-t', '5', path)
  media.push({ id: 'surround', name: 'surround', type: 'audio', path, duration: 5 } as MediaItem)
})
afterAll(() => app.stop())

const clip = (extra: Partial<TimelineClip> = {}): TimelineClip => ({
  id: `c${extra.start ?? 0}`,
  type: 'audio',
  mediaId: 'tone',
  start: 0,
  duration: 4,
  ...extra,
})
const track = (clips: TimelineClip[], extra: Partial<TimelineTrack> = {}): TimelineTrack => ({
  id: 't',
  name: 't',
  type: 'audio',
  clips,
  ...extra,
})

/** Plays a second from 0.3 s on and answers both channels and the timeline time of their first sample. */
function play(state: Partial<EditorState>) {
  const whole = JSON.parse(JSON.stringify({ media, ...state })) as Partial<EditorState>
  return app.page.evaluate(async (state) => {
    preview.show(state)
    preview.seek(0.3)
    // A first play reads the file, however long that takes on a busy machine.
    await preview.listen(0.3, 0.8)
    return preview.listen(0.3, 1)
  }, whole)
}

/** Loudness of both channels over a stretch of the timeline, as a part of the tone's own. */
async function heard(state: Partial<EditorState>, from: number, to: number) {
  const { at, rate, channels } = await play(state)
  return channels.map((samples) => {
    const stretch = samples.slice(Math.round((from - at) * rate), Math.round((to - at) * rate))
    return (
      Math.sqrt(stretch.reduce((sum, sample) => sum + sample ** 2, 0) / stretch.length) / (0.5 / Math.SQRT2)
    )
  })
}

const composition: Composition = {
  id: 'inner',
  name: 'inner',
  duration: 4,
  frameRate: 30,
  backgroundColor: '#000',
  resolution: { width: 640, height: 360 },
  tracks: [track([clip()])],
}

describe('the preview', () => {
  test.each<[string, () => Partial<EditorState>, left: number, right: number]>([
    ['is as loud as the source', () => ({ tracks: [track([clip()])] }), 1, 1],
    [
      'has no gap at a cut',
      () => ({ tracks: [track([clip({ duration: 0.8 }), clip({ start: 0.8, inPoint: 0.8 })])] }),
      1,
      1,
    ],
    [
      'leaves the right side silent when panned left, and the left one as loud as it is',
      () => ({ tracks: [track([clip({ audio: { pan: -100 } })])] }),
      1,
      0,
    ],
    ['is silent at gain 0', () => ({ tracks: [track([clip({ audio: { clipGain: 0 } })])] }), 0, 0],
    ['leaves out muted tracks', () => ({ tracks: [track([clip()], { muted: true })] }), 0, 0],
    [
      'plays through the effects of a clip',
      () => ({
        tracks: [track([clip({ audio: { effects: { autoLevel: { enabled: true, offsetDb: -6.0206 } } } })])],
      }),
      0.5,
      0.5,
    ],
    [
      'plays nested compositions',
      () => ({
        tracks: [
          track([clip({ type: 'precomp', compositionId: 'inner', mediaId: undefined })], { type: 'video' }),
        ],
        compositions: [composition],
      }),
      1,
      1,
    ],
    [
      'is not cut off at full scale where the clip is turned down',
      () => ({ tracks: [track([clip({ mediaId: 'surround', audio: { volume: 50 / SURROUND_PEAK } })])] }),
      1,
      1,
    ],
    [
      'plays generated tones',
      () => ({
        tracks: [
          track([clip({ mediaId: undefined, isToneGenerator: true, toneParams: { amplitude: 0.25 } })]),
        ],
      }),
      0.5,
      0.5,
    ],
  ])('%s', async (_, state, ...levels) => {
    // A machine that stands still for a moment can't play: what never sounds well is broken.
    await vi.waitFor(async () => {
      const measured = await heard(state(), 0.5, 1.1)
      expect(measured.map((level) => Math.round(level * 20) / 20)).toEqual(levels)
    })
  })

  test('is heard when the playhead passes it, to two milliseconds', async () => {
    await vi.waitFor(async () => {
      const { at, rate, channels } = await play({ tracks: [track([clip({ mediaId: 'clicks' })])] })
      const samples = channels[0]!
      const clicks = samples.flatMap((sample, i) =>
        sample > 0.3 && !samples.slice(Math.max(0, i - 2000), i).some((before) => before > 0.3)
          ? [at + i / rate]
          : [],
      )
      expect(clicks).toHaveLength(2)
      for (const [i, time] of clicks.entries()) expect(Math.abs(time - (i + 1) / 2)).toBeLessThan(0.002)
    })
  })

  test('lets the very first sound behind the playhead be heard', async () => {
    const state = { media, tracks: [track([clip({ mediaId: 'clicks' })])] } as Partial<EditorState>
    await vi.waitFor(async () => {
      const { at, rate, channels } = await app.page.evaluate(
        async (state) => {
          preview.show(state)
          await preview.listen(0.49, 0.8)
          return preview.listen(0.49, 0.4)
        },
        JSON.parse(JSON.stringify(state)) as Partial<EditorState>,
      )
      const first = channels[0]!.findIndex((sample) => sample > 0.3)
      expect(Math.abs(at + first / rate - 0.5)).toBeLessThan(0.002)
    })
  })

  test('plays a loop without a gap, and each time at its moment', async () => {
    const played = async (mediaId: string) => {
      await app.page.evaluate(() => preview.clock.setLoop({ enabled: true, start: 0.25, end: 1.25 }))
      const state = { media, tracks: [track([clip({ mediaId })])] } as Partial<EditorState>
      return app.page.evaluate(
        async (state) => {
          preview.show(state)
          preview.seek(0.3)
          await preview.listen(0.3, 0.8)
          return preview.listen(0.3, 3)
        },
        JSON.parse(JSON.stringify(state)) as Partial<EditorState>,
      )
    }
    await vi.waitFor(async () => {
      const { rate, channels } = await played('clicks')
      const samples = channels[0]!
      const clicks = [...samples.keys()].filter(
        (i) => samples[i]! > 0.3 && !samples.slice(Math.max(0, i - 2000), i).some((before) => before > 0.3),
      )
      const distances = clicks.slice(1).map((at, i) => (at - clicks[i]!) / rate)
      expect(distances.length).toBeGreaterThan(3)
      for (const distance of distances) expect(Math.abs(distance - 0.5)).toBeLessThan(0.002)
    })
    await vi.waitFor(async () => {
      const { rate, channels } = await played('tone')
      const samples = channels[0]!.slice(0.5 * rate, 2.7 * rate)
      // Two periods each.
      const step = Math.round(rate / 220)
      const peaks = Array.from({ length: Math.floor(samples.length / step) }, (_, i) =>
        Math.max(...samples.slice(i * step, (i + 1) * step)),
      )
      expect(Math.min(...peaks)).toBeGreaterThan(0.4)
    })
    await app.page.evaluate(() => preview.clock.setLoop({ enabled: false }))
  })

  test('follows a fader while it plays, without a gap', async () => {
    const tracks = [track([clip()])]
    await vi.waitFor(async () => {
      const playing = heard({ tracks }, 1, 1.1)
      await new Promise((resolve) => setTimeout(resolve, 1300))
      await app.page.evaluate(() => preview.change({ trackControls: { t: { volume: 50 } } }))
      expect((await playing)[0]).toBeCloseTo(0.5, 1)
    })
  })
})
