import { Children, Fragment, type KeyboardEvent, type PointerEvent, type ReactNode, useRef } from 'react'
import { consume, holdPointer, type Spot } from '@/ui/shell/kit'
import { resizeSplitPair, SPLIT_HANDLE_PX, SPLIT_KEY_STEP_PX, type SplitSizes } from './splitSizes'

interface SplitPanesProps {
  direction?: 'row' | 'column'
  sizes: SplitSizes
  onResize: (sizes: SplitSizes) => void
  min?: number
  className?: string
  children: ReactNode
}

export function SplitPanes(props: SplitPanesProps) {
  const { direction = 'row', sizes, onResize, min = 120, className = '', children } = props
  const root = useRef<HTMLDivElement>(null)
  const isRow = direction === 'row'
  const panes = Children.toArray(children)

  const move = (index: number, distance: number) => {
    const length = (isRow ? root.current?.clientWidth : root.current?.clientHeight) ?? 0
    onResize(resizeSplitPair(sizes, index, distance, length - SPLIT_HANDLE_PX * (panes.length - 1), min))
  }
  const along = ({ clientX, clientY }: Spot) => (isRow ? clientX : clientY)

  const press = (event: PointerEvent<HTMLDivElement>, index: number) => {
    if (event.button !== 0) return
    event.currentTarget.focus()
    const start = along(event)
    holdPointer(event, (now) => move(index, along(now) - start))
  }
  const key = (event: KeyboardEvent, index: number) => {
    const far = 1e6
    const steps: Record<string, number> = {
      [isRow ? 'ArrowLeft' : 'ArrowUp']: -SPLIT_KEY_STEP_PX,
      [isRow ? 'ArrowRight' : 'ArrowDown']: SPLIT_KEY_STEP_PX,
      Home: -far,
      End: far,
    }
    const distance = steps[event.key]
    if (distance === undefined) return
    consume(event)
    move(index, distance)
  }

  return (
    <div ref={root} className={`flex min-h-0 min-w-0 ${isRow ? 'flex-row' : 'flex-col'} ${className}`}>
      {panes.map((pane, index) => (
        <Fragment key={index}>
          <div
            className="flex min-h-0 min-w-0 flex-col overflow-hidden"
            style={sizes[index] == null ? { flex: '1 1 0' } : { flex: `0 0 ${sizes[index]}px` }}
          >
            {pane}
          </div>
          {index < panes.length - 1 && (
            // biome-ignore lint/a11y/useSemanticElements: a rule can't be focused and dragged
            <div
              role="separator"
              aria-orientation={isRow ? 'vertical' : 'horizontal'}
              aria-label="Größe ändern"
              aria-valuenow={sizes[index] ?? undefined}
              tabIndex={0}
              onPointerDown={(event) => press(event, index)}
              onKeyDown={(event) => key(event, index)}
              style={{ flex: `0 0 ${SPLIT_HANDLE_PX}px` }}
              className={`touch-none bg-line transition-colors hover:bg-accent ${isRow ? 'cursor-col-resize' : 'cursor-row-resize'}`}
            />
          )}
        </Fragment>
      ))}
    </div>
  )
}
