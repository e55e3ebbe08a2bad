import { volumeKeyframesOf } from '@/common/audio'
import { DEFAULT_MARKER_COLOR } from '@/common/markers'
import type { TimelineClip } from '@/common/project'
import { alone, goesByKey, PlainButton } from '@/ui/shell/kit'
import { useStage } from '../stage'
import { GainLine } from './GainLine'
import { ClipKeyframeMarkers, type ShownPart } from './KeyframeMarkers'
import { VolumeEnvelopeEditor } from './VolumeEnvelope'

/** The clip's own markers: a press goes there, a right click or Entf takes one away. */
function ClipMarkers({ clip }: { clip: TimelineClip }) {
  const { editor } = useStage()
  return clip.markers?.map(({ id, time, label, color }) => {
    const place = clip.duration > 0 ? time / clip.duration : 0
    if (!(place >= 0 && place <= 1)) return null
    const title = label || `Marker @${time.toFixed(2)}s`
    const remove = () =>
      editor.dispatch({ type: 'REMOVE_CLIP_MARKER', payload: { clipId: clip.id, markerId: id } })
    return (
      <PlainButton
        key={id}
        label={title}
        onPointerDown={alone((event) => {
          if (event.button === 0) editor.playhead.seek(clip.start + time)
        })}
        onDoubleClick={(event) => event.stopPropagation()}
        onContextMenu={alone(remove)}
        {...goesByKey(remove)}
        style={{ left: `${place * 100}%`, background: color || DEFAULT_MARKER_COLOR }}
        className="absolute bottom-1 z-10 size-2 -translate-x-1/2 [clip-path:polygon(50%_0,100%_100%,0_100%)]"
      />
    )
  })
}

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
