import { type ChangeEvent, useContext, useRef, useState } from 'react'
import { endingAll } from '@/common/store'
import { listen, onEscape } from '../events'
import { TrialContext } from './InlineNumberField'
import { logSliderPosition, logSliderValue } from './sliderScale'
import { useThrottledCallback } from './useThrottledCallback'

interface SliderValueOptions {
  value: number
  onChange: (value: number) => void
  min: number
  max: number
  isLog?: boolean
  throttleMs?: number
}

/** The slider moves at once; its owner hears of it now and then, and always of the final value. Escape gives a drag up. */
export function useSliderValue(options: SliderValueOptions) {
  const { value, min, max, isLog = false, throttleMs = 100 } = options
  /** Where the hand has it, until its owner hears of that; what that doesn't take isn't shown any longer. */
  const [moved, setMoved] = useState<number | null>(null)
  const localValue = moved ?? value
  const latest = useRef(value)
  const isDragging = useRef(false)
  const isMoved = useRef(false)
  const isGivenUp = useRef(false)
  const begin = useContext(TrialContext)
  const given = useRef(value)
  given.current = value
  const onChange = useRef(options.onChange)
  onChange.current = options.onChange
  const tell = (next: number) => {
    onChange.current(next)
    if (!isDragging.current) setMoved(null)
  }
  const { throttled, cancel } = useThrottledCallback(tell, throttleMs)

  function handleChange(event: ChangeEvent<HTMLInputElement>) {
    if (isGivenUp.current) return
    const position = Number(event.target.value)
    const next = isLog ? Math.round(logSliderValue(position, min, max)) : position
    isMoved.current = true
    latest.current = next
    setMoved(next)
    throttled(next)
  }

  function handleDragStart() {
    if (isDragging.current) return
    isDragging.current = true
    isMoved.current = false
    const from = given.current
    const step = begin?.()
    const giveUp = () => {
      isGivenUp.current = true
      cancel()
      if (isMoved.current) onChange.current(from)
      isMoved.current = false
      step?.cancel()
      setMoved(null)
    }
    const end = () => {
      stop()
      isDragging.current = false
      isGivenUp.current = false
      cancel()
      // A press that moved nothing is no edit.
      if (isMoved.current) tell(latest.current)
      step?.end()
    }
    const mouseup = ({ button }: MouseEvent) => button === 0 && end()
    const release = listen(window, { mouseup, touchend: end, touchcancel: end }, true)
    const stop = endingAll(release, listen(window, { blur: end }), onEscape(giveUp))
  }

  return {
    localValue,
    /** For its track. */
    bar: {
      min,
      max,
      sliderValue: isLog ? logSliderPosition(localValue, min, max) : localValue,
      onChange: handleChange,
      onDragStart: handleDragStart,
    },
  }
}
