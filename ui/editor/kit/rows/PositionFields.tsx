import type { ReactNode } from 'react'
import { useEditorSelector } from '@/ui/editor/state'
import { InlineNumberField, SliderTrack, SmallIconButton, useSliderValue } from '@/ui/shell/kit'
import { ExpressionButton } from './ExpressionButton'
import { KeyframeDiamond, ValueField } from './fields'
import { isKeyedAt } from './keyframes'
import { PickWhip } from './PickWhip'
import type { PropertySliderProps } from './PropertySlider'

interface KeyframableSliderProps extends PropertySliderProps {
  fillColor?: string
  labelAfter?: ReactNode
}

/** A slider that reports every movement at once. */
function KeyframableSlider(props: KeyframableSliderProps) {
  const { label, min, max, step = 1, unit = '', onChange, propertyId, currentTime = 0, onAddKeyframe } = props
  const value = Number.isFinite(props.value) ? props.value : min
  const slider = useSliderValue({ value, onChange, min, max, throttleMs: 0 })
  const fps = useEditorSelector((state) => state.fps)
  const isKeyed = isKeyedAt(props.keyframes, propertyId, currentTime, fps)
  return (
    <div>
      <div className="flex h-7 items-center gap-1">
        <span className="min-w-0 truncate text-muted text-xs">{label}</span>
        {props.labelAfter}
        <span className="flex-1" />
        <ValueField
          label={`${label}: Wert`}
          value={value}
          unit={unit}
          min={min}
          max={max}
          step={step}
          onChange={onChange}
        />
        {propertyId && onAddKeyframe && (
          <KeyframeDiamond
            size={12}
            hasKeyframes={isKeyed}
            title={isKeyed ? 'Keyframe entfernen' : 'Keyframe hinzufügen'}
            onClick={() => onAddKeyframe(propertyId, currentTime, value)}
          />
        )}
      </div>
      <SliderTrack {...slider.bar} label={label} step={step} accentColor={props.fillColor} />
    </div>
  )
}

interface PositionFieldsProps
  extends Pick<
    PropertySliderProps,
    'keyframes' | 'currentTime' | 'unit' | 'expressions' | 'onOpenExpressionEditor' | 'clipId'
  > {
  separate: boolean
  onToggleSeparate: () => void
  x: number
  y: number
  onChangeX: (x: number) => void
  onChangeY: (y: number) => void
  onAddKeyframe: (propertyId: string, time: number, value: number) => void
  maxX?: number
  maxY?: number
}

export function PositionFields(props: PositionFieldsProps) {
  const { separate, keyframes, onAddKeyframe, currentTime = 0, unit = '', maxX = 6000, maxY = 6000 } = props
  const axes = [
    { axis: 'X', property: 'posX', value: props.x, limit: maxX, change: props.onChangeX },
    { axis: 'Y', property: 'posY', value: props.y, limit: maxY, change: props.onChangeY },
  ]
  const expressionButton = (axis: string, property: string) => {
    const expression = props.expressions?.[property] ?? null
    return (
      props.onOpenExpressionEditor && (
        <span className="group/row flex items-center">
          <ExpressionButton
            label={`Position ${axis}`}
            expression={expression}
            clipId={props.clipId}
            propName={property}
            onClick={() => props.onOpenExpressionEditor!(property, expression)}
          />
          {props.clipId && <PickWhip clipId={props.clipId} propName={property} label={`Position ${axis}`} />}
        </span>
      )
    )
  }
  return (
    <div>
      <div className="flex h-7 items-center gap-1">
        <span className="flex-1 text-muted text-xs">Position</span>
        <SmallIconButton
          icon={separate ? 'link_off' : 'link'}
          active={separate}
          title={separate ? 'Dimensionen verknüpfen' : 'Dimensionen trennen (separate X/Y Keyframes)'}
          onClick={props.onToggleSeparate}
        />
      </div>
      {separate ? (
        axes.map(({ axis, property, value, limit, change }) => (
          <KeyframableSlider
            key={property}
            label={`Position ${axis}`}
            labelAfter={expressionButton(axis, property)}
            value={value}
            min={-limit}
            max={limit}
            unit={unit}
            propertyId={property}
            currentTime={currentTime}
            keyframes={keyframes}
            onAddKeyframe={onAddKeyframe}
            onChange={(next) => change(Math.round(next))}
          />
        ))
      ) : (
        <div className="flex gap-1">
          {axes.map(({ axis, property, value, limit, change }) => (
            <div
              key={property}
              className="flex h-8 min-w-0 flex-1 items-center rounded-lg bg-text/6 pl-1.5 text-xs"
            >
              <span className="text-muted">{axis}</span>
              {expressionButton(axis, property)}
              <span className="flex-1 text-right">
                <InlineNumberField
                  ariaLabel={`Position ${axis}`}
                  value={Math.round(value)}
                  unit={unit}
                  min={-limit}
                  max={limit}
                  onChange={(next) => change(Math.round(next))}
                />
              </span>
              <KeyframeDiamond
                size={12}
                hasKeyframes={Boolean(keyframes?.[property]?.length)}
                title={`Keyframe für Position ${axis}`}
                onClick={() => onAddKeyframe(property, currentTime, value)}
              />
            </div>
          ))}
        </div>
      )}
    </div>
  )
}
