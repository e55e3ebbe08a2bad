/*
 * Draws slider rows: a name, a number field, a reset button and a bar beneath. One hook builds
 * field, button and bar from a single slider state, and two components lay them out, a plain row
 * and a full one. The full row adds keyframe controls, chips, an expression button and a pick whip
 * where the matching props allow. Values and keyframe clicks go out through callbacks; exposing a
 * property for export is dispatched to the editor from here.
 */
import type { ReactNode } from 'react'
import { keyframeNear } from '@/common/editing/effects'
import { type ClipExpression, clipPropertiesOf, type KeyframeMap } from '@/common/project'
import { useEditor, useEditorSelector } from '@/ui/editor/state'
import { cx, PlainButton, SliderTrack, SmallIconButton, useSliderValue } from '@/ui/shell/kit'
import { globalToast } from '@/ui/shell/toast'
import { ExpressionButton } from './ExpressionButton'
import { KeyframeDiamond, ResetButton, ValueField } from './fields'
import { isKeyedAt, neighbourKeyframes } from './keyframes'
import { PickWhip } from './PickWhip'

/**
 * With 8 keyframes, five chips are drawn and the rest become "+3".
 */
const CHIPS_SHOWN = 5
/**
 * Slack when a value is compared with its reset value, so that tiny fractions do not leave the
 * reset button enabled: 0.0005 away from 0 still counts as unchanged.
 */
const CHANGED_BY = 0.001

export interface BarProps {
  label: string
  value: number
  min: number
  max: number
  step?: number
  unit?: string
  onChange: (value: number) => void
  defaultValue?: number
  scaleType?: 'log'
  trackGradient?: string
  accentColor?: string
}

/** Value field, reset button and bar, shared by all slider rows. */
function useSliderBar(props: BarProps) {
  const { value, min, max, step = 1, unit = '', onChange, scaleType } = props
  const isLog = scaleType === 'log'
  const slider = useSliderValue({ value, onChange, min, max, isLog })
  // A given default wins, even 0. Without one, 0 is taken if the range holds it, else the lower
  // end: -100 to 100 resets to 0, 10 to 400 resets to 10.
  const resetValue = props.defaultValue ?? (props.min <= 0 && props.max >= 0 ? 0 : props.min)
  const reset = () => onChange(resetValue)
  return {
    reset,
    fields: (
      <>
        <ValueField
          label={`${props.label}: Wert`}
          value={slider.localValue}
          unit={unit}
          min={min}
          max={max}
          step={step}
          onChange={onChange}
        />
        <ResetButton onClick={reset} disabled={Math.abs(slider.localValue - resetValue) <= CHANGED_BY} />
      </>
    ),
    track: (
      <SliderTrack
        {...slider.bar}
        label={props.label}
        // One percent in the lower half: with less, an arrow key would change nothing.
        step={isLog ? (max - min) / 200 : step}
        trackGradient={props.trackGradient}
        accentColor={props.accentColor}
      />
    ),
  }
}

/** A slider without keyframes; a double click on its name resets it. */
export function ResettableSlider({ defaultValue = 0, ...props }: BarProps) {
  const { fields, track, reset } = useSliderBar({ ...props, defaultValue })
  return (
    <div>
      <div className="flex h-7 items-center gap-1">
        {/* biome-ignore lint/a11y/noStaticElementInteractions: the reset button does the same by keyboard */}
        <span
          title="Doppelklick zum Zurücksetzen"
          onDoubleClick={reset}
          className="min-w-0 flex-1 truncate text-muted text-xs"
        >
          {props.label}
        </span>
        {fields}
      </div>
      {track}
    </div>
  )
}

export interface PropertySliderProps extends BarProps {
  /**
   * Key into keyframes, while propName is the key into expressions; the keyframe controls use the
   * one, the expression and export controls the other.
   */
  propertyId?: string
  keyframes?: KeyframeMap
  /** Seconds from the clip's start. */
  currentTime?: number
  /**
   * Also called by a click on the diamond where a keyframe already stands and the title offers
   * removal; nothing in the arguments tells the two cases apart. Without this callback the
   * navigation is not drawn.
   */
  onAddKeyframe?: (propertyId: string, time: number, value: number) => void
  onGoToKeyframe?: (time: number) => void
  clipId?: string
  propName?: string
  expressions?: Record<string, ClipExpression>
  onOpenExpressionEditor?: (propName: string, expression: ClipExpression | null) => void
  valueAfter?: ReactNode
}

