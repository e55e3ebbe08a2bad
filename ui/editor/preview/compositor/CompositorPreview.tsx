import { useCallback, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { isDrawable } from '../layers/effectFrame'
import type { Scene } from '../layers/scene'
import { usePreviewScope } from '../panel/previewScope'
import { Feed } from '../space/SpaceStage'
import { createOutput } from './output'
import type { PlacedLayer } from './placedLayers'

/** Of the canvas; the viewer is seldom larger. */
const RESOLUTION = 0.5

interface Props {
  layers: readonly PlacedLayer[]
  scene: Scene
  ground: string
  /** Where there is no graphics interface the page draws the clips itself. */
  onMissing(): void
}

/** Draws the lowest clips of a frame at once on the graphics card, from the pictures of their elements. */
export function CompositorPreview({ layers, scene, ground, onMissing }: Props) {
  const { elements } = usePreviewScope()
  const canvas = useRef<HTMLCanvasElement>(null)
  const output = useRef<ReturnType<typeof createOutput>>(null)
  const { width, height } = scene
  const [size, setSize] = useState('')
  useLayoutEffect(() => {
    const surface = canvas.current!
    const made = createOutput(surface, Math.round(width * RESOLUTION), Math.round(height * RESOLUTION))
    output.current = made
    if (!made) return onMissing()
    setSize(`${width}x${height}`)
    // A card that was reset or is overloaded takes its contexts back.
    surface.addEventListener('webglcontextlost', onMissing)
    return () => {
      surface.removeEventListener('webglcontextlost', onMissing)
      output.current = null
      made.dispose()
    }
  }, [width, height, onMissing])

  const latest = useRef({ layers, ground })
  latest.current = { layers, ground }
  const isAsked = useRef(false)
  /** Several clips may have new pictures at once. */
  const draw = useCallback(() => {
    if (isAsked.current) return
    isAsked.current = true
    queueMicrotask(() => {
      isAsked.current = false
      const { layers, ground } = latest.current
      output.current?.draw(
        layers,
        ({ clip }) => {
          const picture = elements.pictures.get(clip.layerKey)
          return isDrawable(picture) ? picture : undefined
        },
        ground,
      )
    })
  }, [elements])
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new surface is empty
  useEffect(draw, [draw, size, ground, layers.length])

  return (
    <>
      <canvas
        ref={canvas}
        data-testid="compositor"
        className="pointer-events-none absolute inset-0 size-full"
      />
      {layers.map(({ clip }) => (
        <Feed key={clip.layerKey} clip={clip} onPicture={draw} />
      ))}
    </>
  )
}
