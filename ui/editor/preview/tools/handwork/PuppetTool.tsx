/*
 * Bends a clip's picture with pins that can be set, chosen, dragged, nudged by keys, animated and
 * removed. A press takes the nearest pin or adds one, and a ref keeps which pin is dragged and how
 * far beside it the hand went down. Drags and arrow keys both end in `place`, which moves a still
 * pin or writes a keyframe. Pins as they stand at the current time serve for drawing and hitting,
 * while `place` and the mesh start from the stored ones.
 */
import { useState } from 'react'
import type { Gesture } from '@/common/editing'
import { findClip, type Point, type PuppetPin } from '@/common/project'
import { useEditor } from '@/ui/editor/state'
import { FEWEST_PINS, puppetMesh, puppetPinsAtTime, restPlaceAt } from '@/ui/render/geometry'
import { ARROWS, cx, IconButton, SegmentedControl, Slider } from '@/ui/shell/kit'
import { useKept } from '@/ui/shell/store'
import { useEditDrag } from '../useEditDrag'
import { isRemoving } from '../useToolKeys'
import { HandSurface, type HandToolProps, iconOptions, useWorkedClip, type WorkedClip } from './HandTool'

const TYPES = [
  { value: 'deform', icon: 'push_pin', title: 'Ziehen: nimmt das Bild an dieser Stelle mit' },
  { value: 'bend', icon: 'rotate_right', title: 'Drehen: dreht das Bild um diese Stelle' },
  { value: 'starch', icon: 'anchor', title: 'Versteifen: hält das Bild um diese Stelle in Form' },
  { value: 'overlap', icon: 'flip_to_front', title: 'Nach vorn: liegt oben, wo sich das Bild überdeckt' },
] as const satisfies readonly { value: PuppetPin['type']; icon: string; title: string }[]

/** Percent of the picture; a press so near to a pin takes it. */
const REACH = 3
/** Percent of the picture for each arrow key. */
const STEP = 0.5

/** Bends a picture by pins that hold its places. */
export function PuppetTool(props: HandToolProps) {
  const worked = useWorkedClip('puppet', props)
  return worked ? <PuppetSurface key={worked.clip.id} {...props} {...worked} /> : null
}

/**
 * Less than half a frame either way counts as the same time: at 25 fps a key 0.01 s away matches,
 * one 0.03 s away does not.
 */
const isAt = (time: number, fps: number) => (key: { time: number }) => Math.abs(key.time - time) < 0.5 / fps

