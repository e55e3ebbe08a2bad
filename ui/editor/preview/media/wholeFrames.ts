import type { ActiveClip } from '@/common/timeline'

/** One clip of a frame, as the page draws it. */
export interface FramePart {
  clip: ActiveClip
  /** Kept in place but not shown: its picture, or another one of the same frame, is still on its way. */
  isHidden?: boolean
  /** All clips of the frame that it belongs to, where that isn't the present one. */
  among?: readonly ActiveClip[]
}

interface Moment {
  visible: readonly ActiveClip[]
  /** Whether all that a clip shows can be seen now. */
  isReady(clip: ActiveClip): boolean
  /** Whether it shows at least an earlier picture, while its own is on its way. */
  hasOld?(clip: ActiveClip): boolean
  /** What is there of the frame will do for now. */
  isEnough?: boolean
  /** Milliseconds of the monotonic clock. */
  now: number
}

/** A picture that never comes, such as one on a disk that has gone, keeps the old one no longer than this. */
export const LONGEST_WAIT_MS = 15_000

const has = (clips: readonly ActiveClip[], { layerKey }: ActiveClip) =>
  clips.some((clip) => clip.layerKey === layerKey)

/** A clip that is in its place without running: it shows what it showed, and nobody hears it. */
export const stoodStill = (clip: ActiveClip, mark: Pick<ActiveClip, 'standby' | 'isComing'>): ActiveClip => ({
  ...clip,
  ...mark,
  sourceRate: 0,
  level: 0,
  ...(clip.nested && {
    nested: clip.nested.map((picture) => ({
      ...picture,
      clips: picture.clips.map((inner) => stoodStill(inner, mark)),
    })),
    nestedSounds: [],
  }),
})

/**
 * Goes from whole frame to whole frame: while a new clip's picture is on its way, the last frame stays as it was.
 * Clips that are in both show what they show now, where they were.
 */
export class WholeFrames {
  /** The clips of the last whole frame, as they were then. */
  shown: readonly ActiveClip[] = []
  private readonly seen = new Set<string>()
  private since = 0
  /** The clips that the next frame waits for. */
  awaited: readonly ActiveClip[] = []
  /** The sides of transitions that are left out until their picture is there. */
  leftOut: readonly ActiveClip[] = []

  next({ visible, isReady, hasOld = () => false, isEnough, now }: Moment): FramePart[] {
    const before = this.shown
    for (const clip of [...before, ...visible])
      if (!this.seen.has(clip.layerKey) && isReady(clip)) this.seen.add(clip.layerKey)
    const isSeen = ({ layerKey }: ActiveClip) => this.seen.has(layerKey)
    const gone = before.filter((clip) => !has(visible, clip) && (isSeen(clip) || hasOld(clip)))
    const late = gone.length > 0 ? visible.filter((clip) => !isSeen(clip) && !has(before, clip)) : []
    if (late.some((clip) => !has(this.awaited, clip))) this.since = now
    this.awaited = late
    if (isEnough || this.isDue(isReady, now)) {
      this.cut(visible)
      return this.mixed(visible)
    }
    this.forgetAllBut([...before, ...visible])
    return [
      ...gone.map((clip) => ({ clip: stoodStill(clip, { standby: true }), among: before })),
      ...visible.map((clip) => {
        const then = before.find(({ layerKey }) => layerKey === clip.layerKey)
        const { movement, crossfadeUnderlay } = then ?? clip
        return { clip: { ...clip, movement, crossfadeUnderlay }, isHidden: !then }
      }),
    ]
  }

  /** Whether the next frame needn't be waited for any longer. */
  isDue(isReady: Moment['isReady'], now: number): boolean {
    return this.awaited.every(isReady) || now - this.since >= LONGEST_WAIT_MS
  }

  /** Whether another look at the same moment would show more than the last one. */
  hasNews(isReady: Moment['isReady'], now: number): boolean {
    return this.awaited.length > 0 ? this.isDue(isReady, now) : this.leftOut.some(isReady)
  }

  /** Goes to a frame whether its pictures are there or not. */
  cut(visible: readonly ActiveClip[]): FramePart[] {
    this.shown = visible
    this.awaited = []
    this.leftOut = []
    this.forgetAllBut(visible)
    return visible.map((clip) => ({ clip }))
  }

  /** A transition begins when both of its pictures are there; until then the one that is stands alone. */
  private mixed(visible: readonly ActiveClip[]): FramePart[] {
    const parts: FramePart[] = visible.map((clip) => {
      const other =
        clip.movement && visible.find((one) => one !== clip && one.movement && one.trackId === clip.trackId)
      if (!other || this.seen.has(clip.layerKey) === this.seen.has(other.layerKey)) return { clip }
      return this.seen.has(clip.layerKey)
        ? { clip: { ...clip, movement: undefined } }
        : { clip, isHidden: true }
    })
    this.leftOut = parts.flatMap(({ clip, isHidden }) => (isHidden ? [clip] : []))
    this.shown = parts.flatMap(({ clip, isHidden }) => (isHidden ? [] : [clip]))
    return parts
  }

  private forgetAllBut(clips: readonly ActiveClip[]) {
    for (const layerKey of this.seen)
      if (!clips.some((clip) => clip.layerKey === layerKey)) this.seen.delete(layerKey)
  }
}
