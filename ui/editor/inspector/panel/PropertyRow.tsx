/*
 * Puts one numeric property of the clip on a slider with keyframes and expressions. Label, unit,
 * range and step come from the table of properties, the value from the clip at the playhead.
 * Changes go back through the services in the context, which decide whether other clips get them
 * too.
 */
import { CLIP_PROPERTIES, type ClipProperty, type ClipPropertyName } from '@/common/project'
import { keyframesInClip, PropertySlider } from '@/ui/editor/kit'
import { useClip, useClipTime, valueAtPlayhead } from './ClipContext'

interface ClipPropertyRowProps {
  property: ClipPropertyName
  /** Where clips of this kind begin elsewhere than others. */
  defaultValue?: number
  scaleType?: 'log'
}

export function ClipPropertyRow({ property, scaleType, ...props }: ClipPropertyRowProps) {
  const { clip, editClipProperty, toggleKeyframeAtPlayhead, goToClipTime, openExpressionEditor } = useClip()
  const time = useClipTime()
  const { label, unit, initial, range, step }: ClipProperty = CLIP_PROPERTIES[property]
  // Only undefined falls back to the property's initial value, so a given 0 counts. The result is
  // both the slider's default and the value shown while the clip has none of its own.
  const { defaultValue = initial } = props
  return (
    <PropertySlider
      label={label}
      min={range[0]}
      max={range[1]}
      step={step}
      unit={unit}
      scaleType={scaleType}
      defaultValue={defaultValue}
      value={valueAtPlayhead(clip, property, time, defaultValue)}
      propertyId={property}
      propName={property}
      clipId={clip.id}
      keyframes={keyframesInClip(clip)}
      currentTime={time}
      expressions={clip.props?.expressions}
      onChange={(value) => editClipProperty(property, value)}
      onAddKeyframe={toggleKeyframeAtPlayhead}
      onGoToKeyframe={goToClipTime}
      onOpenExpressionEditor={openExpressionEditor}
    />
  )
}
