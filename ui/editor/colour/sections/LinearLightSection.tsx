/*
 * Switches effects between linear light and plain colour values through a flag in the editor's
 * state. It takes no grading, since no clip is involved, and resetting is the same as switching
 * off.
 */
import { CheckRow, FixedSection } from '@/ui/editor/kit'
import { useDispatch, useEditorSelector } from '@/ui/editor/state'

/** Counts for all clips of the project. */
export function LinearLightSection() {
  const dispatch = useDispatch()
  const isOn = useEditorSelector((state) => Boolean(state.linearLightWorkflow))
  const set = (on: boolean) => dispatch({ type: 'SET_LINEAR_LIGHT', payload: on })
  return (
    <FixedSection title="Ganzes Projekt" icon="movie" hasChanges={isOn} onReset={() => set(false)}>
      <CheckRow
        label="Effekte in linearem Licht"
        title="Unschärfen, Leuchten und Mischungen rechnen mit Licht statt mit Farbwerten, in allen Clips"
        checked={isOn}
        onChange={set}
      />
    </FixedSection>
  )
}
