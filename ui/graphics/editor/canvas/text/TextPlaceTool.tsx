import { type PointerEvent, useEffect, useState } from 'react'
import { DEFAULT_TEXT_STYLE, type Vec2 } from '@/common/graphics'
import { loadFontSet } from '@/ui/render/graphics'
import { trackPointerChoice } from '../../editing'
import { useStage } from '../stage'

/** Screen pixels that a drag must measure both ways to mean a frame. */
const LEAST_BOX = 8

export interface PlacedText {
  position: Vec2
  box?: { w: number; h: number }
}

interface TextPlaceToolProps {
  /** The text under a point of the composition that can be edited. */
  hitText: (point: Vec2) => string | null
  onEdit: (layerId: string) => void
  onPlace: (placed: PlacedText) => void
}

/** A click writes at a place or goes on with the text there; a drag makes a frame for paragraphs. */
export function TextPlaceTool({ hitText, onEdit, onPlace }: TextPlaceToolProps) {
  const { toPixel, toScreen, place } = useStage()
  const [box, setBox] = useState<readonly [Vec2, Vec2] | null>(null)

  // Here before the first letter, which would else change its shape.
  useEffect(() => {
    const { font, weight } = DEFAULT_TEXT_STYLE
    void loadFontSet({ families: [font], weights: [weight] })
  }, [])

  const isBox = (a: Vec2, b: Vec2) =>
    Math.min(Math.abs(a[0] - b[0]), Math.abs(a[1] - b[1])) * place.zoom >= LEAST_BOX

  const press = (event: PointerEvent) => {
    if (event.button !== 0) return
    event.preventDefault()
    const start = toPixel(event)
    const layerId = hitText(start)
    trackPointerChoice(
      (move) => {
        const at = toPixel(move)
        setBox(isBox(start, at) ? [start, at] : null)
      },
      (end) => {
        setBox(null)
        if (!end) return
        const at = toPixel(end)
        if (isBox(start, at))
          onPlace({
            position: [(start[0] + at[0]) / 2, (start[1] + at[1]) / 2],
            box: { w: Math.abs(at[0] - start[0]), h: Math.abs(at[1] - start[1]) },
          })
        else if (layerId) onEdit(layerId)
        else onPlace({ position: start })
      },
    )
  }

  const corners = box?.map(toScreen)
  return (
    <div
      role="application"
      aria-label="Text platzieren"
      data-tool="text"
      className="absolute inset-0 cursor-text touch-none"
      onPointerDown={press}
    >
      {corners && (
        <div
          className="absolute border border-accent border-dashed"
          style={{
            left: Math.min(corners[0]![0], corners[1]![0]),
            top: Math.min(corners[0]![1], corners[1]![1]),
            width: Math.abs(corners[1]![0] - corners[0]![0]),
            height: Math.abs(corners[1]![1] - corners[0]![1]),
          }}
        />
      )}
    </div>
  )
}
