/*
 * Wraps the control of one parameter with a timer button and, once keyframes exist, a line for
 * stepping between them, setting or removing one, and seeing them on a strip. It holds no state:
 * keyframes and time come in as props, and changes go back out through callbacks. Turning the
 * animation on happens at once, turning it off asks first.
 */
import type { ReactNode } from 'react'
import { keyframeNear, nextKeyframe, previousKeyframe } from '@/common/editing/effects'
import { isInClip } from '@/common/project'
import { askConfirm } from '@/ui/editor/kit'
import { IconButton, SmallIconButton } from '@/ui/shell/kit'
import { KeyframeGlyph, KeyframeStrip, type KeyframeStripProps } from './KeyframeStrip'

interface AnimatedParamRowProps extends KeyframeStripProps {
  onAnimate: () => void
  onClearAnimation: () => void
  onToggleKey: () => void
  children: ReactNode
}

export function AnimatedParamRow(props: AnimatedParamRowProps) {
  const { onAnimate, onClearAnimation, onToggleKey, children, ...strip } = props
  const { label, keyframes, time, duration, fps, onSeek } = strip
  const isAnimated = keyframes.length > 0
  // Keyframes that isInClip rejects for this duration are left out of the strip and the stepping.
  // They still count for isAnimated and for the number named in the question, so the row can be
  // animated while its strip is empty.
  const shown = keyframes.filter((keyframe) => isInClip({ duration }, keyframe))
  const isKeyed = keyframeNear(keyframes, time, fps) !== null
  const clear = async () => {
    const gone = keyframes.length === 1 ? 'Der Keyframe' : `Alle ${keyframes.length} Keyframes`
    const are = keyframes.length === 1 ? 'wird' : 'werden'
    const isMeant = await askConfirm({
      title: 'Animation ausschalten?',
      text: `${gone} von „${label}“ ${are} gelöscht. Der Wert an der Abspielposition bleibt erhalten.`,
      confirmLabel: 'Keyframes löschen',
    })
    if (isMeant) onClearAnimation()
  }
  // A null target means there is no keyframe on that side: the button is disabled, and the check
  // in onClick also narrows the type for to.time.
  const step = (icon: string, title: string, to: { time: number } | null) => (
    <SmallIconButton
      {...{ icon, title }}
      disabled={!to}
      onClick={() => to && onSeek(to.time)}
      className="size-6!"
    />
  )
  return (
    <div>
      <div className="flex items-start gap-1">
        <SmallIconButton
          icon="timer"
          active={isAnimated}
          title={`Animation für ${label} ${isAnimated ? 'ausschalten' : 'einschalten'}`}
          onClick={() => (isAnimated ? void clear() : onAnimate())}
          className="-ml-1 size-6!"
        />
        <div className="min-w-0 flex-1">{children}</div>
      </div>
      {isAnimated && (
        <div className="ml-6 flex items-center gap-0.5">
          {step('chevron_left', 'Zum vorherigen Keyframe', previousKeyframe(shown, time))}
          <IconButton
            size="xs"
            active={isKeyed}
            title={isKeyed ? 'Keyframe entfernen' : 'Keyframe hinzufügen'}
            onClick={onToggleKey}
            className="size-6!"
          >
            <KeyframeGlyph filled={isKeyed} />
          </IconButton>
          {step('chevron_right', 'Zum nächsten Keyframe', nextKeyframe(shown, time))}
          <KeyframeStrip {...strip} keyframes={shown} />
        </div>
      )}
    </div>
  )
}
