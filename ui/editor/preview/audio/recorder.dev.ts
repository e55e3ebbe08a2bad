import type { PlayheadClock } from '@/ui/editor/state'
import { getMasterAnalyser, getSharedAudioContext } from './graph'

const RECORDER = `registerProcessor('recorder', class extends AudioWorkletProcessor {
  process([[left, right]]) {
    const silence = new Float32Array(128)
    this.port.postMessage([currentTime, left?.slice() ?? silence, (right ?? left)?.slice() ?? silence])
    return true
  }
})`

let recorder: Promise<AudioWorkletNode> | null = null

async function startRecorder(context: AudioContext) {
  await context.audioWorklet.addModule(URL.createObjectURL(new Blob([RECORDER], { type: 'text/javascript' })))
  const node = new AudioWorkletNode(context, 'recorder')
  getMasterAnalyser()!
    .connect(node)
    .connect(new GainNode(context, { gain: 0 }))
    .connect(context.destination)
  return node
}

/** Plays the timeline and answers what was heard, with the timeline time at which each sample leaves the speaker. */
export async function listen(clock: PlayheadClock, from: number, seconds: number) {
  const context = getSharedAudioContext()!
  const { port } = await (recorder ??= startRecorder(context))
  const blocks: [time: number, left: Float32Array, right: Float32Array][] = []
  port.onmessage = ({ data }) => blocks.push(data)
  clock.seek(from)
  clock.play()
  await new Promise((resolve) => setTimeout(resolve, seconds * 1000))
  const anchor = clock.getClockAnchor()
  const heard = context.getOutputTimestamp()
  clock.pause()
  port.onmessage = null
  const timelineAt = (contextTime: number) => {
    const perfMs = heard.performanceTime! + (contextTime - heard.contextTime!) * 1000
    return anchor ? anchor.timeline + (perfMs - anchor.perfMs) / 1000 : Number.NaN
  }
  return {
    at: timelineAt(blocks[0]![0]),
    rate: context.sampleRate,
    channels: ([1, 2] as const).map((side) => blocks.flatMap((block) => [...block[side]])),
  }
}
