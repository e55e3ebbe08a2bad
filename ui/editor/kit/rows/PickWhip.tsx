import { type DragEvent, useState } from 'react'
import { jsonOrNull, withComma } from '@/common/basics'
import { piecesOf } from '@/common/editing'
import { hasPlace, sharedTime, type TimelineClip } from '@/common/project'
import { useEditor } from '@/ui/editor/state'
import { Button, ChoiceRow, Icon, Modal, PlainButton, whileHeld } from '@/ui/shell/kit'
import { linkableOf, linkExpression, type PickedProperty } from './links'

interface LinkDialogProps {
  own: PickedProperty
  onLink(read: PickedProperty): void
  onClose(): void
}

function longestBeside(clips: readonly TimelineClip[], ownId: string): string {
  const own = clips.find(({ id }) => id === ownId)
  const shared = (clip: TimelineClip) => (own ? sharedTime(clip, own) : 0)
  const others = clips.filter(({ id }) => id !== ownId)
  return others.toSorted((a, b) => shared(b) - shared(a))[0]?.id ?? ownId
}

/** Reaches the properties of every clip, while the inspector shows those of one. */
function LinkDialog({ own, onLink, onClose }: LinkDialogProps) {
  const { getState } = useEditor()
  const [clips] = useState(() => getState().tracks.flatMap((track) => track.clips.filter(hasPlace)))
  const [clipId, setClipId] = useState(() => longestBeside(clips, own.clipId))
  const clip = clips.find(({ id }) => id === clipId) as TimelineClip | undefined
  const properties = (clip ? linkableOf(clip) : []).filter(
    ({ value }) => clipId !== own.clipId || value !== own.propName,
  )
  const [chosen, setChosen] = useState(own.propName)
  const propName = (properties.find(({ value }) => value === chosen) ?? properties[0])?.value
  const labelOf = ({ id, title, name, type, start }: TimelineClip) =>
    `${id === own.clipId ? 'Dieser Clip' : title || name || type} (${withComma(start, 1)} s)`
  return (
    <Modal title={`${own.label ?? own.propName} verknüpfen`} icon="link" width={380} onClose={onClose}>
      <div className="flex flex-col gap-3">
        <ChoiceRow
          label="Clip"
          fullWidth
          value={clipId}
          options={clips.map((clip) => ({ value: clip.id, label: labelOf(clip) }))}
          onChange={setClipId}
        />
        <ChoiceRow
          label="Eigenschaft"
          fullWidth
          value={propName ?? ''}
          options={properties}
          onChange={setChosen}
        />
        <div className="flex justify-end gap-2">
          <Button variant="secondary" onClick={onClose}>
            Abbrechen
          </Button>
          <Button disabled={!propName} onClick={() => onLink({ clipId, propName: propName! })}>
            Verknüpfen
          </Button>
        </div>
      </div>
    </Modal>
  )
}

const DATA_TYPE = 'application/x-pickwhip'

function readDropped(event: DragEvent): PickedProperty | null {
  const picked = jsonOrNull<PickedProperty>(event.dataTransfer.getData(DATA_TYPE))
  return typeof picked?.clipId === 'string' && typeof picked.propName === 'string' ? picked : null
}

const holdLink = (event: DragEvent) => {
  if (event.dataTransfer.types.includes(DATA_TYPE)) event.preventDefault()
}

/** Drag it onto the handle of another property: this one then follows that one. A click reaches other clips. */
export function PickWhip(own: PickedProperty) {
  const { dispatch, getState } = useEditor()
  const [isOpen, setOpen] = useState(false)
  const link = (reader: PickedProperty, read: PickedProperty) => {
    if (reader.clipId === read.clipId && reader.propName === read.propName) return
    const pieces = piecesOf(getState().tracks, read.clipId).map(({ id }) => id)
    if (pieces.length === 0) return
    const expression = linkExpression(reader, read, pieces)
    const payload = { clipId: reader.clipId, propertyName: reader.propName, expression }
    dispatch({ type: 'SET_EXPRESSION', payload })
  }
  return (
    <>
      <PlainButton
        draggable
        title="Pick whip — drag to another property to link via expression"
        aria-label={`Pick whip: ${own.label ?? own.propName}`}
        onClick={() => setOpen(true)}
        onDragStart={(event) => {
          event.dataTransfer.setData(DATA_TYPE, JSON.stringify(own))
          event.dataTransfer.effectAllowed = 'link'
        }}
        {...whileHeld(holdLink)}
        onDrop={(event) => {
          const reader = readDropped(event)
          if (!reader) return
          event.preventDefault()
          link(reader, own)
        }}
        className="flex size-5 cursor-grab items-center justify-center rounded text-muted opacity-0 transition-opacity hover:text-text focus-visible:opacity-100 group-hover/row:opacity-100"
      >
        <Icon name="link" size={12} />
      </PlainButton>
      {isOpen && (
        <LinkDialog
          own={own}
          onClose={() => setOpen(false)}
          onLink={(read) => {
            setOpen(false)
            link(own, read)
          }}
        />
      )}
    </>
  )
}
