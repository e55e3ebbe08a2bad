/*
 * Plays the sound of the clips under the playhead while it is dragged. startScrub must come first,
 * since scrub does nothing outside a session; each accepted call then seeks and plays the media
 * elements found in the page by clip id. A started element is paused by a timer or, at the latest,
 * by stopScrub. The exported instance holds one session for all its callers.
 */
import type { TimelineTrack, TrackControls } from '@/common/project'

const MIN_INTERVAL_MS = 60
const BURST_MS = 110
const HAS_CURRENT_DATA = 2

/** Sounds the clips under a dragged playhead in short bursts, through the preview's own media elements. */
export class AudioScrubEngine {
  private scrubbing = false
  private lastCall = 0
  private pauses = new Set<ReturnType<typeof setTimeout>>()

  startScrub() {
    this.scrubbing = true
    // Lets a new drag sound without waiting out the interval of the last one.
    this.lastCall = 0
  }

  scrub(time: number, tracks: readonly TimelineTrack[], trackControls?: TrackControls) {
    const now = performance.now()
    if (!this.scrubbing || now - this.lastCall < MIN_INTERVAL_MS) return
    this.lastCall = now
    for (const track of tracks) {
      if (track.muted || trackControls?.[track.id]?.muted) continue
      for (const clip of track.clips) {
        if (clip.disabled || (clip.type !== 'audio' && clip.type !== 'video')) continue
        // The end is exclusive, so at a cut between two clips just the later one sounds.
        if (time < clip.start || time >= clip.start + clip.duration) continue
        const element = mediaElement(clip.id)
        if (!element || element.readyState < HAS_CURRENT_DATA) continue
        const sourceStart = clip.sourceIn ?? clip.inPoint ?? 0
        // Maps timeline time to the source: a clip that starts at 10 with sourceIn 4 and rate 2 is
        // at 4 + 1.5 * 2 = 7 when the playhead is at 11.5.
        element.currentTime = sourceStart + (time - clip.start) * (clip.speed?.rate || 1)
        // Volume is kept in percent, but a media element throws outside 0 to 1: 150 becomes 1.
        element.volume = Math.max(0, Math.min(1, (clip.props?.volume ?? clip.audio?.volume ?? 100) / 100))
        element.play().then(
          () => this.pauseLater(element),
          () => {},
        )
      }
    }
  }

  stopScrub() {
    this.scrubbing = false
    for (const timer of this.pauses) clearTimeout(timer)
    this.pauses.clear()
    for (const element of document.querySelectorAll<HTMLMediaElement>('[data-scrub-clip]')) {
      if (!element.paused) element.pause()
    }
  }

  private pauseLater(element: HTMLMediaElement) {
    // The play request may come through only after the scrub has ended.
    if (!this.scrubbing) return element.pause()
    const timer = setTimeout(() => {
      this.pauses.delete(timer)
      element.pause()
    }, BURST_MS)
    this.pauses.add(timer)
  }
}

const mediaElement = (clipId: string) =>
  document.querySelector<HTMLMediaElement>(`[data-scrub-clip="${CSS.escape(clipId)}"]`)

export const audioScrub = new AudioScrubEngine()
