import type { EditorAction } from '@/common/editing'
import { clipPropertyLabel, isInClip, type TimelineClip } from '@/common/project'
import { useEditorSelector } from '@/ui/editor/state'
import { alone, cx, useContextMenu } from '@/ui/shell/kit'
import { useStage } from '../stage'

interface KeyframeMark {
  property: string
  keyframeId: string | undefined
  time: number
  value: unknown
}

const SAME_TIME = 0.001

export function keyframeMarks(clip: Pick<TimelineClip, 'duration' | 'keyframes'>): KeyframeMark[] {
  const marks = new Map<string, KeyframeMark>()
  for (const [property, list] of Object.entries(clip.keyframes ?? {})) {
    if (!Array.isArray(list)) continue
    for (const { id, time, value } of list.filter((keyframe) => isInClip(clip, keyframe))) {
      const key = time.toFixed(4)
      if (!marks.has(key)) marks.set(key, { property, keyframeId: id, time, value })
    }
  }
  return [...marks.values()].sort((a, b) => a.time - b.time)
}

/** A mark stands for the keyframes of all properties at its time. */
export function removeKeyframesAt(clip: TimelineClip, time: number): EditorAction[] {
  return Object.entries(clip.keyframes ?? {}).flatMap(([property, list]) =>
    list.some((keyframe) => Math.abs(keyframe.time - time) <= SAME_TIME)
      ? [{ type: 'REMOVE_KEYFRAME', payload: { clipId: clip.id, property, time } }]
      : [],
  )
}

const valueText = (value: unknown) => (typeof value === 'number' ? value.toFixed(1) : String(value))

export function ClipKeyframeMarkers({ clip, pxPerSec }: { clip: TimelineClip; pxPerSec: number }) {
  const { editor } = useStage()
  const selected = useEditorSelector((state) =>
    state.selectedKeyframe?.clipId === clip.id ? state.selectedKeyframe : null,
  )
  const select = ({ property, keyframeId, time }: KeyframeMark) =>
    editor.dispatch({ type: 'SELECT_KEYFRAME', payload: { clipId: clip.id, property, keyframeId, time } })
  const edit = (mark: KeyframeMark) => {
    editor.playhead.seek(clip.start + mark.time)
    editor.dispatch({ type: 'SELECT_CLIP', payload: clip.id })
    select(mark)
    if (!editor.getState().showGraphEditor) editor.dispatch({ type: 'TOGGLE_GRAPH_EDITOR' })
  }
  const remove = ({ time }: KeyframeMark) => editor.apply(removeKeyframesAt(clip, time))
  const { open, menu } = useContextMenu((mark: KeyframeMark) => [
    { heading: `${clipPropertyLabel(mark.property)} ${mark.time.toFixed(2)}s` },
    { label: 'Keyframe bearbeiten', icon: 'edit', onSelect: () => edit(mark) },
    { label: 'Keyframe löschen', icon: 'delete', danger: true, onSelect: () => remove(mark) },
  ])
  return (
    <>
      {keyframeMarks(clip).map((mark) => {
        const isSelected =
          selected?.property === mark.property && Math.abs(selected.time - mark.time) < SAME_TIME
        const title = `${clipPropertyLabel(mark.property)}: ${valueText(mark.value)} @ ${mark.time.toFixed(2)}s`
        return (
          <button
            key={mark.time}
            type="button"
            data-keyframe-mark
            data-owns-keys="Delete Backspace"
            title={title}
            aria-label={title}
            aria-pressed={isSelected}
            onPointerDown={(event) => event.stopPropagation()}
            onDoubleClick={(event) => event.stopPropagation()}
            onClick={() => select(mark)}
            onKeyDown={(event) => {
              if (event.key !== 'Delete' && event.key !== 'Backspace') return
              event.stopPropagation()
              remove(mark)
            }}
            onContextMenu={alone((event) => open(event, mark))}
            style={{ left: mark.time * pxPerSec }}
            className={cx(
              'absolute bottom-1 z-10 size-2 -translate-x-1/2 rotate-45 rounded-[1px] ring-1 ring-surface',
              isSelected ? 'scale-125 bg-inverse-surface ring-accent' : 'bg-accent',
            )}
          />
        )
      })}
      {menu}
    </>
  )
}
