/*
 * Seeks through the range frame by frame, photographs those without a current picture and
 * publishes the finished stretches to the editor's state. A build starts when ramPreviewBuilding
 * turns true; clearing that flag, seeking or playing ends it after the frame in hand. A delayed
 * look after edits publishes again which stretches are still right. Since a build outlives many
 * renders, it reads the newest options through a reference and shares its progress with the key
 * handler and the effects through others.
 */
import { useEffect, useRef } from 'react'
import { flushSync } from 'react-dom'
import type { EditorState } from '@/common/project'
import type { Timeline } from '@/common/timeline'
import { useEditor, useEditorSelector } from '@/ui/editor/state'
import { MODIFIER_KEYS } from '@/ui/settings'
import { globalToast } from '@/ui/shell/toast'
import { animationFrames } from '../frames/presented'
import type { PreviewScope } from '../panel/previewScope'
import { useToolKeys } from '../tools/useToolKeys'
import { Camera } from './camera'
import {
  beginRange,
  forgetFrames,
  frameCount,
  hasFrame,
  keepFrame,
  rangeToBuild,
  readyStretches,
  timeOfFrame,
} from './frames'
import { withBarePreview } from './photograph'
import { type PictureSettings, pictureKey } from './pictureKey'

/** Frames between two looks at how far it is. */
const TOLD_EVERY = 5
/** After an edit, while others may follow. */
const LOOKED_AT_AFTER_MS = 300

interface RamPreviewOptions {
  enabled: boolean
  timeline: Timeline
  settings: PictureSettings
  fps: number
  scope: PreviewScope
  onSeek: ((time: number) => void) | undefined
}

type Segments = EditorState['renderPreviewSegments']

