import { memo, useMemo, useRef } from 'react'
import {
  type CutPoint,
  clipKind,
  findCutPoints,
  type TimelineClip,
  type TimelineTrack,
  transitionAtCut,
} from '@/common/project'
import { removeTransitionActions } from '@/common/sfx'
import { keyOf } from '@/ui/settings'
import { alone, cx, goesByKey, Icon, menuItem, PlainButton, STILL_PX, useContextMenu } from '@/ui/shell/kit'
import { pressEdgeUnder } from '../clipPress'
import type { ViewWindow } from '../geometry'
import { useStage } from '../stage'
import { throughEdits } from './throughEdits'

/** Too narrow for a mark on the cut beside it. */
const MIN_CLIP_PX = 24

/** Titles, shapes and plain colours have none. */
const hasPlaceForTransitions = (clip: TimelineClip) => clipKind(clip)?.tabs.includes('animation')

interface Props {
  track: TimelineTrack
  pxPerSec: number
  view: ViewWindow
}

const inView = (time: number, pxPerSec: number, view: ViewWindow) =>
  time * pxPerSec >= view.left && time * pxPerSec <= view.right

const Marks = ({ track, pxPerSec, view }: Props) => (
  <>
    {throughEdits(track.clips, (time) => inView(time, pxPerSec, view)).map(([left, right]) => (
      <ThroughEditMark key={right.id} track={track} left={left} right={right} pxPerSec={pxPerSec} />
    ))}
    {track.type === 'video' && <TransitionMarks track={track} pxPerSec={pxPerSec} view={view} />}
  </>
)

interface ThroughEditProps {
  track: TimelineTrack
  left: TimelineClip
  right: TimelineClip
  pxPerSec: number
}

function ThroughEditMark({ track, left, right, pxPerSec }: ThroughEditProps) {
  const stage = useStage()
  const { editor } = stage
  const heal = () =>
    editor.dispatch({
      type: 'HEAL_THROUGH_EDIT',
      payload: { trackId: track.id, leftClipId: left.id, rightClipId: right.id },
    })
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: "Clips verbinden" in the menus does the same by keys
    <span
      title="Durchgehender Schnitt — Doppelklick zum Verbinden"
      onPointerDown={alone((event) => {
        if (event.button === 0) pressEdgeUnder(stage, event.nativeEvent)
      })}
      onDoubleClick={alone(heal)}
      onContextMenu={alone(heal)}
      style={{ left: right.start * pxPerSec - 3 }}
      className="group/through absolute inset-y-1 z-[3] flex w-1.5 cursor-pointer justify-center"
    >
      <span className="h-full border-l border-dashed border-warning group-hover/through:border-l-3" />
    </span>
  )
}

function TransitionMarks({ track, pxPerSec, view }: Props) {
  const stage = useStage()
  const { editor } = stage
  const pressedAt = useRef(0)
  const cuts = useMemo(() => {
    const clips = new Map(track.clips.map((clip) => [clip.id, clip]))
    return findCutPoints([track]).flatMap((cut) => {
      const sides = [clips.get(cut.toClipId)!, clips.get(cut.fromClipId)!]
      const place = sides.find(hasPlaceForTransitions)
      // One that is there already can still be taken away.
      if (!place && !transitionAtCut([track], cut)) return []
      const shorter = Math.min(...sides.map(({ duration }) => duration))
      // Its transition is chosen with the settings of that clip.
      return [{ ...cut, shorter, placeId: place?.id ?? cut.toClipId }]
    })
  }, [track])
  const edit = (cut: (typeof cuts)[number]) => {
    editor.dispatch({ type: 'SELECT_CLIP', payload: cut.placeId })
    editor.setRightPanelTab('inspector')
    editor.setInspectorRequest({
      category: 'animation',
      tab: 'uebergang',
      cutId: cut.id,
      nonce: Date.now(),
    })
  }
  const remove = (cut: CutPoint) =>
    editor.apply(removeTransitionActions(editor.getState(), cut), { label: 'Übergang entfernen' })
  const { open, menu } = useContextMenu(
    (cut: (typeof cuts)[number]) => {
      const hasTransition = transitionAtCut([track], cut)
      return [
        menuItem(hasTransition ? 'Übergang ändern' : 'Übergang hinzufügen', 'transitions', () => edit(cut)),
        hasTransition && {
          label: 'Übergang entfernen',
          icon: 'delete',
          danger: true,
          hint: keyOf('edit.delete'),
          onSelect: () => remove(cut),
        },
      ]
    },
    { label: 'Übergang' },
  )
  const marks = cuts
    .filter((cut) => cut.shorter * pxPerSec >= MIN_CLIP_PX && inView(cut.time, pxPerSec, view))
    .map((cut) => {
      const transition = transitionAtCut([track], cut)
      const name = transition && (transition.name || transition.type)
      return (
        <PlainButton
          key={cut.id}
          data-cut-mark
          title={name ? `Übergang: ${name}` : 'Übergang hinzufügen'}
          aria-label={name ? `Übergang ${name} bearbeiten` : 'Übergang hinzufügen'}
          {...(name && goesByKey(() => remove(cut)))}
          style={{ left: cut.time * pxPerSec - 7 }}
          onPointerDown={alone((event) => {
            pressedAt.current = event.clientX
            if (event.button === 0) pressEdgeUnder(stage, event.nativeEvent)
          })}
          onDoubleClick={(event) => event.stopPropagation()}
          onClick={alone((event) => {
            // The cut was dragged, not asked for its transition.
            if (event.detail > 0 && Math.abs(event.clientX - pressedAt.current) > STILL_PX) return
            edit(cut)
          })}
          onContextMenu={alone((event) => open(event, cut))}
          className={cx(
            'absolute top-1/2 z-[4] flex size-3.5 -translate-y-1/2 items-center justify-center rounded-sm',
            name
              ? 'bg-accent text-on-accent'
              : 'bg-inverse-surface text-inverse-text opacity-60 hover:opacity-100 focus-visible:opacity-100',
          )}
        >
          <Icon name="transitions" size={11} />
        </PlainButton>
      )
    })
  return (
    <>
      {marks}
      {menu}
    </>
  )
}

export const CutMarks = memo(Marks)
