import { MOTION_BLUR_DEFAULTS } from '@/common/timeline'
import { CheckRow, FixedSection, ResettableSlider } from '@/ui/editor/kit'
import { useClip } from '../panel/ClipContext'

/** Smears a clip along the way that its keyframes move it. */
export function MotionBlurSection() {
  const { clip, changeProps } = useClip()
  const stored = clip.props?.motionBlur
  const settings = {
    ...MOTION_BLUR_DEFAULTS,
    ...(stored === true ? { enabled: true } : (stored as object | undefined)),
  }
  const change = (values: Partial<typeof settings>) => changeProps({ motionBlur: { ...settings, ...values } })
  return (
    <FixedSection
      title="Bewegungsunschärfe"
      icon="motion_blur"
      hasChanges={Boolean(stored)}
      onReset={() => changeProps({ motionBlur: { ...MOTION_BLUR_DEFAULTS } })}
    >
      <CheckRow
        label="Bewegte Bilder verwischen"
        checked={settings.enabled}
        onChange={(enabled) => change({ enabled })}
      />
      {settings.enabled && (
        <>
          <ResettableSlider
            label="Verschlusswinkel"
            value={settings.shutterAngle}
            min={0}
            max={360}
            unit="°"
            defaultValue={180}
            onChange={(shutterAngle) => change({ shutterAngle })}
          />
          <ResettableSlider
            label="Stärke"
            value={settings.strength}
            min={0}
            max={200}
            unit="%"
            defaultValue={100}
            onChange={(strength) => change({ strength })}
          />
          <p className="text-[11px] text-muted">
            Zu sehen, wo Keyframes den Clip verschieben oder vergrößern.
          </p>
        </>
      )}
    </FixedSection>
  )
}
