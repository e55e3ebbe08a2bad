import { clipPropertyLabel, type EasingName, isInClip, type TimelineClip } from '@/common/project'
import { clipTimeToSourceTime } from '@/common/speed'
import { removeKeyframesAt } from '@/ui/editor/commands'
import { useEditorSelector } from '@/ui/editor/state'
import { alone, cx, goesByKey, PlainButton, useContextMenu } from '@/ui/shell/kit'
import { useStage } from '../stage'

interface KeyframeMark {
  properties: string[]
  keyframeId: string | undefined
  time: number
  value: unknown
  easing: EasingName
}

/** The part of a clip that is seen, in pixels. */
export interface ShownPart {
  pxPerSec: number
  fromPx?: number
  toPx?: number
}

/** Pixels. Closer ones couldn't be told apart, and one for each frame would hold up the film. */
const APART = 3

export function keyframeMarks(
  clip: Pick<TimelineClip, 'duration' | 'keyframes'>,
  { pxPerSec, fromPx = 0, toPx = Number.POSITIVE_INFINITY }: ShownPart,
): KeyframeMark[] {
  const marks = new Map<number, KeyframeMark>()
  for (const [property, list] of Object.entries(clip.keyframes ?? {})) {
    if (!Array.isArray(list)) continue
    for (const keyframe of list) {
      const { id, time, value, easing = 'linear' } = keyframe
      const place = Math.round((time * pxPerSec) / APART) * APART
      // The last one often stands on the clip's end.
      if (place < fromPx - APART || place > toPx + APART || !isInClip(clip, keyframe)) continue
      const known = marks.get(place)
      if (!known) marks.set(place, { properties: [property], keyframeId: id, time, value, easing })
      else {
        if (!known.properties.includes(property)) known.properties.push(property)
        if (easing !== 'linear') known.easing = easing
      }
    }
  }
  return [...marks.values()].sort((a, b) => a.time - b.time)
}

const valueText = (value: unknown) => (typeof value === 'number' ? value.toFixed(1) : String(value))

export function ClipKeyframeMarkers({ clip, ...part }: { clip: TimelineClip } & ShownPart) {
  const { editor } = useStage()
  const selected = useEditorSelector((state) =>
    state.selectedKeyframe?.clipId === clip.id ? state.selectedKeyframe : null,
  )
  const select = ({ properties: [property], keyframeId, time }: KeyframeMark) =>
    editor.dispatch({ type: 'SELECT_KEYFRAME', payload: { clipId: clip.id, property, keyframeId, time } })
  const edit = (mark: KeyframeMark) => {
    editor.playhead.pause()
    editor.playhead.seek(clip.start + mark.time)
    editor.dispatch({ type: 'SELECT_CLIP', payload: clip.id })
    select(mark)
    if (!editor.getState().showGraphEditor) editor.dispatch({ type: 'TOGGLE_GRAPH_EDITOR' })
  }
  const remove = ({ time }: KeyframeMark) => editor.apply(removeKeyframesAt(clip, time))
  const { open, menu } = useContextMenu((mark: KeyframeMark) => [
    { heading: `${clipPropertyLabel(mark.properties[0]!)} ${mark.time.toFixed(2)}s` },
    { label: 'Keyframe bearbeiten', icon: 'edit', onSelect: () => edit(mark) },
    { label: 'Keyframe löschen', icon: 'delete', danger: true, onSelect: () => remove(mark) },
  ])
  return (
    <>
      {keyframeMarks(clip, part).map((mark) => {
        const isSelected =
          selected?.property === mark.properties[0]! && Math.abs(selected.time - mark.time) < 0.001
        const title = `${clipPropertyLabel(mark.properties[0]!)}: ${valueText(mark.value)} @ ${mark.time.toFixed(2)}s`
        return (
          <PlainButton
            // Entf means the same one after a trim.
            key={Math.round(clipTimeToSourceTime(clip, mark.time) * 1e5)}
            {...goesByKey(() => remove(mark))}
            label={title}
            aria-pressed={isSelected}
            onPointerDown={(event) => event.stopPropagation()}
            onDoubleClick={(event) => event.stopPropagation()}
            onClick={() => select(mark)}
            onContextMenu={alone((event) => open(event, mark))}
            style={{ left: mark.time * part.pxPerSec }}
            className={cx(
              'absolute bottom-1 z-10 -ml-1 size-2 rotate-45 rounded-[1px] ring-1 ring-surface',
              isSelected ? 'scale-125 bg-inverse-surface ring-accent' : 'bg-accent',
            )}
          />
        )
      })}
      {menu}
    </>
  )
}
