import { CheckRow, ColorRow, FixedSection, ResettableSlider } from '@/ui/editor/kit'
import { useDispatch } from '@/ui/editor/state'
import { findLook } from '@/ui/render/overlays'
import { ChoiceRow } from '@/ui/shell/kit'
import { useClip } from '../panel/ClipContext'
import { LOOK_CHOICES, LOOK_COLORS, LOOK_NUMBERS, LOOK_SWITCHES } from './parameters'

/** What can be set of a look that is laid over the film. */
export function LookSection() {
  const { clip } = useClip()
  const dispatch = useDispatch()
  const look = findLook(clip.effectId)
  if (!look) return null
  const params = { ...look.defaults, ...clip.effectParams }
  const change = (values: Record<string, unknown>) =>
    dispatch({ type: 'UPDATE_LOOK_PARAMS', payload: { clipId: clip.id, params: values } })
  return (
    <FixedSection title={look.name} icon="auto_fix_high" onReset={() => change({ ...look.defaults })}>
      {Object.entries(look.defaults).map(([key, initial]) => {
        const range = LOOK_NUMBERS[key]
        if (typeof initial === 'number' && range) {
          const [label, min, max, step, unit] = range
          return (
            <ResettableSlider
              key={key}
              {...{ label, min, max, step, unit }}
              value={Number(params[key])}
              defaultValue={initial}
              onChange={(value) => change({ [key]: value })}
            />
          )
        }
        const choice = LOOK_CHOICES[key]
        if (choice)
          return (
            <ChoiceRow
              key={key}
              label={choice.label}
              className="h-7! w-36"
              value={String(params[key])}
              options={[...choice.options]}
              onChange={(value) => change({ [key]: value })}
            />
          )
        const state = LOOK_SWITCHES[key]
        if (state)
          return (
            <CheckRow
              key={key}
              label={state}
              checked={Boolean(params[key])}
              onChange={(isOn) => change({ [key]: isOn })}
            />
          )
        const label = LOOK_COLORS[key]
        return (
          label && (
            <ColorRow
              key={key}
              label={label}
              color={String(params[key])}
              onChange={(color) => change({ [key]: color })}
            />
          )
        )
      })}
    </FixedSection>
  )
}
