import { Mixer, type MixOptions, mixTimelineAudio } from '.'

/** Loudness of each channel in windows of a mix. */
async function levels(options: MixOptions, window = 0.1): Promise<[left: number[], right: number[]]> {
  const mixer = new Mixer(options)
  const frames = Math.round(window * mixer.rate)
  const levels: [number[], number[]] = [[], []]
  const open = [0, 0]
  let place = 0
  for await (const stretch of mixer.mix()) {
    for (let i = 0; i < stretch[0].length; i++) {
      for (const side of [0, 1] as const) open[side]! += stretch[side][i]! ** 2
      if (++place % frames) continue
      for (const side of [0, 1] as const) levels[side].push(Math.sqrt(open[side]! / frames))
      open.fill(0)
    }
  }
  return levels
}

/** What tests drive the page with. */
const control = { levels, mixTimelineAudio }
Object.assign(globalThis, { soundMix: control })

declare global {
  var soundMix: typeof control
}

export default function MixPage() {
  return <p className="p-6 text-text">soundMix</p>
}
