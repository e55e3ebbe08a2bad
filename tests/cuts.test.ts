/*
 * Renders clips through the sound mix in a page and compares the samples. The setup starts the
 * page that offers the mix, then generates an organ chord and a single click as files, which every
 * clip here is made from. One test cuts the chord with the editor's own split action and renders
 * the whole and the pieces with the same effects; the other looks for the moment at which the
 * click comes out. Cutting runs in the test process, rendering in the page.
 */
import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { project, run } from '@/common/editing/testing'
import { toLocalMediaUrl } from '@/common/media/address'
import type { ClipAudio, MediaItem, TimelineClip } from '@/common/project'
import { clipOfMedium } from '@/common/timeline'
import type { MixOptions } from '@/ui/render/mix'
import { type RunningApp, startApp } from './app'
import { ffmpeg } from './helpers'
import '@/ui/render/mix/mix.dev'

const SECONDS = 2
/**
 * Nine cuts on whole frames at 30 per second: 5, 11, 16, 21, 27 and so on up to 48, or 1.6 s. The
 * rounding makes the pieces unequal, and the last cut still lies inside the 2 s.
 */
const CUTS = Array.from({ length: 9 }, (_, i) => Math.round((i + 1) * 5.3) / 30)
let app: RunningApp

/** A held chord of an organ, in which each click is heard, and a click in silence. */
const chord = [220, 277.2, 329.6].flatMap((tone) =>
  [1, 2, 3, 4].map((times) => `${0.12 / times}*sin(2*PI*${tone * times}*t)`),
)
/**
 * The click is one sample at number 48000, exactly 1 s in at this rate. The organ's tones carry
 * overtones that get weaker: 220 Hz at 0.12, 440 at 0.06, 660 at 0.04 and 880 at 0.03.
 */
const SOUNDS = { organ: chord.join('+'), click: '0.5*eq(n,48000)' }
const media: MediaItem[] = []

beforeAll(async () => {
  app = await startApp({ devPage: 'mix' })
  // The page puts its mix on the global object when it is ready, and the tests below call it
  // there.
  await app.page.waitForFunction('globalThis.soundMix')
  const folder = join(app.projectsRoot, 'cuts')
  mkdirSync(folder, { recursive: true })
  for (const [id, wave] of Object.entries(SOUNDS)) {
    const path = join(folder, `${id}.wav`)
    // Floating-point samples keep rounding in the file far below the difference that is allowed
    // later.
    ffmpeg('-f', 'lavfi', '-i', `aevalsrc='${wave}':s=48000:d=${SECONDS}`, '-c:a', 'pcm_f32le', path)
    media.push({ id, name: id, type: 'audio', path, url: toLocalMediaUrl(path), duration: SECONDS })
  }
})
// The app is missing if its start has failed, hence the question mark.
afterAll(() => app?.stop())

const enabled = true
/**
 * Strong settings, so that a seam between two pieces would be plain to see in the samples.
 */
const EFFECTS = {
  pitch: { pitchShift: { enabled, semitones: 7 } },
  cleaning: { denoise: { enabled, strength: 100, sensitivity: 100 } },
  tone: { bassTreble: { enabled, bass: 24, treble: -24 } },
  three: {
    bassTreble: { enabled, bass: 12, treble: 12 },
    compressor: { enabled, threshold: -40, ratio: 12 },
    distortion: { enabled, drive: 40 },
  },
} satisfies Record<string, ClipAudio['effects']>

const clipOf = (id: string, effects: ClipAudio['effects'], speed?: TimelineClip['speed']): TimelineClip => ({
  ...clipOfMedium(media.find((item) => item.id === id)!, 0),
  id,
  speed,
  audio: { effects },
})
const optionsOf = (tracks: MixOptions['tracks']): MixOptions => ({ tracks, media, durationSec: SECONDS })

test.each<[string, ClipAudio['effects'], TimelineClip['speed']?]>([
  ['another pitch', EFFECTS.pitch],
  ['another pace', {}, { rate: 1.25, audio: { keepPitch: true } }],
  ['noise taken away', EFFECTS.cleaning],
  ['another tone', EFFECTS.tone],
  ['three tools', EFFECTS.three],
])(
  'a chord with %s sounds as before when the razor has cut it into ten pieces',
  async (_, effects, speed) => {
    const clip = clipOf('organ', effects, speed)
    const whole = project([{ id: 't', name: 't', type: 'audio', clips: [clip] }], { media })
    // Each cut goes to the piece that starts last, which is the one containing the next cut
    // because the times rise. Nine cuts make ten pieces.
    const cut = CUTS.reduce((state, splitTime) => {
      const last = state.tracks[0]!.clips.reduce((one, other) => (other.start > one.start ? other : one))
      return run(state, { type: 'SPLIT_CLIP', payload: { clipId: last.id, splitTime } })
    }, whole)
    expect(cut.tracks[0]!.clips).toHaveLength(10)
    const difference = await app.page.evaluate(
      async (whole, cut) => {
        const [[before], [after]] = [await soundMix.render(whole), await soundMix.render(cut)]
        // The largest distance between two samples at the same place, in the first channel. If the
        // second render were shorter, the missing samples would make this NaN, and the check below
        // would fail as well.
        return before.reduce((most, sample, i) => Math.max(most, Math.abs(sample - after[i]!)), 0)
      },
      optionsOf(whole.tracks),
      optionsOf(cut.tracks),
    )
    expect(difference).toBeLessThan(0.001)
  },
)

test('a click is heard through compressor and saturation when it is heard without them', async () => {
  const track = { id: 't', name: 't', type: 'audio' as const, clips: [clipOf('click', EFFECTS.three)] }
  const loudest = await app.page.evaluate(
    async (options) => {
      const [left] = await soundMix.render(options)
      // Finds the index of the loudest sample, and the first one if several are equal.
      return left.reduce((best, value, i) => (Math.abs(value) > Math.abs(left[best]!) ? i : best), 0)
    },
    optionsOf([track]),
  )
  // The same sample number as in the source: the effects may neither swallow the click nor delay
  // it by a single sample.
  expect(loudest).toBe(48_000)
})
