/*
 * Builds the settings of the clip's look out of the look's own defaults. Each default key is
 * looked up in the tables of parameters.ts, and the table that knows it decides the control; a key
 * that none of them knows gets no row. A clip without a known look shows nothing.
 */
import { FixedSection, rowsOf } from '@/ui/editor/kit'
import { useDispatch } from '@/ui/editor/state'
import { findLook } from '@/ui/render/overlays'
import { useClip } from '../panel/ClipContext'
import { LOOK_CHOICES, LOOK_COLORS, LOOK_NUMBERS, LOOK_SWITCHES } from './parameters'

/** What can be set of a look that is laid over the film. */
export function LookSection() {
  const { clip } = useClip()
  const dispatch = useDispatch()
  const look = findLook(clip.effectId)
  if (!look) return null
  // Stored values are spread last and win: a default of 1 with a stored 2 shows 2.
  const params = { ...look.defaults, ...clip.effectParams }
  const change = (values: Record<string, unknown>) =>
    dispatch({ type: 'UPDATE_LOOK_PARAMS', payload: { clipId: clip.id, params: values } })
  const rows = rowsOf<Record<string, unknown>>(params, change)
  return (
    <FixedSection title={look.name} icon="auto_fix_high" onReset={() => change({ ...look.defaults })}>
      {Object.entries(look.defaults).map(([key, initial]) => {
        // A range alone is not enough: if the default is no number, the key falls through to the
        // tables below.
        const range = LOOK_NUMBERS[key]
        if (typeof initial === 'number' && range) {
          const [label, min, max, step, unit] = range
          return rows.slider(key, label, { min, max, step, unit, initial })
        }
        const choice = LOOK_CHOICES[key]
        if (choice)
          return rows.choice(key, choice.label, choice.options, String(initial), { className: 'h-7! w-36' })
        const state = LOOK_SWITCHES[key]
        if (state) return rows.check(key, state)
        const label = LOOK_COLORS[key]
        return label && rows.color(key, label)
      })}
    </FixedSection>
  )
}
