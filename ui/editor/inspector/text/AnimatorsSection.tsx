import type { TimelineClip } from '@/common/project'
import { FixedSection, rowsOf } from '@/ui/editor/kit'
import { TEXT_ANIMATOR_PRESETS } from '@/ui/editor/tables'
import { ChoiceRow, choicesOf, PlainButton, SmallIconButton, Toggle } from '@/ui/shell/kit'
import { useClip } from '../panel/ClipContext'
import {
  animatorOf,
  BLANK_ANIMATOR,
  isColorProperty,
  type ListedAnimator,
  withProperty,
} from './animatorEdits'

const PROPERTIES = choicesOf({
  opacity: 'Opacity',
  posX: 'Position X',
  posY: 'Position Y',
  posZ: 'Position Z',
  rotation: 'Rotation',
  rotationX: 'Rotation X',
  rotationY: 'Rotation Y',
  scale: 'Scale',
  scaleX: 'Scale X',
  scaleY: 'Scale Y',
  tracking: 'Tracking',
  blur: 'Blur',
  skew: 'Skew',
  baselineShift: 'Baseline Shift',
  lineSpacing: 'Line Spacing',
  fillColor: 'Füllfarbe',
  strokeColor: 'Konturfarbe',
})

const RANGES = choicesOf({ character: 'Character', word: 'Word', line: 'Line' })

const SHAPES = choicesOf({
  square: 'Square',
  rampUp: 'Ramp Up',
  rampDown: 'Ramp Down',
  triangle: 'Triangle',
  round: 'Round',
  smooth: 'Smooth',
})

const EASES = choicesOf({
  linear: 'Linear',
  'ease-in': 'Ease In',
  'ease-out': 'Ease Out',
  'ease-in-out': 'Ease In-Out',
})

interface CardProps {
  animator: ListedAnimator
  onChange: (change: (own: ListedAnimator) => ListedAnimator) => void
  onRemove: () => void
}

function AnimatorCard({ animator, onChange, onRemove }: CardProps) {
  const isOn = animator.enabled !== false
  const name = TEXT_ANIMATOR_PRESETS.find(({ id }) => id === animator.presetId)?.name ?? animator.presetId
  // One preset names its colour differently from the list.
  const property = animator.property === 'color' ? 'fillColor' : (animator.property ?? 'opacity')
  const change = (patch: Partial<ListedAnimator>) => onChange((own) => ({ ...own, ...patch }))
  const rows = rowsOf(animator, change)
  const end = (key: 'baseValue' | 'targetValue', label: string, initial: number) =>
    isColorProperty(property)
      ? rows.color(key, label, '#ffffff')
      : rows.slider(key, label, { min: -200, max: 200, unit: '', initial })
  return (
    <article aria-label={name} className="flex flex-col gap-1 rounded-lg bg-surface-2 px-2.5 py-1.5">
      <header className="flex items-center gap-2">
        <h4 className="min-w-0 flex-1 truncate font-medium text-xs">{name}</h4>
        <span className="text-[11px] text-muted">{isOn ? 'ON' : 'OFF'}</span>
        <Toggle
          ariaLabel={`${name} einschalten`}
          checked={isOn}
          onChange={(enabled) => change({ enabled })}
        />
        <SmallIconButton icon="close" title="Entfernen" onClick={onRemove} />
      </header>
      <ChoiceRow
        label="Property"
        value={property}
        options={PROPERTIES}
        onChange={(next) => onChange((own) => withProperty(own, next))}
      />
      {rows.choice('rangeType', 'Bereich', RANGES, 'character')}
      {rows.choice('rangeShape', 'Shape', SHAPES, 'square')}
      {rows.slider('stagger', 'Stagger', { max: 0.5, step: 0.005, unit: 's', initial: 0.05 })}
      {rows.slider('offset', 'Offset', { min: -100 })}
      {end('baseValue', 'From', 0)}
      {end('targetValue', 'To', 100)}
      {rows.choice('ease', 'Ease', EASES, 'ease-out')}
      {animator.presetId === 'randomFade' && rows.check('randomOrder', 'Random', true)}
    </article>
  )
}

const animatorsOf = ({ props }: TimelineClip) => (props?.textAnimators ?? []) as ListedAnimator[]

/** Moves and colours the pieces of a text one after another. */
export function AnimatorsSection() {
  const { clip, changeProps, editClipProperties } = useClip()
  const animators = animatorsOf(clip)
  /** Of several titles, those that have the same one, wherever it stands there. */
  const change = (index: number, next: (own: ListedAnimator) => ListedAnimator | []) => {
    const isSame = ({ presetId }: ListedAnimator) => presetId === animators[index]!.presetId
    const turn = animators.slice(0, index).filter(isSame).length
    editClipProperties((one) => {
      const all = animatorsOf(one)
      const same = all.filter(isSame)[turn]
      return { textAnimators: all.flatMap((own) => (own === same ? next(own) : own)) }
    })
  }
  const choice = (name: string, description: string, added: ListedAnimator) => (
    <PlainButton
      key={name}
      onClick={() => editClipProperties((one) => ({ textAnimators: [...animatorsOf(one), added] }))}
      className="min-h-11 rounded-lg bg-text/5 px-2.5 py-1.5 text-left hover:bg-text/10"
    >
      <span className="block text-xs">{name}</span>
      <span className="block text-[11px] text-muted leading-4">{description}</span>
    </PlainButton>
  )
  return (
    <FixedSection title="Animator" icon="animation" badge={animators.length || undefined}>
      {animators.map((animator, index) => (
        <AnimatorCard
          key={index}
          animator={animator}
          onChange={(next) => change(index, next)}
          onRemove={() => change(index, () => [])}
        />
      ))}
      {animators.length > 0 &&
        rowsOf(clip.props ?? {}, changeProps).check('perCharacter3D', 'Zeichen stehen in einem Raum (3D)')}
      <div className="grid grid-cols-2 gap-1.5">
        {choice('+ Custom', 'Von Grund auf erstellen', BLANK_ANIMATOR)}
        {TEXT_ANIMATOR_PRESETS.map((preset) => choice(preset.name, preset.description, animatorOf(preset)))}
      </div>
    </FixedSection>
  )
}
