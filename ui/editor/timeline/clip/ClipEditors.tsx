import { volumeKeyframesOf } from '@/common/audio'
import type { TimelineClip } from '@/common/project'
import { ClipMarkers } from './ClipMarkers'
import { GainLine } from './GainLine'
import { ClipKeyframeMarkers, type ShownPart } from './KeyframeMarkers'
import { VolumeEnvelopeEditor } from './VolumeEnvelope'

interface Props {
  clip: TimelineClip
  part: ShownPart
  selected: boolean
  locked: boolean
}

/** The small editors that lie over a clip and answer presses of their own. */
export function ClipEditors({ clip, part, selected, locked }: Props) {
  const isSound = clip.type === 'audio'
  // The line of a silent picture would change nothing: its sound may lie beside it.
  const showsVolume = isSound
    ? selected || volumeKeyframesOf(clip).length > 0
    : selected && clip.type === 'video' && !clip.audio?.muted
  return (
    <>
      {showsVolume && <VolumeEnvelopeEditor clip={clip} locked={locked} />}
      {isSound && <GainLine clip={clip} locked={locked} />}
      {clip.keyframes && <ClipKeyframeMarkers clip={clip} {...part} />}
      {clip.markers && <ClipMarkers clip={clip} />}
    </>
  )
}
