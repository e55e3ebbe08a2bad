import { touchSound } from '@/ui/editor/preview'

const MIN_INTERVAL_MS = 60
/** Longer than the interval, so that a steady drag sounds without holes. */
const BURST_S = 0.11

/** Sounds what lies under a dragged playhead in short bursts. */
class AudioScrubEngine {
  private scrubbing = false
  private lastCall = 0

  startScrub() {
    this.scrubbing = true
    this.lastCall = 0
  }

  scrub(time: number) {
    const now = performance.now()
    if (!this.scrubbing || now - this.lastCall < MIN_INTERVAL_MS) return
    this.lastCall = now
    touchSound(time, BURST_S)
  }

  stopScrub() {
    this.scrubbing = false
  }
}

export const audioScrub = new AudioScrubEngine()
