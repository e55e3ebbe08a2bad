import type { KeyboardEvent, PointerEvent, SyntheticEvent } from 'react'
import { consume, holdPointer, type Spot } from '@/ui/shell/kit'

interface HandleProps {
  axis: 'x' | 'y'
  label: string
  /** The element whose size changes, seen from the handle. */
  target: (handle: HTMLElement) => Element | null
  /** −1 when moving towards the end makes it smaller. */
  direction?: 1 | -1
  min: number
  max: (handle: HTMLElement) => number
  onResize: (size: number) => void
}

const KEY_STEP = 16

/** A bar between two panels that changes the size of one of them. */
export function ResizeHandle({ axis, label, target, direction = 1, min, max, onResize }: HandleProps) {
  const isX = axis === 'x'
  const sizeOf = (element: Element) => {
    const box = element.getBoundingClientRect()
    return isX ? box.width : box.height
  }
  const report = (size: number, limit: number) => onResize(Math.round(Math.min(limit, Math.max(min, size))))

  const press = (event: PointerEvent<HTMLDivElement>) => {
    const handle = event.currentTarget
    const element = target(handle)
    if (event.button !== 0 || !element) return
    event.preventDefault()
    handle.focus()
    const along = ({ clientX, clientY }: Spot) => (isX ? clientX : clientY)
    const [start, size, limit] = [along(event), sizeOf(element), max(handle)]
    const root = document.documentElement
    root.style.cursor = isX ? 'col-resize' : 'row-resize'
    holdPointer(
      event,
      (now) => report(size + (along(now) - start) * direction, limit),
      () => root.style.removeProperty('cursor'),
    )
  }
  const key = (event: KeyboardEvent<HTMLDivElement>) => {
    const by = isX
      ? { ArrowLeft: -KEY_STEP, ArrowRight: KEY_STEP }[event.key]
      : { ArrowUp: -KEY_STEP, ArrowDown: KEY_STEP }[event.key]
    const element = target(event.currentTarget)
    if (!by || !element) return
    consume(event)
    report(sizeOf(element) + by * direction, max(event.currentTarget))
  }
  const tellSize = ({ currentTarget: handle }: SyntheticEvent<HTMLElement>) => {
    handle.ariaValueNow = `${Math.round(sizeOf(target(handle) ?? handle))}`
  }

  return (
    // biome-ignore lint/a11y/useSemanticElements: a rule can't be focused and dragged
    <div
      role="separator"
      aria-orientation={isX ? 'vertical' : 'horizontal'}
      aria-label={label}
      aria-valuemin={min}
      aria-valuenow={min}
      title={`Ziehen, um die ${isX ? 'Breite' : 'Höhe'} zu ändern`}
      tabIndex={0}
      onPointerDown={press}
      onKeyDown={key}
      onKeyUp={tellSize}
      onFocus={tellSize}
      className={`group relative shrink-0 touch-none -outline-offset-2 ${
        isX ? 'w-1.5 cursor-col-resize' : 'h-1.5 cursor-row-resize'
      }`}
    >
      <span
        className={`absolute bg-line transition-colors duration-150 group-hover:bg-accent group-active:bg-accent ${
          isX ? 'inset-y-0 left-1/2 w-px' : 'inset-x-0 top-1/2 h-px'
        }`}
      />
    </div>
  )
}
