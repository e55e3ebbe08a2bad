/*
 * Measures loudness and peak of the preview's master output and publishes them in a store. Two
 * analysers tap the left and right channels, a timer feeds their new samples to a LoudnessMeter,
 * and changed results are set on `reading`. The timer follows the state of the audio context.
 * Whoever calls measureMaster must call `stop` to release the timer, the listener and the nodes.
 */
import { LoudnessMeter } from '@/common/audio'
import { createStore, shallowEqual } from '@/common/store'
import { getMasterAnalyser, getPreviewAudioContext } from '@/ui/editor/preview'

const TICK_MS = 50
/**
 * Must span more than one tick: at 48 kHz, 4096 samples last about 85 ms against 50.
 */
const FFT_SIZE = 4096
const SILENT = Number.NEGATIVE_INFINITY
/** The first three are LUFS over 0.4 s, 3 s and since the last reset. */
export const NOTHING = { momentary: SILENT, shortTerm: SILENT, integrated: SILENT, truePeakDb: SILENT }

/** Measures what the preview plays, behind the master's fader. */
export function measureMaster(gainNow: () => number) {
  const reading = createStore(NOTHING)
  const context = getPreviewAudioContext()
  const master = getMasterAnalyser()
  // Without audio the caller gets the same shape, with a reading that stays at NOTHING.
  if (!context || !master) return { reading, reset() {}, stop() {} }

  const meter = new LoudnessMeter(context.sampleRate, 2)
  const splitter = new ChannelSplitterNode(context, { numberOfOutputs: 2 })
  const taps = [0, 1].map((channel) => {
    const tap = new AnalyserNode(context, { fftSize: FFT_SIZE })
    splitter.connect(tap, channel)
    return { tap, samples: new Float32Array(FFT_SIZE) }
  })
  master.connect(splitter)

  let heardUntil = context.currentTime
  const tick = () => {
    const now = context.currentTime
    // At 48 kHz a punctual tick finds 2400 new samples. A late one is capped at the buffer, and
    // what came before that is lost.
    const fresh = Math.min(FFT_SIZE, Math.round((now - heardUntil) * context.sampleRate))
    heardUntil = now
    if (fresh <= 0 || context.state !== 'running') return
    const gain = gainNow()
    meter.push(
      taps.map(({ tap, samples }) => {
        tap.getFloatTimeDomainData(samples)
        // The newest samples lie at the end; taking more would count some twice.
        const heard = samples.subarray(FFT_SIZE - fresh)
        // `map` makes a new array, while the unscaled view shares the buffer that the next tick
        // overwrites.
        return gain === 1 ? heard : heard.map((sample) => sample * gain)
      }),
    )
    const { momentary, shortTerm, integrated, truePeakDb } = meter
    const next = { momentary, shortTerm, integrated, truePeakDb }
    if (!shallowEqual(reading.get(), next)) reading.set(next)
  }
  let timer: ReturnType<typeof setInterval> | undefined
  // The graph stands still while nothing plays.
  const follow = () => {
    // Cleared first, so repeated state changes cannot leave two timers running.
    clearInterval(timer)
    if (context.state === 'running') timer = setInterval(tick, TICK_MS)
  }
  context.addEventListener('statechange', follow)
  // A context that is already running sends no event.
  follow()
  return {
    reading,
    reset() {
      meter.reset()
      reading.set(NOTHING)
    },
    stop() {
      context.removeEventListener('statechange', follow)
      clearInterval(timer)
      // Naming the splitter leaves the master's other connections in place.
      master.disconnect(splitter)
      splitter.disconnect()
    },
  }
}
