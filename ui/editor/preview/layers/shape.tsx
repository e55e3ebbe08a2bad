import { type CSSProperties, useEffect, useId, useLayoutEffect, useMemo, useRef, useState } from 'react'
import { shapePropsOf } from '@/common/graphics'
import { clipTimeOf } from '@/common/layout'
import type { MaskVertex } from '@/common/project'
import { expressionOffsets } from '@/ui/render/expressions'
import { emitterSettings, ParticleSystem } from '@/ui/render/particles'
import { buildShapeSvg, type ShapeMoment } from '@/ui/render/shapes'
import { expressionContext, inPixels } from './style'
import type { LayerKind, LayerProps } from './types'
import { useLatePicture } from './useLatePicture'

/** What a shape sends out. The canvas stays as large as the frame, however far the shape is turned or enlarged. */
function ShapeParticles({ clip, style, scene }: LayerProps) {
  const canvas = useRef<HTMLCanvasElement>(null)
  const settings = JSON.stringify(clip.props?.particleEmitter)
  const system = useMemo(() => new ParticleSystem(emitterSettings(JSON.parse(settings))), [settings])
  const [readySystem, setReadySystem] = useState<ParticleSystem | null>(null)
  const { width, height } = scene
  const emitter = clip.props?.particleEmitter as { headStart?: number } | undefined
  const time = clipTimeOf(clip) + (emitter?.headStart ?? 0)

  useEffect(() => {
    void system.ready.then(() => setReadySystem(system))
  }, [system])
  const draw = () => {
    const context = canvas.current?.getContext('2d')
    if (!context) return
    context.reset()
    context.translate(width / 2, height / 2)
    const { a, b, c, d, e, f } = new DOMMatrix(style.transform)
    context.transform(a, b, c, d, e, f)
    system.renderToCanvas(context, time, 0, 0)
  }
  // biome-ignore lint/correctness/useExhaustiveDependencies: these are what the picture depends on
  useLayoutEffect(draw, [system, readySystem, time, style.transform, width, height])
  useLatePicture(clip.id, async () => {
    await system.ready
    return draw
  })
  const { opacity, filter } = style
  return (
    <canvas
      ref={canvas}
      width={width}
      height={height}
      className="absolute inset-0 h-full w-full"
      style={{ opacity, filter }}
    />
  )
}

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
