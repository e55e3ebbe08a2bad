import { useEffect, useLayoutEffect, useReducer, useState } from 'react'
import { clipIs } from '@/common/project'
import { type ActiveClip, withNested } from '@/common/timeline'
import { isScrubbable } from '../layers/ScrubPicture'
import { hasOldPicture, hasPicture } from '../media/hasPicture'
import { type FramePart, LONGEST_WAIT_MS, WholeFrames } from '../media/wholeFrames'
import type { PreviewScope } from './previewScope'

interface Options {
  /** Whoever takes pictures of frames waits for them instead. */
  isOn: boolean
  /** The playhead is being moved on and on by hand. */
  isDragged: boolean
}

/** The layers of a moment; until all its pictures are there, those of the last whole frame. */
export function useWholeFrames(
  visible: readonly ActiveClip[],
  scope: PreviewScope,
  { isOn, isDragged }: Options,
): { parts: readonly FramePart[]; isWaiting: boolean } {
  const [frames] = useState(() => new WholeFrames())
  const [, drawAgain] = useReducer((count: number) => count + 1, 0)
  const { elements, addressOf } = scope

  /** While the playhead is dragged, the small picture of a track goes on to the next clip. */
  const isCarried = (clip: ActiveClip) =>
    clip.type === 'video' &&
    isScrubbable(clip, addressOf(clip)) &&
    frames.shown.some(({ trackId, layerKey }) => {
      const picture = trackId === clip.trackId && elements.pictures.get(layerKey)
      return picture instanceof HTMLCanvasElement && picture.dataset.scrubPicture !== undefined
    })
  const isReady = (clip: ActiveClip) => hasPicture(clip, scope)
  // A dragged playhead needs something to see at once, not all of each frame on the way.
  const isEnough =
    isDragged && visible.some((clip) => clipIs(clip, 'moving') && (isReady(clip) || isCarried(clip)))
  const hasOld = (clip: ActiveClip) => hasOldPicture(clip, scope)
  const parts = isOn
    ? frames.next({ visible, isReady, hasOld, isEnough, now: performance.now() })
    : frames.cut(visible)
  const isWaiting = frames.awaited.length > 0
  const isPartial = isWaiting || frames.leftOut.length > 0

  useLayoutEffect(() => {
    if (!isWaiting) return
    for (const { layerKey } of withNested(parts.flatMap(({ clip }) => (clip.standby ? [clip] : []))))
      elements.videoElements.get(layerKey)?.pause()
    // What was loaded before has its picture as soon as it stands in the page.
    if (frames.isDue(isReady, performance.now())) drawAgain()
  })
  useLayoutEffect(() => {
    if (!isWaiting) return
    elements.waiting.add(frames)
    return () => void elements.waiting.delete(frames)
  }, [isWaiting, elements, frames])
  useEffect(() => {
    if (!isPartial) return
    const end = performance.now() + LONGEST_WAIT_MS
    let request = requestAnimationFrame(function look() {
      const now = performance.now()
      if (frames.hasNews(isReady, now)) drawAgain()
      else if (isWaiting || now < end) request = requestAnimationFrame(look)
    })
    return () => cancelAnimationFrame(request)
  })
  return { parts, isWaiting }
}
