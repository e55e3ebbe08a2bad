import { createGate } from '@/common/async'
import { messageOf } from '@/common/basics'
import type { StoredFile } from '../records'
import type { ClipWork, Smoothing } from './work'

/** Engines with fewer pictures a second get twice as many. */
const SMOOTH_BELOW_FPS = 24
const AT_ONCE = 2

/** Smooths the movement of clips while others are being made. */
export function createSmoothing(work: Omit<ClipWork, 'smoothing' | 'lateStills'>): Smoothing {
  const { ctl, warn, keepAsset } = work
  const { smoothClip } = work.deps
  const { fps = SMOOTH_BELOW_FPS } = work.engine
  const inTurn = createGate(AT_ONCE)
  const works: Promise<void>[] = []

  async function smooth(shotId: string, clip: StoredFile) {
    try {
      const smoothed = await smoothClip!(clip, { fps: 2 * fps })
      if (!smoothed) return warn(shotId, 'Bewegungsglättung übersprungen — Rohclip verwendet.')
      const asset = ctl.state().assets.shots[shotId]
      // It may have been made again meanwhile.
      if (ctl.signal.aborted || asset?.kind !== 'video' || asset.mediaId !== clip.mediaId) return
      const { duration, ...file } = smoothed
      const { mediaId, url, path } = clip
      const durationS = duration || asset.durationS
      await keepAsset(shotId, { ...asset, ...file, durationS, raw: { mediaId, url, path } })
    } catch (error) {
      if (!ctl.signal.aborted) warn(shotId, `Bewegungsglättung fehlgeschlagen: ${messageOf(error)}`)
    }
  }

  return {
    add(shotId, clip) {
      if (!smoothClip || fps >= SMOOTH_BELOW_FPS || ctl.signal.aborted) return
      works.push(inTurn(() => smooth(shotId, clip)))
    },
    /** Also those that are added meanwhile. */
    async finished() {
      for (const one of works) await one
    },
  }
}
