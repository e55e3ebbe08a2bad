import { type KeyboardEvent, type PointerEvent, useRef, useState } from 'react'
import { clamp01 } from '@/common/basics'
import { fontFamilyStack } from '@/common/fonts'
import type { Point } from '@/common/project'
import { snappedPlace } from '@/making/chat/pieces'
import type { CraftQuestion } from '@/making/runs'
import { ARROWS, consume, cx, holdPointer, type Spot } from '@/ui/shell/kit'
import type { ControlValues } from './Controls'

const USUAL_SIZE = 5
const STEP = 0.01
const LARGE_STEP = 0.05

/** The text by its controls; sizes are percent of the picture's height. */
function textStyle({ size, bold, outline }: ControlValues, fontFamily: string | undefined, text: string) {
  const height = Number(size) > 0 ? Number(size) : USUAL_SIZE
  const isOutlined = outline !== false
  return {
    fontFamily: fontFamilyStack(fontFamily, text),
    fontSize: `${height}cqh`,
    fontWeight: bold === false ? 400 : 700,
    paintOrder: 'stroke fill',
    WebkitTextStroke: isOutlined ? `max(1px, ${0.09 * height}cqh) #000` : undefined,
    textShadow: isOutlined ? undefined : '0 1px 6px #000',
  }
}

const Guide = ({ isLit, className }: { isLit: boolean; className: string }) => (
  <span
    className={cx('absolute bg-accent transition-opacity', isLit ? 'opacity-100' : 'opacity-0', className)}
  />
)

interface TextStageProps {
  preview: NonNullable<CraftQuestion['preview']>
  /** "9:16" stands upright. */
  aspect: string
  fontFamily?: string
  controls: ControlValues
  position: Point
  onMove: (position: Point) => void
}

/** A text on a picture of the film, to be put where it shall stand. */
export function TextStage({ preview, aspect, fontFamily, controls, position, onMove }: TextStageProps) {
  const stage = useRef<HTMLDivElement>(null)
  const [isDragged, setDragged] = useState(false)
  const text = preview.text || 'Text'
  const { x, y } = position

  const onPointerDown = (event: PointerEvent<HTMLSpanElement>) => {
    const box = event.currentTarget.getBoundingClientRect()
    const gripX = event.clientX - (box.left + box.width / 2)
    const gripY = event.clientY - (box.top + box.height / 2)
    const follow = ({ clientX, clientY }: Spot) => {
      const { left, top, width, height } = stage.current!.getBoundingClientRect()
      const [across, down] = [(clientX - gripX - left) / width, (clientY - gripY - top) / height]
      onMove({ x: snappedPlace(across), y: snappedPlace(down) })
    }
    setDragged(true)
    holdPointer(event, follow, () => setDragged(false))
  }
  const onKeyDown = (event: KeyboardEvent) => {
    const move = ARROWS[event.key]
    if (!move) return
    consume(event)
    const step = event.shiftKey ? LARGE_STEP : STEP
    onMove({ x: clamp01(x + move.x * step), y: clamp01(y + move.y * step) })
  }
  return (
    <div
      ref={stage}
      style={{ containerType: 'size' }}
      className={cx(
        'relative mx-auto overflow-hidden rounded-lg bg-surface-3',
        // In low windows it leaves room for the chat's field.
        aspect === '9:16'
          ? 'aspect-9/16 h-[min(12.25rem,28vh-4.5rem)]'
          : 'aspect-video w-full max-w-[min(26.25rem,50vh-8rem)]',
      )}
    >
      {preview.frame && (
        <img src={preview.frame} alt="" className="absolute inset-0 size-full object-cover" />
      )}
      <Guide isLit={isDragged && x === 0.5} className="inset-y-0 left-1/2 w-px" />
      <Guide isLit={isDragged && y === 0.5} className="inset-x-0 top-1/2 h-px" />
      <span
        role="slider"
        tabIndex={0}
        aria-label="Text im Bild — ziehen oder mit den Pfeiltasten verschieben"
        aria-valuenow={Math.round(x * 100)}
        aria-valuetext={`${Math.round(x * 100)} % von links, ${Math.round(y * 100)} % von oben`}
        onPointerDown={onPointerDown}
        onKeyDown={onKeyDown}
        style={{
          ...textStyle(controls, fontFamily, text),
          left: `${x * 100}%`,
          top: `${y * 100}%`,
        }}
        className="absolute w-max max-w-9/10 -translate-1/2 cursor-move touch-none px-1 text-center leading-tight text-white select-none"
      >
        {text}
      </span>
    </div>
  )
}
