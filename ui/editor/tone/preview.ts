import type { ToneParams } from '@/common/project'

/** Sounds a tone for some seconds; what is answered ends it at once. */
export function playTone({ waveform, frequency, amplitude }: ToneParams, seconds: number, ended: () => void) {
  const context = new AudioContext()
  const oscillator = new OscillatorNode(context, { type: waveform, frequency })
  const gain = new GainNode(context, { gain: amplitude })
  oscillator.connect(gain).connect(context.destination)
  let isOver = false
  const end = () => {
    if (isOver) return
    isOver = true
    clearTimeout(timer)
    void context.close()
    ended()
  }
  const timer = setTimeout(end, seconds * 1000)
  oscillator.start()
  return end
}
