/*
 * Lays the chosen media into the sequence as one batch edit, with the order, placement, transition
 * and overlap picked here. The store only says which media were chosen; what they are now is
 * looked up in the editor's state by id. After the edit the state is read once more, to tell of
 * films too short for the distance of the markers and to bring the selected clip into view. Then
 * onPlaced is called, and the dialog closes.
 */
import { useState } from 'react'
import { counted } from '@/common/basics'
import { actionWith } from '@/common/editing'
import { findClip, listedMedia, mediumOf } from '@/common/project'
import { shallowEqual } from '@/common/store'
import type { DialogProps } from '@/ui/editor/features'
import { useEditor, useEditorSelector, useStoreSelector } from '@/ui/editor/state'
import { ChoiceRow, inputClass, LabeledRow, Modal, NumberInput, SelectField, Toggle } from '@/ui/shell/kit'
import { globalToast } from '@/ui/shell/toast'
import { chosenMedia } from './chosenMedia'
import { estimatedLength, inSequenceOrder, SEQUENCE_ORDERS, shorterThanBeat } from './rules'

const PLACEMENTS = [
  { value: 'sequential', label: 'Sequentially' },
  { value: 'atPlayhead', label: 'At Playhead' },
  { value: 'atMarkers', label: 'At Unnumbered Markers' },
] as const
const TRANSITIONS = [
  { value: 'none', label: 'Keine' },
  { value: 'crossDissolve', label: 'Cross Dissolve' },
  { value: 'dip', label: 'Dip to Black' },
] as const

export function AutomateToSequenceDialog({ onClose }: DialogProps) {
  const { apply, getState, zoom } = useEditor()
  const { items: chosen, onPlaced } = useStoreSelector(chosenMedia)
  // Somebody else may have deleted one, or given it another file.
  const items = useEditorSelector(
    ({ media }) => chosen.flatMap(({ id }) => mediumOf({ mediaId: id }, listedMedia(media)) ?? []),
    shallowEqual,
  )
  const [order, setOrder] = useState('selection')
  const [placement, setPlacement] = useState<(typeof PLACEMENTS)[number]['value']>('sequential')
  const [transition, setTransition] = useState<(typeof TRANSITIONS)[number]['value']>('none')
  // The full length across a cut, in seconds: 0.5 here reaches the action as 0.25.
  const [length, setLength] = useState(0.5)
  const [overlap, setOverlap] = useState(0)
  const [ignoreAudio, setIgnoreAudio] = useState(false)
  // Serves the count and the estimated duration in the subtitle alone. The action gets all items
  // together with the ignoreAudio flag, so of three films and two sounds the subtitle counts 3
  // while 5 are handed over.
  const laid = items.filter(({ type }) => !(ignoreAudio && type === 'audio'))
  const confirm = () => {
    apply([
      actionWith('ADD_CLIPS_BATCH', {
        mediaItems: inSequenceOrder(getState(), items, order),
        placement,
        transition,
        clipOverlap: overlap,
        ignoreAudio,
        // Each side of a cut plays its half.
        transitionDuration: length / 2,
      }),
    ])
    // Asks for the state again, since the one from before the edit holds neither the new clips nor
    // the selection that the edit left.
    const { tracks, selectedClipId } = getState()
    // Only markers set a distance that a film can fall short of; for the other placements 0 keeps
    // the message away.
    const short = placement === 'atMarkers' ? shorterThanBeat(getState()) : 0
    if (short > 0)
      globalToast.info(
        `${counted(short, 'Film ist', 'Filme sind')} kürzer als der Abstand der Marker: Dahinter bleibt das Bild schwarz.`,
      )
    // Goes by the selection after the edit. If no clip is found for it, the view stays where it
    // is.
    const first = findClip(tracks, selectedClipId)?.clip
    if (first) zoom.bringIntoView(first.start)
    onPlaced?.()
    onClose()
  }
  // Called as a function and not rendered as a component: a component defined anew in each render
  // would be mounted anew, and the field would lose its focus while one types. Number('') is 0 and
  // unreadable text is NaN, and both fall back to min, so clearing the transition field gives 0.1
  // s and not a transition without length.
  const number = (
    label: string,
    value: number,
    [min, max]: [number, number],
    change: (value: number) => void,
  ) => (
    <NumberInput
      aria-label={label}
      {...{ min, max, step: 0.1, value }}
      onChange={(event) => change(Number(event.target.value) || min)}
      className={`${inputClass({ size: 'sm', fullWidth: false })} w-20`}
    />
  )
  return (
    <Modal
      title="Automate to Sequence"
      subtitle={`${counted(laid.length, 'clip', 'clips')} · Estimated duration: ${estimatedLength(getState(), laid, overlap)}`}
      size="lg"
      onClose={onClose}
      onConfirm={confirm}
    >
      <ChoiceRow label="Ordering" fullWidth value={order} options={SEQUENCE_ORDERS} onChange={setOrder} />
      <ChoiceRow label="Placement" fullWidth value={placement} options={PLACEMENTS} onChange={setPlacement} />
      <LabeledRow label="Transition">
        <SelectField
          aria-label="Transition"
          value={transition}
          options={TRANSITIONS}
          onChange={({ target }) => setTransition(target.value as typeof transition)}
        />
        {transition !== 'none' && number('Transition (seconds)', length, [0.1, 5], setLength)}
      </LabeledRow>
      <LabeledRow label="Clip Overlap (seconds)">
        {number('Clip Overlap (seconds)', overlap, [0, 10], setOverlap)}
      </LabeledRow>
      <Toggle label="Ignore Audio" checked={ignoreAudio} onChange={setIgnoreAudio} />
    </Modal>
  )
}
