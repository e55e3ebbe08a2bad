/*
 * Switches the editor's autoKeyframe setting and shows whether it is on. It keeps no state of its
 * own: the title, the colours and aria-pressed all follow the one value in the editor's state, so
 * the button agrees wherever it is shown.
 */
import { useDispatch, useEditorSelector } from '@/ui/editor/state'
import { cx, PlainButton } from '@/ui/shell/kit'

export function AutoKeyframeButton() {
  const dispatch = useDispatch()
  const isOn = useEditorSelector((state) => state.autoKeyframe)
  return (
    <PlainButton
      aria-pressed={isOn}
      title={
        isOn
          ? 'Auto-Keyframe aktiv: Änderungen erstellen automatisch Keyframes'
          : 'Auto-Keyframe: Bei Änderungen automatisch Keyframes erstellen'
      }
      onClick={() => dispatch({ type: 'TOGGLE_AUTO_KEYFRAME' })}
      className={cx(
        'flex h-7 items-center gap-1.5 rounded-full px-2.5 text-xs transition-colors',
        isOn ? 'bg-warning/20 text-warning' : 'text-muted hover:bg-text/8 hover:text-text',
      )}
    >
      <span className="size-2 rotate-45 border border-current" />
      Auto
    </PlainButton>
  )
}
