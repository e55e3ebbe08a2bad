import { MOTION_BLUR_DEFAULTS } from '@/common/timeline'
import { FixedSection, rowsOf } from '@/ui/editor/kit'
import { useClip } from '../panel/ClipContext'

/** Smears a clip along the way that its keyframes move it. */
export function MotionBlurSection() {
  const { clip, changeProps } = useClip()
  const { motionBlur } = clip.props ?? {}
  const stored = motionBlur === true ? { enabled: true } : (motionBlur as object | undefined)
  const settings = { ...MOTION_BLUR_DEFAULTS, ...stored }
  // What another of the chosen clips has set already stays.
  const rows = rowsOf(settings, (values) => changeProps({ motionBlur: { ...stored, ...values } }))
  return (
    <FixedSection
      title="Bewegungsunschärfe"
      icon="motion_blur"
      hasChanges={settings.enabled}
      onReset={() => changeProps({ motionBlur: { ...MOTION_BLUR_DEFAULTS } })}
    >
      {rows.check('enabled', 'Bewegte Bilder verwischen')}
      {settings.enabled && (
        <>
          {rows.slider('shutterAngle', 'Verschlusswinkel', { max: 360, unit: '°', initial: 180 })}
          {rows.slider('strength', 'Stärke', { max: 200, initial: 100 })}
          <p className="text-[11px] text-muted">
            Zu sehen, wo Keyframes den Clip verschieben oder vergrößern.
          </p>
        </>
      )}
    </FixedSection>
  )
}