function KeyframeNavigation(props: PropertySliderProps) {
  const { propertyId = '', keyframes, currentTime = 0, onAddKeyframe, onGoToKeyframe, value } = props
  // Keyframes within 0.01 seconds of the playhead count for neither side: standing at 1 s with
  // keyframes at 1 and 1.5, previous is null and next is 1.5. Otherwise an arrow could lead to
  // where the playhead already is.
  const { previous, next } = neighbourKeyframes(keyframes, propertyId, currentTime)
  const fps = useEditorSelector((state) => state.fps)
  const isKeyed = isKeyedAt(keyframes, propertyId, currentTime, fps)
  // Compared with null, not by truthiness, since a keyframe at 0 seconds is a valid goal.
  const jump = (title: string, icon: string, time: number | null) => (
    <SmallIconButton
      icon={icon}
      title={title}
      disabled={time === null}
      onClick={() => time !== null && onGoToKeyframe?.(time)}
      className="h-6! w-4!"
    />
  )
  return (
    <span className="flex items-center">
      {jump('Vorheriger Keyframe', 'chevron_left', previous)}
      <KeyframeDiamond
        hasKeyframes={isKeyed}
        title={isKeyed ? 'Keyframe entfernen' : 'Keyframe hinzufügen'}
        onClick={() => onAddKeyframe?.(propertyId, currentTime, value)}
      />
      {jump('Nächster Keyframe', 'chevron_right', next)}
    </span>
  )
}

function KeyframeChips({ propertyId = '', keyframes, currentTime = 0, onGoToKeyframe }: PropertySliderProps) {
  const fps = useEditorSelector((state) => state.fps)
  const list = keyframes?.[propertyId] ?? []
  // The entry found is compared by identity with those in the list below, which picks the chip to
  // highlight. An fps of 0 is handed on as undefined, as isKeyedAt does.
  const here = keyframeNear(list, currentTime, fps || undefined)
  // Returns only after the hook above has run, because React needs the same hooks in each render,
  // even when the last keyframe goes away.
  if (list.length === 0) return null
  return (
    <div className="mt-1 flex flex-wrap items-center gap-1">
      {list.slice(0, CHIPS_SHOWN).map((keyframe, index) => (
        <PlainButton
          key={index}
          title={`Keyframe bei ${keyframe.time.toFixed(2)}s`}
          onClick={() => onGoToKeyframe?.(keyframe.time)}
          className={cx(
            'flex h-5 items-center gap-1 rounded px-1 font-mono text-[11px]',
            keyframe === here ? 'bg-warning/20 text-warning' : 'bg-text/6 text-muted',
          )}
        >
          <span className="size-1.5 rotate-45 bg-current" />
          {keyframe.time.toFixed(1)}s
        </PlainButton>
      ))}
      {list.length > CHIPS_SHOWN && (
        <span className="text-[11px] text-muted">+{list.length - CHIPS_SHOWN}</span>
      )}
    </div>
  )
}

/** What light does with a clip is asked once, not for each picture: formulas would change nothing. */
const STILL = new Set<string>(clipPropertiesOf('light'))

/** The full row of a clip property that can be keyed and linked. */
export function PropertySlider(props: PropertySliderProps) {
  const { label, clipId, propName, expressions, onOpenExpressionEditor, onAddKeyframe } = props
  const { dispatch } = useEditor()
  const { fields, track } = useSliderBar(props)
  // An empty propName and a missing entry both become null, which is what the editor callback gets
  // for a property without an expression.
  const expression = (propName && expressions?.[propName]) || null
  const canExpose = clipId !== undefined && propName !== undefined
  const expose = (event: React.MouseEvent) => {
    // Left before preventDefault, so a row without clip or property keeps the browser's own
    // context menu.
    if (!canExpose) return
    event.preventDefault()
    const { min, max, step = 1 } = props
    const payload = { clipId, propertyPath: propName, label, type: 'number', min, max, step }
    dispatch({ type: 'EXPOSE_ESSENTIAL_GRAPHIC', payload })
    globalToast.info(`„${label}“ lässt sich ändern, wo die exportierte Vorlage verwendet wird.`)
  }
  return (
    <div className="group/row">
      <div className="flex h-7 items-center gap-1">
        {/* biome-ignore lint/a11y/noStaticElementInteractions: a context menu's place */}
        <span
          title={canExpose ? 'Rechtsklick: für MOGRT-Export freigeben' : label}
          onContextMenu={expose}
          className={cx('min-w-0 truncate text-xs', expression ? 'text-warning' : 'text-muted')}
        >
          {label}
        </span>
        {propName && !STILL.has(propName) && onOpenExpressionEditor && (
          <ExpressionButton
            expression={expression}
            clipId={clipId}
            propName={propName}
            onClick={() => onOpenExpressionEditor(propName, expression)}
          />
        )}
        {canExpose && !STILL.has(propName) && <PickWhip clipId={clipId} propName={propName} label={label} />}
        <span className="flex-1" />
        {onAddKeyframe && <KeyframeNavigation {...props} />}
        {fields}
        {props.valueAfter}
      </div>
      {track}
      <KeyframeChips {...props} />
    </div>
  )
}
