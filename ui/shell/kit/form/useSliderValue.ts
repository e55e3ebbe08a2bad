import { type ChangeEvent, useContext, useEffect, useRef, useState } from 'react'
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
  const [localValue, setShown] = useState(value)
  const latest = useRef(value)
  const isDragging = useRef(false)
  const isMoved = useRef(false)
  const isGivenUp = useRef(false)
  const begin = useContext(TrialContext)
  const given = useRef(value)
  given.current = value
  const onChange = useRef(options.onChange)
  onChange.current = options.onChange
  const { throttled, cancel } = useThrottledCallback(options.onChange, throttleMs)

  const setLocalValue = (next: number) => {
    latest.current = next
    setShown(next)
  }

  useEffect(() => {
    if (isDragging.current) return
    latest.current = value
    setShown(value)
  }, [value])

  function handleChange(event: ChangeEvent<HTMLInputElement>) {
    if (isGivenUp.current) return
    const position = Number(event.target.value)
    const next = isLog ? Math.round(logSliderValue(position, min, max)) : position
    isMoved.current = true
    setLocalValue(next)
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
      setLocalValue(from)
    }
    const end = () => {
      stop()
      // The last change event of the input may still be on its way.
      setTimeout(() => {
        isDragging.current = false
        isGivenUp.current = false
        cancel()
        // A press that moved nothing is no edit; its owner may have a newer value by now.
        if (isMoved.current) onChange.current(latest.current)
        else setLocalValue(given.current)
        step?.end()
      })
    }
    const mouseup = ({ button }: MouseEvent) => button === 0 && end()
    const release = listen(window, { mouseup, touchend: end, touchcancel: end }, true)
    const stop = endingAll(release, listen(window, { blur: end }), onEscape(giveUp))
  }

  return {
    localValue,
    setLocalValue,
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