function PuppetSurface({ clip, space, canvas, scale, pan }: HandToolProps & WorkedClip) {
  const { beginGesture, dispatch, getState } = useEditor()
  const { drag, ends } = useEditDrag<{ pinId: string; edit: Gesture; beside: Point }>()
  const [type, setType] = useKept<PuppetPin['type']>('puppet pin', 'deform')
  const [selectedId, select] = useState<string | null>(null)
  const time = clip.timelineClipTime
  const stored = clip.puppetPins ?? []
  const pins = puppetPinsAtTime(stored, time)
  const selected = pins.find(({ id }) => id === selectedId)
  const { fps } = getState()
  const keyNow = selected?.keyframes?.find(isAt(time, fps))

  const change = (pinId: string, updates: Partial<PuppetPin>) =>
    dispatch({ type: 'UPDATE_PUPPET_PIN', payload: { clipId: clip.id, pinId, updates } })
  // A pin with keyframes gets its place written at the current time: keys at 0 and 2 s become 0, 1
  // and 2 when it is moved at 1 s. An empty list counts as no keyframes.
  function place(pinId: string, { x, y }: Point) {
    const { keyframes } = stored.find(({ id }) => id === pinId) ?? {}
    if (!keyframes?.length)
      return dispatch({ type: 'MOVE_PUPPET_PIN', payload: { clipId: clip.id, pinId, x, y } })
    // A drag comes here on every move; without the filter each would leave another key on the same
    // frame.
    const others = keyframes.filter((key) => !isAt(time, fps)(key))
    change(pinId, { x, y, keyframes: [...others, { time, x, y }].toSorted((a, b) => a.time - b.time) })
  }

  function press(place: Point) {
    const at = space.toPicture(place)
    const distance = ({ x, y }: Point) => Math.hypot(x - at.x, y - at.y)
    const nearest = pins.toSorted((a, b) => distance(a) - distance(b))[0]
    // A pin at 50, 50 is taken by a press at 52, 52, about 2.8 away, but not at 53, 52, about 3.6
    // away. This comes before `isSeen` is asked, so a pin can also be taken from a place that is
    // not seen.
    if (nearest && distance(nearest) <= REACH) {
      select(nearest.id)
      setType(nearest.type)
      // Keeps the pin from jumping under the pointer: pressed 1 to the left of it, it stays 1 to
      // the right all the way.
      const beside = { x: nearest.x - at.x, y: nearest.y - at.y }
      drag.current = { pinId: nearest.id, edit: beginGesture('Nadel'), beside }
      return
    }
    if (!space.isSeen(at)) return select(null)
    // The press lands on the picture as already bent, so the mesh is asked which place of the
    // unbent picture lies there. It counts in percent, hence 100 by 100. Without a mesh or an
    // answer the pressed place serves as its own rest place.
    const mesh = puppetMesh(stored, { width: 100, height: 100, density: clip.meshDensity, time })
    const rest = (mesh && restPlaceAt(mesh, at)) ?? at
    const pin = { ...at, type, restX: rest.x, restY: rest.y }
    dispatch({ type: 'ADD_PUPPET_PIN', payload: { clipId: clip.id, pin } })
    // The payload has no id, so the new pin is read back from the state after the dispatch, as the
    // last of the list; `clip` still holds the old pins here.
    select(findClip(getState().tracks, clip.id)?.clip.puppetPins?.at(-1)?.id ?? null)
  }
  function move(to: Point) {
    if (!drag.current) return
    const { pinId, beside } = drag.current
    const { x, y } = space.toPicture(to)
    place(pinId, { x: x + beside.x, y: y + beside.y })
  }
  function remove() {
    if (!selected) return
    dispatch({ type: 'REMOVE_PUPPET_PIN', payload: { clipId: clip.id, pinId: selected.id } })
    select(null)
  }
  // Writes the current place along with the keys, so a pin that loses its last key stays where it
  // is seen now.
  function toggleKey() {
    if (!selected) return
    const { keyframes = [], x, y } = selected
    const others = keyframes.filter((key) => key !== keyNow)
    change(selected.id, { x, y, keyframes: keyNow ? others : [...others, { time, x, y }] })
  }
  // Answers whether the key was used; a removing key counts as used even with no pin selected.
  function onKey(event: KeyboardEvent) {
    const arrow = ARROWS[event.key]
    if (isRemoving(event)) remove()
    else if (selected && arrow)
      place(selected.id, { x: selected.x + arrow.x * STEP, y: selected.y + arrow.y * STEP })
    else return false
    return true
  }

  const missing = FEWEST_PINS - stored.length
  return (
    <HandSurface
      {...{ canvas, scale, pan, onKey }}
      testId="puppet-tool"
      className="cursor-crosshair"
      hint={missing > 0 ? `Setze ${missing === 1 ? 'noch eine Nadel' : `noch ${missing} Nadeln`}` : null}
      onPress={press}
      onMove={move}
      {...ends}
      controls={
        <>
          <SegmentedControl
            ariaLabel="Art der Nadel"
            value={selected?.type ?? type}
            options={iconOptions(TYPES)}
            onChange={(next) => {
              setType(next)
              if (selected) change(selected.id, { type: next })
            }}
          />
          <IconButton
            active={Boolean(selected?.keyframes?.length)}
            disabled={!selected}
            title={keyNow ? 'Keyframe der Nadel entfernen' : 'Keyframe der Nadel setzen'}
            onClick={toggleKey}
          >
            <span className={cx('size-2 rotate-45 border border-current', keyNow && 'bg-current')} />
          </IconButton>
          <IconButton icon="delete" disabled={!selected} title="Nadel entfernen" onClick={remove} />
        </>
      }
      settings={
        selected?.type === 'bend' && (
          <Slider
            layout="inline"
            label="Winkel"
            min={-180}
            max={180}
            value={selected.angle ?? 0}
            onChange={(angle) => change(selected.id, { angle })}
            valueSlot={<span className="w-9 text-right tabular-nums">{selected.angle ?? 0}°</span>}
          />
        )
      }
    >
      {pins.map((pin) => {
        const { x, y } = space.toCanvas(pin)
        const isSelected = pin.id === selectedId
        return (
          <g key={pin.id} data-pin={pin.type} transform={`translate(${x} ${y}) scale(${1 / scale})`}>
            <circle r={isSelected ? 8 : 6} className="fill-black/50 stroke-white" strokeWidth={1.5} />
            <circle r={3.5} className={isSelected ? 'fill-accent' : 'fill-white'} />
          </g>
        )
      })}
    </HandSurface>
  )
}
