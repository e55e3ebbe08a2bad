import { clamp } from '@/common/basics'
import type { TimelineClip } from '@/common/project'
import { chosenWith } from '@/ui/editor/commands'
import { pressClip } from '../clipPress'
import { followPointer } from '../pointerDrag'
import { useStage } from '../stage'
import { EditTransaction } from '../transaction'

const UNKNOWN_HEIGHT = 50

const gainOf = ({ audio }: TimelineClip) => audio?.clipGain ?? 100

/** The clip's gain, 0 to 200 %; 100 % lies in the middle. */
export function GainLine({ clip, locked }: { clip: TimelineClip; locked: boolean }) {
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
