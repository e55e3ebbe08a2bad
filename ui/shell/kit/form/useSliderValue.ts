import { type SyntheticEvent, useContext, useRef, useState } from 'react'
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
  const [moved, setLocalValue] = useState<number | null>(null)
  const localValue = moved ?? value
  /** Where a drag has it; null until it moves. */
  const latest = useRef<number | null>(null)
  const isDragging = useRef(false)
  const isGivenUp = useRef(false)
  const begin = useContext(TrialContext)
  const owner = useRef(options)
  owner.current = options
  const tell = (next: number) => {
    owner.current.onChange(next)
    if (!isDragging.current) setLocalValue(null)
  }
  const { throttled, cancel } = useThrottledCallback(tell, throttleMs)

  function handleChange(event: SyntheticEvent<HTMLInputElement>) {
    if (isGivenUp.current) return
    const position = Number(event.currentTarget.value)
    const next = isLog ? Math.round(logSliderValue(position, min, max)) : position
    latest.current = next
    setLocalValue(next)
    throttled(next)
  }

  function handleDragStart() {
    if (isDragging.current) return
    isDragging.current = true
    latest.current = null
    const from = owner.current.value
    const step = begin?.()
    const giveUp = () => {
      isGivenUp.current = true
      cancel()
      if (latest.current !== null) owner.current.onChange(from)
      latest.current = null
      step?.cancel()
      setLocalValue(null)
    }
    const end = () => {
      stop()
      isDragging.current = false
      isGivenUp.current = false
      cancel()
      // A press that moved nothing is no edit.
      if (latest.current !== null) owner.current.onChange(latest.current)
      setLocalValue(null)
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
