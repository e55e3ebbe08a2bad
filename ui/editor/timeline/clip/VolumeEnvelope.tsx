import { useState } from 'react'
import { clipAudioOf, volumeKeyframesOf } from '@/common/audio'
import { clamp, withComma } from '@/common/basics'
import { actionWith } from '@/common/editing'
import { findClip, isInClip, type Keyframe, type TimelineClip } from '@/common/project'
import { alone, goesByKey, PlainButton } from '@/ui/shell/kit'
import { heldIndex } from '../gestures/drag'
import { followPointer } from '../pointerDrag'
import { useStage } from '../stage'
import { EditTransaction } from '../transaction'

/** 200 % at the top, 0 % at the bottom of a box 100 units high. */
const heightOf = (value: unknown) => 100 - clamp((typeof value === 'number' ? value : 100) / 2, 0, 100)

function envelopePoints(clip: TimelineClip): { x: number; y: number }[] {
  const length = clip.duration || 1
  const drawn = volumeKeyframesOf(clip)
  const even = [0, length].map((time): Keyframe<unknown> => ({ time, value: clipAudioOf(clip).volume }))
  const xOf = ({ time }: { time: number }) => (time / length) * 100
  return (drawn.length > 0 ? drawn : even).flatMap((keyframe, i, keyframes) => {
    const y = heightOf(keyframe.value)
    const next = keyframe.easing === 'hold' && keyframes[i + 1]
    return [{ x: xOf(keyframe), y }, ...(next ? [{ x: xOf(next), y }] : [])]
  })
}

export function EnvelopeShape({ clip }: { clip: TimelineClip }) {
  const points = envelopePoints(clip)
  const line = points.map(({ x, y }) => `${x},${y}`).join(' ')
  return (
    <svg
      aria-hidden="true"
      viewBox="0 0 100 100"
      preserveAspectRatio="none"
      className="pointer-events-none absolute inset-0 size-full overflow-visible"
    >
      <polygon points={`${line} ${points.at(-1)!.x},100 ${points[0]!.x},100`} className="fill-success/15" />
      <polyline
        points={line}
        vectorEffect="non-scaling-stroke"
        className="fill-none stroke-success/80"
        strokeWidth="2"
      />
    </svg>
  )
}

/** Drag the dots of the volume; a right click or Entf takes one away. */
export function VolumeEnvelopeEditor({ clip, locked }: { clip: TimelineClip; locked: boolean }) {
  const { editor, timeAt } = useStage()
  const [dragged, setDragged] = useState<number | null>(null)
  const keyframes = (!locked && clip.keyframes?.volume) || []

  const press = (index: number) => (event: React.PointerEvent<HTMLElement>) => {
    event.stopPropagation()
    const box = event.currentTarget.parentElement?.getBoundingClientRect()
    if (!box || event.button !== 0) return
    const edits = new EditTransaction(editor)
    const points = () => findClip(editor.getState().tracks, clip.id)?.clip.keyframes?.volume ?? []
    let held = keyframes[index]!
    setDragged(index)
    followPointer(event, {
      edits,
      move({ clientX, clientY }) {
        edits.begin()
        const now = heldIndex(points(), held, index)
        editor.dispatch({
          type: 'UPDATE_AUDIO_KEYFRAME',
          payload: {
            clipId: clip.id,
            property: 'volume',
            index: now,
            time: clamp(timeAt(clientX) - clip.start, 0, clip.duration),
            value: Math.round(clamp((1 - (clientY - box.top) / box.height) * 200, 0, 200)),
          },
        })
        held = points()[now] ?? held
      },
      leave: () => setDragged(null),
    })
  }

  const remove = (index: number) => () =>
    editor.dispatch(actionWith('DELETE_AUDIO_KEYFRAME', { clipId: clip.id, property: 'volume', index }))

  return (
    <div className="pointer-events-none absolute inset-0">
      <EnvelopeShape clip={clip} />
      {keyframes.map(
        ({ time, value }, index) =>
          isInClip(clip, { time }) && (
            <PlainButton
              key={index}
              aria-label={`Lautstärke ${value} % bei ${withComma(time, 2)} s`}
              title={`${value} %`}
              onPointerDown={press(index)}
              onDoubleClick={(event) => event.stopPropagation()}
              onContextMenu={alone(remove(index))}
              {...goesByKey(remove(index))}
              style={{ left: `${(time / (clip.duration || 1)) * 100}%`, top: `${heightOf(value)}%` }}
              className={`pointer-events-auto absolute z-[11] -translate-1/2 cursor-grab rounded-full bg-success ring-1 ring-surface ${dragged === index ? 'size-2.5 brightness-125' : 'size-2'}`}
            />
          ),
      )}
    </div>
  )
}
