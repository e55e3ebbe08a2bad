import { type DragEvent, useState } from 'react'
import { jsonOrNull } from '@/common/basics'
import { findClip } from '@/common/project'
import { useEditor } from '@/ui/editor/state'
import { Icon, PlainButton, whileHeld } from '@/ui/shell/kit'
import { LinkDialog } from './LinkDialog'
import { linkExpression, type PickedProperty } from './links'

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
    if (!findClip(getState().tracks, read.clipId)) return
    const expression = linkExpression(reader, read)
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
