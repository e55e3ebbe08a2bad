/*
 * Chooses how the gaps between the pictures of a slowed clip are filled. The mode is read from the
 * clip on each render and changed by one action, so nothing is held here.
 */
import type { TimelineClip } from '@/common/project'
import { FixedSection } from '@/ui/editor/kit'
import { useDispatch } from '@/ui/editor/state'
import { LabeledRow, SegmentedControl } from '@/ui/shell/kit'
import { useClip } from '../panel/ClipContext'

type Blending = NonNullable<TimelineClip['frameBlending']>

const MODES: { value: Blending; label: string; title: string }[] = [
  { value: 'off', label: 'Aus', title: 'Jedes Bild bleibt stehen, bis das nächste kommt' },
  { value: 'frame-mix', label: 'Mischen', title: 'Zwei Bilder werden überblendet' },
  { value: 'pixel-motion', label: 'Berechnen', title: 'Was sich bewegt, steht dazwischen auf halbem Weg' },
]

/** What a slowed clip shows between two of its pictures. */
export function SmoothMotionSection() {
  const { clip } = useClip()
  const dispatch = useDispatch()
  // The clip's own field wins over the one in its props, and a clip with neither counts as 'off'.
  const mode = (clip.frameBlending ?? clip.props?.frameBlending ?? 'off') as Blending
  // Resetting goes through here too and sends 'off' as a value: with an empty field on the clip,
  // the one in its props would show through again.
  const choose = (next: Blending) =>
    dispatch({ type: 'SET_FRAME_BLENDING', payload: { clipId: clip.id, mode: next } })
  return (
    <FixedSection
      title="Weiche Zeitlupe"
      icon="slow_motion_video"
      hasChanges={mode !== 'off'}
      onReset={() => choose('off')}
    >
      <LabeledRow label="Zwischenbilder">
        <SegmentedControl
          ariaLabel="Zwischenbilder"
          className="h-7!"
          value={mode}
          options={MODES}
          onChange={choose}
        />
      </LabeledRow>
      {mode === 'pixel-motion' && (
        <p className="text-[11px] text-muted">
          Beim Abspielen fehlen sie noch; Standbild und Film haben sie.
        </p>
      )}
    </FixedSection>
  )
}
