import { useEffect, useRef } from 'react'
import type { EffectInstance } from '@/common/project'
import type { ActiveClip } from '@/common/timeline'
import { type ClipPicture, readPixels, renderClipEffects } from '@/ui/render/effects'
import { usePreviewScope } from '../panel/previewScope'
import { effectFrameOf, isDrawable, sizeOfPicture } from './effectFrame'
import type { Scene } from './scene'
import { useEarlierFrames } from './useEarlierFrames'
import { useRedraw } from './useRedraw'

/** Longer side of the picture that effects are drawn on while editing; a film gets all pixels. */
const EDITING_SIZE = 960
/** While playing it gives way, step by step, until the machine keeps up. */
const PLAYING_SIZES = [EDITING_SIZE, 720, 540, 400]
const TOO_SLOW_MS = 25
/** While playing, effects that draw slowly leave the page room for everything else. */
const SLOW_MS = 16
const SLOW_INTERVAL_MS = 50

interface Props {
  clip: ActiveClip
  scene: Scene
  effects: readonly EffectInstance[]
  className?: string
}

function shrunk(source: ClipPicture, scale: number, surface: OffscreenCanvas): ClipPicture {
  if (scale >= 1) return source
  const [width, height] = sizeOfPicture(source)
  surface.width = Math.round(width * scale)
  surface.height = Math.round(height * scale)
  surface.getContext('2d')!.drawImage(source, 0, 0, surface.width, surface.height)
  return surface
}

function show(picture: ClipPicture, surface: HTMLCanvasElement) {
  const [width, height] = sizeOfPicture(picture)
  if (surface.width !== width) surface.width = width
  if (surface.height !== height) surface.height = height
  const context = surface.getContext('2d')!
  context.clearRect(0, 0, width, height)
  context.drawImage(picture, 0, 0)
}

/** A clip's picture with its effects, over the element that brings the picture. */
export function VideoPreviewCanvas({ clip, scene, effects, className }: Props) {
  const { elements, exportMode, undrawnEffects } = usePreviewScope()
  const canvas = useRef<HTMLCanvasElement>(null)
  const small = useRef<OffscreenCanvas | null>(null)
  const last = useRef({ at: 0, took: 0 })
  const sizeStep = useRef(0)
  const earlier = useEarlierFrames(clip, scene, effects, exportMode ? Number.POSITIVE_INFINITY : EDITING_SIZE)

  const draw = () => {
    const source = elements.pictures.get(clip.layerKey)
    if (!canvas.current || !isDrawable(source)) return
    const started = performance.now()
    const { at, took } = last.current
    if (!exportMode && scene.playing && took > SLOW_MS && started - at < SLOW_INTERVAL_MS) return
    const longest = Math.max(...sizeOfPicture(source))
    if (!scene.playing) sizeStep.current = 0
    const scale = exportMode ? 1 : Math.min(1, PLAYING_SIZES[sizeStep.current]! / longest)
    small.current ??= new OffscreenCanvas(1, 1)
    const picture = shrunk(source, scale, small.current)
    const [width, height] = sizeOfPicture(picture)
    const { mediaItem, layerKey } = clip
    // A light copy of the medium is smaller than what the film is made of.
    const fullScale = (scale * longest) / Math.max(longest, mediaItem?.width ?? 0, mediaItem?.height ?? 0)
    const fullSize = { width: width / fullScale, height: height / fullScale }
    const frame = effectFrameOf(clip, scene, fullSize, {
      scale: fullScale,
      earlierFrame(framesAgo) {
        if (!earlier.hasShown(framesAgo)) return null
        const shown = clip.type === 'video' ? earlier.at(framesAgo) : picture
        return shown ? readPixels(shown, width, height) : null
      },
      getLayerFrame(clipId) {
        const layer = elements.pictures.get(layerKey.slice(0, -clip.id.length) + clipId)
        return isDrawable(layer) ? readPixels(layer, width, height) : null
      },
    })
    const drawn = renderClipEffects(picture, effects, frame)
    for (const effectId of drawn.undrawn) undrawnEffects.add(effectId)
    show(drawn.picture, canvas.current)
    canvas.current.dataset.frameReady = 'true'
    last.current = { at: started, took: performance.now() - started }
    if (last.current.took > TOO_SLOW_MS && sizeStep.current < PLAYING_SIZES.length - 1) sizeStep.current++
  }
  useRedraw(clip.id, clip.layerKey, draw, async () => void (await earlier.load()))

  const latest = useRef(draw)
  useEffect(() => {
    latest.current = draw
  })
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new time is what asks for other pictures
  useEffect(() => {
    if (exportMode || !earlier.count) return
    earlier.load().then((hasNew) => hasNew && latest.current())
  }, [exportMode, earlier.count, clip.clipTime])

  return <canvas ref={canvas} className={className} />
}
