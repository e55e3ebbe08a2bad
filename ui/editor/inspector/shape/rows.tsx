/*
 * Builds the rows of a shape's inspector, each bound to one value. A number starts at its path:
 * `ShapeNumberRow` reads it at the playhead through `useShape`, passes it to `PropertySliderRow`
 * for display, and sends changes back by the same path. `ShapePropertyRow` sits on top and fills
 * in label, unit, step and range from `CLIP_PROPERTIES`. The choice and colour rows hold no state
 * and leave writing to their caller.
 */
import type { ComponentProps, ReactNode } from 'react'
import { CLIP_PROPERTIES, type ClipProperty, type ClipPropertyName } from '@/common/project'
import { type BarProps, ColorRow, isKeyedAt, KeyframeDiamond } from '@/ui/editor/kit'
import { useEditorSelector } from '@/ui/editor/state'
import { ChoiceRow, InlineNumberField, Slider } from '@/ui/shell/kit'
import { useShape } from './useShape'

interface PropertySliderRowProps extends Omit<BarProps, 'defaultValue' | 'scaleType' | 'trackGradient'> {
  after?: ReactNode
}

/** A number on one line, by a short slider and a field. */
export function PropertySliderRow(props: PropertySliderRowProps) {
  const { label, min, max, step = 1, unit = '', onChange, accentColor, after } = props
  // NaN or an infinite value is shown as `min`, so slider and field get the same finite number.
  // Nothing is written by this.
  const value = Number.isFinite(props.value) ? props.value : min
  return (
    <Slider
      layout="inline"
      label={label}
      value={value}
      {...{ min, max, step, onChange, accentColor }}
      valueSlot={
        <span className="w-13 shrink-0 text-right">
          <InlineNumberField
            ariaLabel={`${label}: Wert`}
            value={value}
            {...{ unit, min, max, step, onChange }}
          />
        </span>
      }
      valueAfter={after}
    />
  )
}

interface SelectRowProps {
  label: string
  value: string
  options: readonly { value: string; label: string; icon?: string }[]
  onChange: (value: string) => void
  icon?: string
  placeholder?: string
  /** Width classes of the closed row and of its menu. */
  width?: string
}

/**
 * `icon` stands in for options that bring none, since each option is spread over it.
 */
export function SelectRow(props: SelectRowProps) {
  const { label, value, options, onChange, icon = 'sliders', placeholder, width = 'w-36' } = props
  return (
    <ChoiceRow
      label={label}
      className={`h-7! ${width}`}
      width="w-52"
      value={value}
      options={options.map((option) => ({ icon, ...option }))}
      placeholder={placeholder}
      onChange={onChange}
    />
  )
}

type ColorPropertyRowProps = Omit<ComponentProps<typeof ColorRow>, 'color'> & { color: string | undefined }

/**
 * A shape without a colour shows white here; its props stay as they are until `onChange` is
 * called.
 */
export const ColorPropertyRow = ({ color, ...row }: ColorPropertyRowProps) => (
  <ColorRow {...row} color={color || '#ffffff'} />
)

interface ShapeNumberRowProps extends Omit<PropertySliderRowProps, 'value' | 'onChange' | 'after'> {
  /** Where the shape keeps it, such as `stroke.width`. */
  path: string
  /**
   * Shown when nothing is stored under the path, or what is stored is not a finite number.
   */
  fallback: number
  /** Not all can move over time. */
  canBeKeyed?: boolean
}

/**
 * With `canBeKeyed` off, changes go through plain `write`, so auto-keyframe adds nothing, and the
 * diamond is left out.
 */
export function ShapeNumberRow({ path, fallback, canBeKeyed = true, ...row }: ShapeNumberRowProps) {
  const { clip, time, write, numberAt, editClipProperty, toggleKeyframe } = useShape()
  const value = numberAt(path, fallback)
  const fps = useEditorSelector((state) => state.fps)
  // Asks about the playhead's moment, unlike `isKeyed` of `useShape`, which is true once the path
  // has keyframes anywhere. The diamond's title depends on it.
  const isKeyed = isKeyedAt(clip.keyframes, path, time, fps)
  return (
    <PropertySliderRow
      {...row}
      value={value}
      onChange={(next) => (canBeKeyed ? editClipProperty : write)(path, next)}
      after={
        canBeKeyed && (
          <KeyframeDiamond
            size={12}
            hasKeyframes={isKeyed}
            title={`${row.label}: ${isKeyed ? 'Keyframe entfernen' : 'Keyframe hinzufügen'}`}
            onClick={() => toggleKeyframe(path, value)}
          />
        )
      }
    />
  )
}

/** The same for one that all clips know by one name, label and range. */
export function ShapePropertyRow({ name, range }: { name: ClipPropertyName; range?: ClipProperty['range'] }) {
  const { label, unit, initial, step, ...known }: ClipProperty = CLIP_PROPERTIES[name]
  // A given range replaces both ends of the known one: `translateZ` in `StretchSection` runs from
  // -1000 to 700.
  const [min, max] = range ?? known.range
  return <ShapeNumberRow path={name} {...{ label, unit, min, max, step }} fallback={initial} />
}

export const Caption = ({ children }: { children: ReactNode }) => (
  <h4 className="pt-1 font-medium text-[11px] text-muted">{children}</h4>
)
