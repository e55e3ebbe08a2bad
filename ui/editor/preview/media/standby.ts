import type { ActiveClip } from '@/common/timeline'

export interface Standby {
  clip: ActiveClip
  incoming: readonly string[]
  /** Milliseconds of the monotonic clock. */
  since: number
}

/** A picture that never comes must not keep the old one for longer. */
export const LONGEST_STANDBY_MS = 1000

interface Cut {
  visible: readonly ActiveClip[]
  previous: readonly ActiveClip[]
  /** Whether the clip's picture can be shown now. */
  isReady(clip: ActiveClip): boolean
  now: number
}

const hasVideo = (clip: ActiveClip) => clip.type === 'video'
const has = (clips: readonly ActiveClip[], layerKey: string) =>
  clips.some((clip) => clip.layerKey === layerKey)

/** The picture before a cut stays under the next one until that can be shown, so that no cut flashes black. */
export function standbyAfter(
  current: Standby | null,
  { visible, previous, isReady, now }: Cut,
): Standby | null {
  const isNeeded =
    current &&
    !has(visible, current.clip.layerKey) &&
    now - current.since < LONGEST_STANDBY_MS &&
    visible.some((clip) => current.incoming.includes(clip.layerKey) && !isReady(clip))
  if (isNeeded) return current
  const incoming = visible.filter((clip) => hasVideo(clip) && !has(previous, clip.layerKey) && !isReady(clip))
  const outgoing = incoming.length
    ? previous.find((clip) => hasVideo(clip) && !has(visible, clip.layerKey))
    : undefined
  return outgoing
    ? {
        clip: { ...outgoing, standby: true, transitionIn: null, transitionOut: null },
        incoming: incoming.map(({ layerKey }) => layerKey),
        since: now,
      }
    : null
}
