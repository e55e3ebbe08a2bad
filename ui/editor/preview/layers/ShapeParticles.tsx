import { useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react'
import { clipTimeOf } from '@/common/layout'
import { emitterSettings, ParticleSystem } from '@/ui/render/particles'
import type { LayerProps } from './types'
import { useLatePicture } from './useLatePicture'

/** What a shape sends out. The canvas stays as large as the frame, however far the shape is turned or enlarged. */
export function ShapeParticles({ clip, style, scene }: LayerProps) {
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
