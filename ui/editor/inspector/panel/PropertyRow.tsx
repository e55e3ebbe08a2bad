import { PropertySlider } from '@/ui/editor/kit'
import { useClip, useClipTime, valueAtPlayhead } from './ClipContext'

interface ClipPropertyRowProps {
  property: string
  label: string
  min: number
  max: number
  defaultValue: number
  step?: number
  unit?: string
  scaleType?: 'log'
}

/** A row for a number of the selected clip that can be keyed. */
export function ClipPropertyRow({ property, defaultValue, ...row }: ClipPropertyRowProps) {
  const { clip, editClipProperty, toggleKeyframeAtPlayhead, goToClipTime, openExpressionEditor } = useClip()
  const time = useClipTime()
  return (
    <PropertySlider
      {...row}
      key={clip.id}
      defaultValue={defaultValue}
      value={valueAtPlayhead(clip, property, time, defaultValue)}
      propertyId={property}
      propName={property}
      clipId={clip.id}
      keyframes={clip.keyframes}
      currentTime={time}
      expressions={clip.props?.expressions}
      onChange={(value) => editClipProperty(property, value)}
      onAddKeyframe={toggleKeyframeAtPlayhead}
      onGoToKeyframe={goToClipTime}
      onOpenExpressionEditor={openExpressionEditor}
    />
  )
}
