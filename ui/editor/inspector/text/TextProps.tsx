import type { ReactNode } from 'react'
import { numberIn } from '@/common/basics'
import { type ClipProps, type PropertyRow, TEXT_LOOK, type TextLookName } from '@/common/project'
import { ColorRow, FixedSection, ResettableSlider, rowsOf } from '@/ui/editor/kit'
import { Toggle } from '@/ui/shell/kit'
import { useClip } from '../panel/ClipContext'

type LookNamed<Kind> = {
  [Name in TextLookName]: (typeof TEXT_LOOK)[Name]['kind'] extends Kind ? Name : never
}[TextLookName]

/** The text's properties, and rows for them. Texts have no keyframes for these. */
export function useTextProps() {
  const { clip, changeProps: change, editClipProperty } = useClip()
  const { props = {} } = clip
  return {
    props,
    change,
    rows: rowsOf(props, change),
    slider(
      name: LookNamed<'number'>,
      label: string = TEXT_LOOK[name].label,
      set = (value: number) => change({ [name]: value }),
    ) {
      const { range, unit, initial, step }: Extract<PropertyRow, { kind: 'number' }> = TEXT_LOOK[name]
      return (
        <ResettableSlider
          label={label}
          min={range[0]}
          max={range[1]}
          step={step}
          unit={unit === 'px' ? ' px' : unit}
          defaultValue={initial}
          value={numberOf(props, name, initial)}
          onChange={set}
        />
      )
    },
    color: (
      name: LookNamed<'color'>,
      opacity?: LookNamed<'number'>,
      label: string = TEXT_LOOK[name].label,
    ) => (
      <ColorRow
        label={label}
        // A shape without a colour is black.
        color={String(props[name] || TEXT_LOOK[name].initial.replace('transparent', '#000000'))}
        // A gradient that lies over the letters gives way to their own colour.
        onChange={(color) => editClipProperty(name, color)}
        opacity={opacity && numberOf(props, opacity, TEXT_LOOK[opacity].initial)}
        onOpacityChange={opacity && ((percent) => change({ [opacity]: percent }))}
      />
    ),
  }
}

export const numberOf = (props: ClipProps, property: string, fallback: number) =>
  numberIn(props[property]) ?? fallback

interface SwitchSectionProps {
  title: string
  icon: string
  name: 'shadowEnabled' | 'glowEnabled' | 'bgBoxEnabled'
  children: ReactNode
}

/** A section whose rows are there while it is switched on. */
export function SwitchSection({ title, icon, name, children }: SwitchSectionProps) {
  const { clip, editClipProperty } = useClip()
  const isOn = Boolean(clip.props?.[name])
  return (
    <FixedSection
      title={title}
      icon={icon}
      actions={<Toggle ariaLabel={title} checked={isOn} onChange={(next) => editClipProperty(name, next)} />}
    >
      {isOn && children}
    </FixedSection>
  )
}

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
