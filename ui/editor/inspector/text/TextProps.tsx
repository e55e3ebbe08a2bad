import type { ReactNode } from 'react'
import type { ClipProps, PropsPatch } from '@/common/project'
import { ColorRow, centredOnPath, FixedSection, ResettableSlider, rowsOf } from '@/ui/editor/kit'
import { Toggle } from '@/ui/shell/kit'
import { useClip } from '../panel/ClipContext'

export function useTextProps() {
  const { clip, changeProps } = useClip()
  const { props = {} } = clip
  const change = (values: PropsPatch) => changeProps({ ...values, ...centredOnPath(clip, values) })
  return { props, change, rows: rowsOf(props, change) }
}

export const numberOf = (props: ClipProps, property: string, fallback: number) => {
  const value = props[property]
  return value != null && value !== '' && Number.isFinite(Number(value)) ? Number(value) : fallback
}

interface TextSliderProps {
  property: string
  label: string
  min?: number
  max: number
  step?: number
  unit?: string
  defaultValue: number
}

/** A row for a number of the text. Texts have no keyframes for these. */
export function TextSlider({ property, min = 0, unit = ' px', ...row }: TextSliderProps) {
  const { props, change } = useTextProps()
  return (
    <ResettableSlider
      {...row}
      min={min}
      unit={unit}
      value={numberOf(props, property, row.defaultValue)}
      onChange={(value) => change({ [property]: value })}
    />
  )
}

interface TextColorProps {
  property: string
  label: string
  defaultValue: string
  /** Name and default of the opacity in percent. */
  opacity?: [property: string, defaultValue: number]
}

export function TextColor({ property, label, defaultValue, opacity }: TextColorProps) {
  const { props, change } = useTextProps()
  const { editClipProperty } = useClip()
  return (
    <ColorRow
      label={label}
      color={String(props[property] || defaultValue)}
      // A gradient that lies over the letters gives way to their own colour.
      onChange={(color) => editClipProperty(property, color)}
      opacity={opacity && numberOf(props, ...opacity)}
      onOpacityChange={opacity && ((percent) => change({ [opacity[0]]: percent }))}
    />
  )
}

interface SwitchSectionProps {
  title: string
  icon: string
  isOn: boolean
  onToggle: (isOn: boolean) => void
  children: ReactNode
}

/** A section whose rows are there while it is switched on. */
export const SwitchSection = ({ title, icon, isOn, onToggle, children }: SwitchSectionProps) => (
  <FixedSection
    title={title}
    icon={icon}
    actions={<Toggle ariaLabel={title} checked={isOn} onChange={onToggle} />}
  >
    {isOn && children}
  </FixedSection>
)

/** Along a path a text has no lines and no box of its own. */
export const isOnPath = (props: ClipProps) => Boolean(props.textPath?.pathData)

/** Words cannot move on their own while an animator moves the pieces of the text. */
export const hasAnimator = (props: ClipProps) =>
  Boolean(
    (props.textAnimators as unknown[] | undefined)?.length ||
      props.textAnimatorPresetId ||
      props.textAnimator,
  )

export const AnimatorNote = () => (
  <p className="text-muted text-xs">
    Ein Animator bewegt diesen Text. Entferne ihn, damit Wörter einzeln erscheinen oder leuchten.
  </p>
)
