import { canCutAt, clipEnd, type FoundClip, type TimelineClip, type TimelineTrack } from '@/common/project'
import { globalToast } from '@/ui/shell/toast'
import { startClipDrag } from './clipDrag'
import { type ClipZone, type DragMode, type PressResult, pressResult } from './gestures/press'
import { clipAfter, clipBefore } from './gestures/roll'
import { hasSlipRoom } from './gestures/slip'
import { stretchIn } from './gestures/source'
import { dragPlayhead } from './playheadScrub'
import { followPointer } from './pointerDrag'
import { findClip, selectAlong } from './selection'
import type { Stage } from './stage'

const NO_SLIP_ROOM =
  'Kein Quellenspielraum zum Slippen. Trimme zuerst eine Clipkante, um Spielraum zu schaffen.'

const isLocked = (clip: TimelineClip, track: TimelineTrack) => track.locked || clip.locked === true

const EDGE_PX = 8

/** The edges of a clip are its outermost pixels, less on a narrow one so that its body stays reachable. */
export function zoneAt({ left, right }: Pick<DOMRect, 'left' | 'right'>, x: number): ClipZone {
  const reach = Math.min(EDGE_PX, (right - left) * 0.3)
  return x < left + reach ? 'start' : x > right - reach ? 'end' : 'body'
}

export function clipUnder(stage: Stage, target: EventTarget | null) {
  const element = (target as Element | null)?.closest?.<HTMLElement>('[data-clip-id]')
  const found = element && findClip(stage.tracks(), element.dataset.clipId)
  return found ? { ...found, element } : null
}

/** Selects at the press; a clip of a larger selection keeps it, so that all of them can be dragged. */
function selectAtPress(stage: Stage, event: PointerEvent, clip: TimelineClip): () => void {
  const { selectedClipIds } = stage.editor.getState()
  const plain = !event.ctrlKey && !event.metaKey && !event.shiftKey
  const select = () => stage.operations.onClipSelect(clip.id, event)
  if (plain && selectedClipIds.length > 1 && selectedClipIds.includes(clip.id)) {
    return event.button === 0 ? select : () => {}
  }
  // Also when it is selected already: its linked sound may have come since.
  select()
  return () => {}
}

function selectFrom({ editor }: Stage, track: TimelineTrack, time: number) {
  const action = selectAlong(editor.getState(), track, time)
  if (action) editor.dispatch(action)
}

const withoutDrag: Partial<Record<PressResult, (stage: Stage, pressed: FoundClip, time: number) => void>> = {
  split({ editor }, { clip }, time) {
    if (canCutAt(clip, time, editor.getState().fps)) {
      editor.dispatch({ type: 'SPLIT_ALL_AT_TIME', payload: { time } })
    }
  },
  selectForward: (stage, { clip, track }) => selectFrom(stage, track, clip.start),
  selectBackward: (stage, { clip, track }) => selectFrom(stage, track, clipEnd(clip)),
}

/** A press on a clip: selects, cuts or starts a drag, by tool and place. */
export function pressClip(stage: Stage, event: PointerEvent, target = event.target): boolean {
  const pressed = clipUnder(stage, target)
  if (!pressed) return false
  const { clip, track, element } = pressed
  // The other buttons open menus: they cut and drag nothing. The clips of the source timeline leave it by the
  // browser's own drag and drop, and a cut there would go through the film below.
  if (event.button !== 0 || stage.secondary || isLocked(clip, track)) {
    if (!track.locked) selectAtPress(stage, event, clip)
    return true
  }

  const state = stage.editor.getState()
  const box = element.getBoundingClientRect()
  const zone = zoneAt(box, event.clientX)
  const result = pressResult({
    tool: state.toolMode,
    zone,
    alt: event.altKey,
    leftHalf: event.clientX < (box.left + box.right) / 2,
    canRoll: Boolean(zone === 'start' ? clipBefore(track.clips, clip) : clipAfter(track.clips, clip)),
  })

  const act = withoutDrag[result]
  if (act) act(stage, pressed, stage.frameAt(event.clientX))
  else if (result === 'select') selectAtPress(stage, event, clip)
  else if (result === 'slip' && !hasSlipRoom(stretchIn(state, clip))) {
    globalToast.info(NO_SLIP_ROOM)
  } else {
    const onClick = selectAtPress(stage, event, clip)
    startClipDrag(stage, event, { clip, track, mode: result as DragMode, onClick })
  }
  return true
}

/** A press on the playhead means what lies under it, where that is small enough to be hidden by the line. */
export function pressMarkUnder(stage: Stage, event: PointerEvent): boolean {
  const mark = document
    .elementsFromPoint(event.clientX, event.clientY)
    .find((element) => element.matches('button[data-owns-keys], [data-cut-mark]'))
  if (!(mark instanceof HTMLElement)) return false
  const end = (hasMoved = false) => {
    // Entf is meant for it then, not for a chosen clip.
    mark.focus()
    if (!hasMoved) mark.click()
  }
  if (mark.matches('.cursor-grab, [data-cut-mark]')) {
    mark.dispatchEvent(new PointerEvent('pointerdown', event))
    followPointer(event, { move() {}, end })
  } else dragPlayhead(stage, event, end)
  return true
}

const clipElementUnder = (stage: Stage, { clientX, clientY }: PointerEvent) =>
  document
    .elementsFromPoint(clientX, clientY)
    .map((element) => element.closest('[data-clip-id]'))
    .find((element) => element && stage.area?.contains(element))

/** A click on the playhead that moved nothing, or opens a menu, was meant for the clip below. */
export function selectClipUnder(stage: Stage, event: PointerEvent) {
  const found = clipUnder(stage, clipElementUnder(stage, event) ?? null)
  if (found) selectAtPress(stage, event, found.clip)()
}

/** A press on something thin that lies over a cut; the edges of the clips there stay within reach. */
export function pressEdgeUnder(stage: Stage, event: PointerEvent): boolean {
  const clip = clipElementUnder(stage, event)
  if (!clip || zoneAt(clip.getBoundingClientRect(), event.clientX) === 'body') return false
  return pressClip(stage, event, clip)
}
