/*
 * Shows the speed and influence on either side of a keyframe and reports the fields that were
 * edited. The values measured at the start stay as they are, and edits are gathered apart from
 * them and laid over them for display. `onApply` thus gets only the edits, which lets its receiver
 * tell a field that was set from one that was just shown.
 */
import { useState } from 'react'
import { clamp } from '@/common/basics'
import type { Keyframe } from '@/common/project'
import { inputClass, Modal, NumberInput } from '@/ui/shell/kit'
import { type Velocity, velocityOf } from './velocity'

interface KeyframeVelocityDialogProps {
  keyframe: Keyframe
  prevKeyframe?: Keyframe
  nextKeyframe?: Keyframe
  /** What was changed. */
  onApply: (velocity: Partial<Velocity>) => void
  onCancel: () => void
}

/**
 * The titles are also what the filter below compares to leave out a side without a neighbour.
 */
const SECTIONS = [
  { title: 'Incoming', speed: 'inSpeed', influence: 'inInfluence' },
  { title: 'Outgoing', speed: 'outSpeed', influence: 'outInfluence' },
] as const

/** Sets the curves at a keyframe by the speeds at which the value arrives and leaves. */
export function KeyframeVelocityDialog(props: KeyframeVelocityDialogProps) {
  const { keyframe, prevKeyframe, nextKeyframe, onApply, onCancel } = props
  // Measured once, when the dialog mounts; other keyframes passed in later don't change it.
  const [first] = useState(() => velocityOf(keyframe, prevKeyframe, nextKeyframe))
  // Stays empty until something is typed, so confirming an untouched dialog applies `{}`.
  const [changed, setChanged] = useState<Partial<Velocity>>({})
  const velocity = { ...first, ...changed }
  const apply = () => onApply(changed)
  const field = (label: string, unit: string, name: keyof Velocity, isWhole: boolean) => (
    <label className="flex items-center gap-2 text-xs">
      <span className="flex-1 text-muted">{label}</span>
      <NumberInput
        min={0}
        max={isWhole ? 100 : undefined}
        step={isWhole ? 1 : 0.1}
        value={velocity[name]}
        onChange={({ target }) => {
          // An empty field or text that is no number counts as 0. Influences become whole
          // percents, so 33.6 turns into 34 and 140 into 100; speeds keep their fractions.
          const typed = Number(target.value) || 0
          setChanged({ ...changed, [name]: isWhole ? clamp(Math.round(typed), 0, 100) : typed })
        }}
        className={`${inputClass({ size: 'xs', fullWidth: false })} w-24`}
      />
      <span className="w-8 text-muted">{unit}</span>
    </label>
  )
  return (
    <Modal title="Keyframe Velocity" variant="plain" width={320} onClose={onCancel} onConfirm={apply}>
      <div className="my-4 flex flex-col gap-4">
        {SECTIONS.filter(({ title }) => (title === 'Incoming' ? prevKeyframe : nextKeyframe)).map(
          ({ title, speed, influence }) => (
            <fieldset key={title} className="flex flex-col gap-2">
              <legend className="mb-2 text-xs font-semibold">{title}</legend>
              {field('Geschwindigkeit', 'px/s', speed, false)}
              {field('Influence', '%', influence, true)}
            </fieldset>
          ),
        )}
      </div>
    </Modal>
  )
}
