import { volumeKeyframesOf } from '@/common/audio'
import { clamp } from '@/common/basics'
import { DEFAULT_MARKER_COLOR } from '@/common/markers'
import type { TimelineClip } from '@/common/project'
import { chosenWith } from '@/ui/editor/commands'
import { alone, goesByKey, PlainButton } from '@/ui/shell/kit'
import { pressClip } from '../clipPress'
import { followPointer } from '../pointerDrag'
import { useStage } from '../stage'
import { EditTransaction } from '../transaction'
import { ClipKeyframeMarkers, type ShownPart } from './KeyframeMarkers'
import { VolumeEnvelopeEditor } from './VolumeEnvelope'

const UNKNOWN_HEIGHT = 50

const gainOf = ({ audio }: TimelineClip) => audio?.clipGain ?? 100

/** The clip's gain, 0 to 200 %; 100 % lies in the middle. */
function GainLine({ clip, locked }: { clip: TimelineClip; locked: boolean }) {
  const stage = useStage()
  const { editor, dragView } = stage
  const gain = gainOf(clip)
  const press = (event: React.PointerEvent<HTMLElement>) => {
    // Another button is for the clip: its menu means all that are chosen.
    if (event.button !== 0) return
    event.stopPropagation()
    if (locked) return
    const height = event.currentTarget.parentElement?.offsetHeight || UNKNOWN_HEIGHT
    const edits = new EditTransaction(editor)
    const meant = chosenWith(editor.getState(), clip, ({ type }) => type === 'audio')
    let decided = false
    const leaveToClip = followPointer(event, {
      edits,
      move({ clientX, clientY }) {
        // The line lies where clips are taken hold of: a way to the side means the clip.
        const sideways = Math.abs(clientX - event.clientX) > Math.abs(clientY - event.clientY)
        if (!decided && sideways) {
          leaveToClip()
          pressClip(stage, event.nativeEvent)
          return
        }
        decided = true
        edits.begin()
        const nextOf = (was: number) => clamp(was - ((clientY - event.clientY) / height) * 200, 0, 200)
        for (const { clip: one } of meant)
          editor.dispatch({ type: 'SET_CLIP_GAIN', payload: { clipId: one.id, gain: nextOf(gainOf(one)) } })
        const tooltip = { x: clientX, y: clientY - 30, text: `${Math.round(nextOf(gain))} %` }
        dragView.set((view) => ({ ...view, tooltip }))
      },
      leave: () => dragView.set((view) => ({ ...view, tooltip: null })),
      end() {
        if (!decided) stage.operations.onClipSelect(clip.id, event)
      },
    })
  }
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the inspector sets the volume by keys
    <div
      title={`Clip-Pegel ${Math.round(gain)} %`}
      onPointerDown={press}
      onDoubleClick={(event) => event.stopPropagation()}
      style={{ top: `${clamp(100 - gain / 2, 2, 98)}%` }}
      className="timeline-gain"
    />
  )
}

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
