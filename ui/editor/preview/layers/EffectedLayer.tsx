import { type ReactNode, useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react'
import { cropOf } from '@/common/geometry'
import { matrixOfText, onFrame, throughMatrix } from '@/common/layout'
import type { EffectInstance, Point } from '@/common/project'
import { pictureGiversOf } from '@/common/timeline'
import { useEditorSelector } from '@/ui/editor/state'
import {
  askForPaint,
  drawElement,
  effectValuesKey,
  hasNoCard,
  movedMasks,
  placeCanvases,
  readUnstretched,
  releaseCanvases,
  renderClipEffects,
} from '@/ui/render/effects'
import { animationFrames } from '../frames/presented'
import { usePreviewScope } from '../panel/previewScope'
import { hasBend, hasPattern, hasWipe, isCutOff, withSeenMiddle } from './aroundEffects'
import { effectFrameOf, hasOwnFrame, ownFrameOf, pictureOfOther } from './effectFrame'
import { EffectPace } from './effectPace'
import { keepWithin, screenScaleOf, seenBoxOf, setSize, sharpShare, show } from './screenSize'
import type { LayerProps } from './types'
import { useLatePicture } from './useLatePicture'
import { type RedrawCause, useRedraw } from './useRedraw'

interface Props extends Pick<LayerProps, 'clip' | 'scene' | 'style'> {
  effects: readonly EffectInstance[]
  /** The clip in its place; how strong and in which colours it is seen comes after its effects. */
  children: ReactNode
}

/** Effects over what the page itself draws: titles, shapes, compositions. They work on the frame around the clip. */
export function EffectedLayer({ clip, scene, style, effects, children }: Props) {
  const { elements, exportMode, frameByFrame, undrawnEffects } = usePreviewScope()
  const lutTables = useEditorSelector((state) => state.lutTables)
  const canvas = useRef<HTMLCanvasElement>(null)
  const source = useRef<HTMLDivElement>(null)
  const [pace] = useState(() => new EffectPace())
  const cause = useRef<RedrawCause>('page')
  const { width, height } = scene
  const { opacity, filter } = style

  const draw = () => {
    const surface = canvas.current
    if (!surface || !source.current || (!exportMode && scene.playing && pace.isTooSoon())) return
    const started = performance.now()
    // Within another one the canvas itself is scaled, and a small one would be lost.
    const seen = surface.parentElement!.closest('canvas') ? 1 : screenScaleOf(surface)
    const longest = Math.max(width, height)
    const isStill = !exportMode && !scene.playing && scene.motion !== 'drag' && !frameByFrame.get()
    const isWhole = isStill && (cause.current === 'frame' || pace.isWhole(() => ask('frame')))
    cause.current = 'page'
    const scale = exportMode ? seen : isWhole ? 1 : Math.min(seen, pace.longestSide(scene.playing) / longest)
    setSize(surface, width, height, scale)
    const context = surface.getContext('2d', { willReadFrequently: hasNoCard() })!
    context.clearRect(0, 0, surface.width, surface.height)
    drawElement(context, source.current)
    const frame = effectFrameOf(clip, scene, scene, {
      scale,
      lutTables,
      getLayerFrame(other) {
        const layer = pictureOfOther(elements.pictures, clip, scene, other)
        return layer ? readUnstretched(layer, surface.width, surface.height) : null
      },
    })
    const masks = frame.bezierMasks
    const layer = onFrame(clip, scene, matrixOfText(style.transform, scene))
    const placeOnClip = (place: Point) => throughMatrix(layer, place)
    const { x, y } = placeOnClip({ x: 0, y: 0 })
    const middle = { x: x / width, y: y / height }
    const around = hasBend(effects) ? { ...middle, width: 1, height: 1 } : undefined
    const shape = hasWipe(effects) ? seenBoxOf(source.current) : around
    const inFrame = hasOwnFrame(clip) ? ownFrameOf(clip, scene, placeOnClip) : shape
    const drawn = renderClipEffects(surface, withSeenMiddle(effects, middle), {
      ...frame,
      isCutOff: isCutOff(clip, scene),
      inFrame,
      placeOnClip,
      bezierMasks: masks && movedMasks(masks, new DOMMatrix([...layer]), scene),
    })
    for (const effectId of drawn.undrawn) undrawnEffects.add(effectId)
    if (drawn.picture !== surface) show(drawn.picture, surface, isWhole ? sharpShare(seen) : 1)
    const kept = hasPattern(effects) && ownFrameOf(clip, scene, placeOnClip, cropOf(clip.props ?? {}))
    if (kept) keepWithin(surface, kept)
    pace.drawn(started, isWhole)
  }
  const drawNow = useEffectEvent(draw)
  const now = effectFrameOf(clip, scene, scene, { scale: 1 })
  /** All that the effects make of what the page draws, whose own changes ask for a new picture by themselves. */
  const values = [
    ...[
      effectValuesKey(effects, now, [width, height]),
      style.transform,
      scene.seen,
      scene.playing,
      scene.motion,
    ],
    ...[now.currentTime, now.time, now.frequencyData],
  ].join()
  const asked = useRef('')
  const ask = (why: RedrawCause) => {
    if (!canvas.current || !source.current) return
    const isSame = !exportMode && pictureGiversOf(clip).length === 0 && values === asked.current
    if (why === 'page' && isSame) return
    asked.current = values
    cause.current = why
    placeCanvases(source.current)
    askForPaint(canvas.current)
  }
  useLayoutEffect(() => ask('page'))
  useEffect(() => pace.stop, [pace])
  // What is kept without its effects is shown by the page again.
  useLayoutEffect(() => {
    const kept = source.current!
    return () => releaseCanvases(kept)
  }, [])
  useLayoutEffect(() => {
    const surface = canvas.current!
    // One that has changed its size is painted in its place only the next time.
    const onPaint = () => (placeCanvases(source.current!) ? askForPaint(surface) : drawNow())
    surface.addEventListener('paint', onPaint)
    return () => surface.removeEventListener('paint', onPaint)
  }, [])
  const isNew = useRef(true)
  const prepare = async () => {
    // No picture can be drawn of what the page hasn't painted yet, nor of one within it that waits for the same.
    for (let round = 0; isNew.current && round < 2; round++) {
      await animationFrames(2)
      ask('frame')
    }
    isNew.current = false
    return () => ask('frame')
  }
  // What comes late inside of it is painted in the same frame, before the canvas is asked.
  useLatePicture(clip.id, prepare, 'copy')
  useRedraw(clip.id, clip.layerKey, ask)

  return (
    <canvas
      ref={canvas}
      {...{ layoutsubtree: '' }}
      className="absolute inset-0 h-full w-full"
      style={{ opacity, filter }}
    >
      <div
        ref={source}
        data-effect-source=""
        // A clip that waits for its turn is hidden, and of what isn't painted no picture can be drawn.
        // Browsers crash over a canvas of this kind in another one if what lies between is scaled, and no layer.
        className="visible absolute top-0 left-0 flex items-center justify-center [&_[style*=transform]:has([layoutsubtree])]:will-change-transform"
        style={{ width, height }}
      >
        {children}
      </div>
    </canvas>
  )
}
