import { type PointerEvent, useState } from 'react'
import {
  type GradientStop,
  moveGradientStop,
  removeGradientStop,
  serializeGradientStops,
} from '@/common/graphics'
import type { Spot } from '@/ui/shell/kit'
import { useHeldStep } from '../useHeldStep'

/** So far above or below the bar a colour is taken out. */
const GRADIENT_DRAG_OFF_PX = 28

/** Edits that belong together; the key says so to whoever keeps the undo steps. */
export interface GradientGesture {
  key?: unknown
  end(): void
}

interface Shown {
  stops: readonly GradientStop[]
  index: number
  isOff: boolean
}

interface StopDragSettings {
  bar: React.RefObject<HTMLElement | null>
  stops: readonly GradientStop[]
  fewest: number
  begin(name: string): GradientGesture
  report(value: string, gesture: GradientGesture): void
  select(index: number): void
}

/** Carries a colour along the bar, or off it. */
export function useStopDrag(settings: StopDragSettings) {
  const [shown, setShown] = useState<Shown | null>(null)
  const hold = useHeldStep('Verlauf')

  function press(event: PointerEvent<HTMLElement>, index: number) {
    const { bar, stops: base, fewest, begin, report, select } = settings
    const from = event.clientX
    const gesture = begin('stop-drag')
    let reported = serializeGradientStops(base)
    let state: Shown = { stops: base, index, isOff: false }

    const follow = ({ clientX, clientY }: Spot) => {
      const box = bar.current!.getBoundingClientRect()
      const isOff =
        base.length > fewest &&
        (clientY < box.top - GRADIENT_DRAG_OFF_PX || clientY > box.bottom + GRADIENT_DRAG_OFF_PX)
      const way = box.width ? (clientX - from) / box.width : 0
      state = { stops: moveGradientStop(base, index, base[index]!.offset + way), index, isOff }
      setShown(state)
      const value = serializeGradientStops(isOff ? removeGradientStop(state.stops, index) : state.stops)
      if (value !== reported) report(value, gesture)
      reported = value
    }
    hold(event, follow, () => {
      gesture.end()
      setShown(null)
      if (state.isOff) select(Math.max(0, index - 1))
    })
  }
  return { shown, press }
}
