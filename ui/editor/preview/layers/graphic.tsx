import { type RefObject, useCallback, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { extentOf } from '@/common/basics'
import type { Size } from '@/common/geometry'
import { GRAPHIC_CLIP_TYPE, graphicClipTickAt, resolveGraphicComp } from '@/common/graphics'
import { ownTimeOf } from '@/common/layout'
import { type ActiveClip, computeEffectiveScale } from '@/common/timeline'
import { useEditorSelector } from '@/ui/editor/state'
import { GraphicCompView, type GraphicHandle } from '@/ui/render/graphics'
import { UndrawnClipError } from '../frames/latePictures'
import { usePreviewScope } from '../panel/previewScope'
import type { LayerKind, LayerProps } from './types'

/** Two of these fit into the memory that a film has for one picture. */
const MOST_PIXELS = 20_000_000

/** An enlarged graphic is drawn larger, not blurred; in steps. */
function densityOf(clip: ActiveClip, comp: Size, scene: LayerProps['scene']): number {
  const { props, keyframes } = clip
  const scales = [props?.scale, ...(keyframes?.scale ?? []).map(({ value }) => value)].map(Number)
  const led = computeEffectiveScale({ ...clip, props: {} }, [...scene.clips, ...(clip.beside ?? [])])
  const largest = Math.max(1, (led * extentOf([0, ...scales.filter(Number.isFinite)])[1]) / 100)
  // Enlarged beyond the film, only a part of it is seen, and that part is to be sharp.
  const affordable = Math.sqrt(
    (scene.exportMode ? MOST_PIXELS : MOST_PIXELS / 2) / (comp.width * comp.height),
  )
  const most = Math.max(1, scene.width / comp.width, scene.height / comp.height, affordable)
  const density = Math.min(most, 2 ** (Math.ceil(Math.log2(largest) * 2) / 2))
  // Sharpest is a picture that the page makes smaller, but while it moves there is no time for that.
  const isMoving = !scene.exportMode && (scene.playing || scene.motion === 'drag')
  return isMoving ? density * Math.min(1, scene.seen ?? 1) : density
}

/** How much larger than the canvas a film is; the page enlarges everything else without loss. */
function useFilmScale(box: RefObject<HTMLElement | null>, { exportMode, width }: LayerProps['scene']) {
  const [scale, setScale] = useState(1)
  // The frame finds its size only after the first layers are there.
  useLayoutEffect(() => {
    const frame = exportMode && box.current?.closest('[data-preview-container]')
    if (frame) setScale(Math.max(1, frame.getBoundingClientRect().width / width))
  })
  return scale
}

function GraphicLayer({ clip, style, scene }: LayerProps) {
  const { graphicHandles } = usePreviewScope().elements
  const { layerKey } = clip
  const { id } = clip
  const register = useCallback(
    ({ settle, invalidate }: GraphicHandle) => {
      const named = (error: Error) => {
        throw new UndrawnClipError(id, error.message)
      }
      graphicHandles.set(layerKey, { settle: () => settle().catch(named), invalidate })
    },
    [graphicHandles, layerKey, id],
  )
  useEffect(() => () => void graphicHandles.delete(layerKey), [graphicHandles, layerKey])

  const box = useRef<HTMLDivElement>(null)
  const filmScale = useFilmScale(box, scene)
  // With the disk of its pictures back, it is drawn anew.
  const lost = useEditorSelector(({ media }) => media.filter(({ status }) => status === 'offline').length)
  const found = resolveGraphicComp(clip)
  if (!found)
    return (
      <div className="flex items-center justify-center text-4xl text-muted" style={style}>
        Grafik fehlt
      </div>
    )
  return (
    <div
      ref={box}
      data-clip-id={id}
      data-graphic-clip="true"
      className="relative flex-none"
      style={{
        ...style,
        width: found.comp.width,
        height: found.comp.height,
      }}
    >
      <GraphicCompView
        key={lost}
        doc={clip.graphicDocument as never}
        compId={found.id}
        time={graphicClipTickAt(clip, ownTimeOf(clip))}
        density={densityOf(clip, found.comp, scene) * filmScale}
        immediate={scene.exportMode}
        previewContainer={false}
        onReady={register}
      />
    </div>
  )
}

export const graphicLayer: LayerKind = {
  applies: ({ type }) => type === GRAPHIC_CLIP_TYPE,
  Layer: GraphicLayer,
}
