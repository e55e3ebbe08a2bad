/*
 * Puts the mixer on the page's global object, where tests can call it. They can join a mixed range
 * into one stereo buffer or measure a channel's level over time; the page itself shows only a
 * name.
 */
import { type Stereo, silence } from '@/ui/render/audio'
import { Mixer, type MixOptions, mixTimelineAudio } from '.'

async function render(options: MixOptions): Promise<Stereo> {
  const mixer = new Mixer(options)
  const whole = silence(mixer.frames)
  let at = 0
  for await (const stretch of mixer.mix()) {
    for (const side of [0, 1] as const) whole[side].set(stretch[side], at)
    at += stretch[0].length
  }
  return whole
}

/** Loudness in windows of a tenth of a second. */
const levelsOf = (samples: Float32Array, rate = 48_000) =>
  Array.from({ length: Math.floor((samples.length / rate) * 10) }, (_, i) => {
    // At a rate of 48,000 a window has 4,800 samples; a shorter rest at the end is dropped.
    const window = samples.subarray((i * rate) / 10, ((i + 1) * rate) / 10)
    return Math.sqrt(window.reduce((sum, sample) => sum + sample * sample, 0) / window.length)
  })

/** What tests drive the page with. */
const control = { render, levelsOf, mixTimelineAudio }
Object.assign(globalThis, { soundMix: control })

declare global {
  var soundMix: typeof control
}

export default function MixPage() {
  return <p className="p-6 text-text">soundMix</p>
}
