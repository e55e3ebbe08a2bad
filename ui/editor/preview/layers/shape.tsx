import { type CSSProperties, useId } from 'react'
import { shapePropsOf } from '@/common/graphics'
import { clipTimeOf } from '@/common/layout'
import type { MaskVertex } from '@/common/project'
import { expressionOffsets } from '@/ui/render/expressions'
import { buildShapeSvg, type ShapeMoment } from '@/ui/render/shapes'
import { ShapeParticles } from './ShapeParticles'
import { expressionContext, inPixels } from './style'
import type { LayerKind, LayerProps } from './types'

/** How much farther the expressions of the place will have moved a clip after some seconds. */
function delayedPlace({ clip, scene, offsets = {} }: LayerProps): ShapeMoment['delayed'] {
  const { posX, posY } = clip.props?.expressions ?? {}
  if (!posX && !posY) return undefined
  const moving = { ...(posX && { posX }), ...(posY && { posY }) }
  const base = (name: string) => Number(clip.props?.[name]) || 0
  const context = expressionContext(clip, scene)
  return (seconds) => {
    const later = expressionOffsets(moving, clipTimeOf(clip) + seconds, clip.duration || 10, base, context)
    const farther = (name: string) => (later[name] ?? 0) - (offsets[name] ?? 0)
    return { x: farther('posX'), y: farther('posY') }
  }
}

function momentOf(layer: LayerProps): ShapeMoment {
  const { clip, scene, offsets = {} } = layer
  const vertexKeyframes = clip.keyframes?.shapeVertices?.map(({ time, value }) => ({
    time,
    vertices: value as unknown as MaskVertex[],
  }))
  return {
    time: clipTimeOf(clip),
    frame: scene,
    at: (name, fallback) => Number(clip.props?.[name] ?? fallback) + (offsets[name] ?? 0),
    delayed: delayedPlace(layer),
    vertexKeyframes,
  }
}

/** A browser draws nothing into a box without a size. */
const LEAST = 1

function ShapeLayer(layer: LayerProps) {
  const { clip, style, scene } = layer
  const id = useId()
  const { content, width, height, part } = buildShapeSvg(id, shapePropsOf(clip), momentOf(layer))
  const transform = inPixels(style.transform, scene)
  const box: CSSProperties = {
    ...style,
    transform,
    width: Math.max(LEAST, width),
    height: Math.max(LEAST, height),
  }
  return (
    <>
      <div
        className="shrink-0"
        style={box}
        data-part={[part.x, part.y, Math.max(LEAST, part.width), Math.max(LEAST, part.height)].join(' ')}
      >
        <svg role="img" aria-label={clip.title} className="h-full w-full overflow-visible">
          <g transform={`translate(${Number(box.width) / 2} ${Number(box.height) / 2})`}>{content}</g>
        </svg>
      </div>
      {Boolean(clip.props?.particleEmitter) && <ShapeParticles {...layer} style={{ ...style, transform }} />}
    </>
  )
}

export const shapeLayer: LayerKind = { applies: (clip) => clip.type === 'shape', Layer: ShapeLayer }