/** Takes a picture of every frame of the work area when asked to, and tells the ruler which ones are ready. */
export function useRamPreview(options: RamPreviewOptions) {
  const { enabled, timeline, settings } = options
  const { dispatch, getState, playhead } = useEditor()
  const isWanted = useEditorSelector((state) => state.ramPreviewBuilding)
  const isBuilding = useRef(false)
  const isSought = useRef(false)
  const begunAt = useRef(0)
  const latest = useRef(options)
  latest.current = options

  /** What is ready stays. */
  const stop = () => dispatch({ type: 'SET_RAM_PREVIEW_BUILDING', payload: { building: false } })
  useToolKeys(({ key }) => {
    if (MODIFIER_KEYS.has(key)) return false
    // Escape and space leave the way back to the end of the build. Other keys seek at once and set
    // isSought, so that the build doesn't move the playhead again while the user is already
    // working.
    stop()
    if (key === 'Escape' || key === ' ') return true
    // Whoever goes on working does so where they were, not where the preview is by now.
    isSought.current = true
    latest.current.onSeek?.(begunAt.current)
    return false
  }, enabled && isWanted)

  const publish = (rest: Segments = [], ifNone: Segments = []) => {
    const { timeline, settings } = latest.current
    const ready = readyStretches(timeline, settings)
    const known = [...ready.map(({ start, end }) => ({ start, end, status: 'cached' })), ...rest]
    const segments = known.length ? known : ifNone
    // The list is built anew on each call, so only its contents can tell whether the state needs
    // an update.
    if (JSON.stringify(segments) !== JSON.stringify(getState().renderPreviewSegments))
      dispatch({ type: 'SET_RENDER_PREVIEW_SEGMENTS', payload: { segments } })
    return ready
  }
  const publishRange = (ready: ReturnType<typeof readyStretches>) => {
    // Sorting is stable, so of several equally long stretches the earliest wins; with none the
    // range becomes null.
    const [longest] = ready.toSorted((one, other) => other.frames - one.frames)
    dispatch({ type: 'SET_RAM_PREVIEW_RANGE', payload: { range: longest ?? null } })
  }

  const build = async () => {
    const { fps, onSeek } = latest.current
    const range = rangeToBuild(getState(), fps)
    const count = frameCount(range)
    beginRange(range)
    const { frameByFrame, late, elements } = latest.current.scope
    const camera = new Camera()
    playhead.pause()
    begunAt.current = playhead.getTime()
    let { moves } = playhead
    const isElsewhere = () => playhead.moves !== moves || playhead.playing
    frameByFrame.set(true)
    await withBarePreview(async () => {
      await animationFrames(2)
      for (let index = 0; index < count && getState().ramPreviewBuilding && !isElsewhere(); index++) {
        // Read before the seek and used for the key below. If an edit comes in while the picture
        // is taken, the picture carries the old key and is at worst taken again.
        const { timeline, settings } = latest.current
        if (hasFrame(index, timeline, settings)) continue
        const time = timeOfFrame(range, index)
        try {
          camera.turnTo(timeline, time)
          // React has to commit the new time before anything is waited for, or the waiting could
          // end on the picture of the moment before.
          flushSync(() => onSeek?.(time))
          // Taken after the build's own seek and before the first wait. Otherwise isElsewhere
          // would mistake this step for one of the user's and end the build.
          moves = playhead.moves
          await Promise.all([
            late.settle(),
            ...[...elements.graphicHandles.values()].map((graphic) => graphic.settle()),
          ])
          const picture = await camera.take()
          // Once the playhead has gone elsewhere, the picture may show another moment, so it is
          // released instead of kept.
          if (isElsewhere()) picture?.close()
          else if (picture) keepFrame(index, picture, pictureKey(timeline, time, settings))
        } catch (error) {
          console.warn('[RAMPreview] Frame render failed:', index, error)
        }
        const next = timeOfFrame(range, index + 1)
        // Told at indices 0, 5, 10 and so on, except where the frame was ready already and the
        // loop went on early.
        if (index % TOLD_EVERY === 0) publish([{ start: next, end: range.end, status: 'rendering' }])
      }
      camera.close()
    }).finally(() => frameByFrame.set(false))
    if (isElsewhere()) {
      isSought.current = true
      stop()
    }
    const ready = publish()
    publishRange(ready)
    // Having nothing ready is a failure only while the flag still stands; a build that was stopped
    // early may simply not have got that far.
    if (count > 0 && ready.length === 0 && getState().ramPreviewBuilding)
      globalToast.error('Die RAM-Vorschau konnte nicht berechnet werden.')
    // Whoever stopped it is where they were before.
    if (!isSought.current) onSeek?.(getState().ramPreviewBuilding ? range.start : begunAt.current)
  }

  // biome-ignore lint/correctness/useExhaustiveDependencies: reads what is newest through references
  useEffect(() => {
    if (!enabled || !isWanted || isBuilding.current) return
    isBuilding.current = true
    isSought.current = false
    // The flag is cleared only after build has finished, because its last steps read it to tell a
    // completed run from a stopped one.
    void build().finally(() => {
      isBuilding.current = false
      stop()
    })
  }, [enabled, isWanted])

  // biome-ignore lint/correctness/useExhaustiveDependencies: an edit makes some of the pictures old
  useEffect(() => {
    if (!enabled || isBuilding.current) return
    const timer = setTimeout(() => {
      // Asked again because a build may have begun during the delay.
      if (isBuilding.current) return
      const range = getState().ramPreviewRange
      // Without any stretch, the ruler would show the whole range as ready.
      const ready = publish([], range ? [{ ...range, status: 'outdated' }] : [])
      if (!range && ready.length > 0) publishRange(ready)
    }, LOOKED_AT_AFTER_MS)
    return () => clearTimeout(timer)
  }, [enabled, timeline, settings])

  // Returned as the cleanup, not called here: the pictures go when the preview is switched off or
  // unmounted.
  useEffect(() => (enabled ? forgetFrames : undefined), [enabled])
  return isWanted
}
