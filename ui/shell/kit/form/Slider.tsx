/*
 * Paints a bar and a thumb and lays a native range input over them that can't be seen but takes
 * pointer and keys. `Slider` hands its value and limits to `useSliderValue`, whose `bar` goes
 * straight into `SliderTrack`; input events and the start of a drag come back to the hook the same
 * way, and it tells the owner. The track knows only positions, which differ from values on a "log"
 * scale. `Slider` adds the caption and the slots around the track.
 */
import type { HTMLAttributes, ReactNode, SyntheticEvent } from 'react'
import { clamp } from '@/common/basics'
import { cx } from '../classes'
import { useSliderValue } from './useSliderValue'

/**
 * `sliderValue`, `min` and `max` share one scale, that of positions.
 */
interface SliderTrackProps {
  min: number
  max: number
  step?: number
  sliderValue: number
  /**
   * With a gradient the inner bar dims what lies right of the thumb instead of filling what lies
   * left of it, and `accentColor` has no effect.
   */
  trackGradient?: string
  accentColor?: string
  onChange: (event: SyntheticEvent<HTMLInputElement>) => void
  /**
   * Called for the left mouse button and for touch, not for keys: those change the value without a
   * drag.
   */
  onDragStart?: () => void
  disabled?: boolean
  label?: string
  /** What is read out where the slider's own number says nothing. */
  valueText?: string
}

export function SliderTrack(props: SliderTrackProps) {
  const { min, max, trackGradient, accentColor = 'var(--color-accent)', disabled = false } = props
  // Equal limits would divide by zero, and a value outside them would push the thumb off the bar.
  // With 0 to 200, a `sliderValue` of 50 gives 25, so the thumb's centre stands at 6px plus a
  // quarter of the width less 12px.
  const fill = max === min ? 0 : clamp(((props.sliderValue - min) / (max - min)) * 100, 0, 100)
  return (
    <div className={cx('group relative flex h-4 flex-1 items-center', disabled && 'opacity-40')}>
      <div
        className="relative h-1 w-full overflow-hidden rounded-full bg-text/15"
        style={trackGradient ? { background: trackGradient } : undefined}
      >
        <div
          className={cx(
            'absolute inset-y-0',
            trackGradient ? 'right-0 bg-surface/55' : 'left-0 rounded-full',
          )}
          style={trackGradient ? { left: `${fill}%` } : { width: `${fill}%`, background: accentColor }}
        />
      </div>
      <div
        className="pointer-events-none absolute size-3 -translate-x-1/2 rounded-full bg-text shadow-thumb transition-transform group-focus-within:ring-2 group-focus-within:ring-accent group-hover:scale-115"
        style={{ left: `calc(6px + (100% - 12px) * ${fill / 100})` }}
      />
      <input
        type="range"
        aria-label={props.label}
        aria-valuetext={props.valueText}
        min={min}
        max={max}
        step={props.step}
        value={props.sliderValue}
        disabled={disabled}
        onInput={props.onChange}
        onMouseDown={({ button }) => button === 0 && props.onDragStart?.()}
        onTouchStart={props.onDragStart}
        className="absolute inset-0 m-0 w-full cursor-pointer opacity-0 disabled:cursor-not-allowed"
      />
    </div>
  )
}

interface SliderProps
  extends Pick<SliderTrackProps, 'step' | 'trackGradient' | 'accentColor' | 'disabled' | 'valueText'> {
  label?: ReactNode
  value: number
  min?: number
  max?: number
  onChange: (value: number) => void
  layout?: 'stacked' | 'inline'
  /** "log": half of the travel for 0 to 100. */
  scaleType?: 'log' | 'linear'
  labelAfter?: ReactNode
  valueAfter?: ReactNode
  valueSlot?: ReactNode
  /**
   * Drawn in the stacked layout only.
   */
  footer?: ReactNode
  /**
   * Spread first: a class in them is added to the caption's own, while a `title` in them is
   * overridden.
   */
  labelProps?: HTMLAttributes<HTMLSpanElement>
  className?: string
  /**
   * Needed where `label` is no plain string, since the track then has no name to read out.
   */
  ariaLabel?: string
}

export function Slider(props: SliderProps) {
  const { label, value, min = 0, max = 100, step = 1, layout = 'stacked', disabled = false } = props
  const isLog = props.scaleType === 'log'
  // With "log" and 0 to 1000, the value 100 stands at position 500, and position 750 gives 550. So
  // the input's own number would mislead: `localValue` is read out instead, and `step` gives way
  // to whole positions.
  const slider = useSliderValue({ value, onChange: props.onChange, min, max, isLog })
  const track = (
    <SliderTrack
      {...slider.bar}
      step={isLog ? 1 : step}
      trackGradient={props.trackGradient}
      accentColor={props.accentColor}
      disabled={disabled}
      label={props.ariaLabel ?? (typeof label === 'string' ? label : undefined)}
      valueText={props.valueText ?? (isLog ? String(slider.localValue) : undefined)}
    />
  )
  const caption = (
    <span
      {...props.labelProps}
      className={cx('min-w-0 truncate text-xs text-muted', props.labelProps?.className)}
      title={typeof label === 'string' ? label : undefined}
    >
      {label}
    </span>
  )
  if (layout === 'inline')
    return (
      <div className={cx('flex min-h-7 items-center gap-2', props.className)}>
        <div className="flex min-w-0 flex-1 items-center gap-1">
          {caption}
          {props.labelAfter}
        </div>
        <div className="flex w-20 shrink-0">{track}</div>
        {props.valueSlot}
        {props.valueAfter}
      </div>
    )
  return (
    <div className={cx('flex flex-col gap-1', props.className)}>
      <div className="flex min-h-5 items-center justify-between gap-2">
        <div className="flex min-w-0 items-center gap-1">
          {caption}
          {props.labelAfter}
        </div>
        <div className="flex shrink-0 items-center gap-1 text-xs">
          {props.valueSlot}
          {props.valueAfter}
        </div>
      </div>
      {track}
      {props.footer}
    </div>
  )
}
