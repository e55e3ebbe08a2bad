/*
 * Offers the ready-made looks as buttons, of which the active one removes its look when pressed
 * again. Choosing and removing both go through planLook, with null for none.
 */
import { COLOR_LOOKS, matchingLookId, planLook } from '@/common/editing/effects'
import { FixedSection } from '@/ui/editor/kit'
import { useEditor } from '@/ui/editor/state'
import { PlainButton } from '@/ui/shell/kit'
import type { GradingProps } from '../useGrading'

export function LooksSection({ grading: { clip, settings } }: GradingProps) {
  const { apply } = useEditor()
  // Worked out from the adjustments alone; no id of a chosen look is read. The highlight thus
  // depends on the current values, not on which button was pressed last.
  const active = matchingLookId(settings.adjust ?? {})
  const set = (id: string | null) => apply(planLook(clip, id), { label: id ? 'Look' : 'Look entfernen' })
  return (
    <FixedSection title="Looks" icon="auto_awesome" hasChanges={Boolean(active)} onReset={() => set(null)}>
      <div className="grid grid-cols-2 gap-1.5">
        {COLOR_LOOKS.map(({ id, label }) => {
          const isActive = id === active
          return (
            <PlainButton
              key={id}
              aria-pressed={isActive}
              title={isActive ? 'Look entfernen' : `Look „${label}“ anwenden`}
              onClick={() => set(isActive ? null : id)}
              className={`h-8 truncate rounded-md border px-2 text-xs ${
                isActive ? 'border-accent bg-accent/15 text-text' : 'border-line bg-text/5 hover:bg-text/10'
              }`}
            >
              {label}
            </PlainButton>
          )
        })}
      </div>
    </FixedSection>
  )
}
