import type { DragEvent } from 'react'
import type { ClipExpression, EditorState } from '@/common/project'
import { useEditor } from '@/ui/editor/state'
import { Icon } from '@/ui/shell/kit'

const DATA_TYPE = 'application/x-pickwhip'

interface PickedProperty {
  clipId: string
  propName: string
  label?: string
}

const clipOf = (state: EditorState, id: string) =>
  state.tracks.flatMap(({ clips }) => clips).find((clip) => clip.id === id)

/** Code that reads a property. The layer's name is written as text, whatever characters it holds. */
export function linkExpression(
  reader: PickedProperty,
  read: PickedProperty,
  layerName: string,
): ClipExpression {
  const path = `.transform.${read.propName}.value`
  const code =
    reader.clipId === read.clipId ? `thisLayer${path}` : `thisComp.layer(${JSON.stringify(layerName)})${path}`
  return { type: 'custom', params: { __customCode: code } }
}

function readDropped(event: DragEvent): PickedProperty | null {
  try {
    const picked = JSON.parse(event.dataTransfer.getData(DATA_TYPE)) as PickedProperty
    return typeof picked?.clipId === 'string' && typeof picked.propName === 'string' ? picked : null
  } catch {
    return null
  }
}

/** Drag it onto the handle of another property: this one then follows that one. */
export function PickWhip(own: PickedProperty) {
  const { dispatch, getState } = useEditor()
  const drop = (event: DragEvent) => {
    const reader = readDropped(event)
    if (!reader || (reader.clipId === own.clipId && reader.propName === own.propName)) return
    event.preventDefault()
    const state = getState()
    const clip = clipOf(state, reader.clipId)
    const read = clipOf(state, own.clipId)
    if (!clip || !read) return
    const expressions = {
      ...clip.props?.expressions,
      [reader.propName]: linkExpression(reader, own, read.title || read.name || read.id),
    }
    dispatch({ type: 'UPDATE_CLIP_PROPS', payload: { clipId: clip.id, props: { expressions } } })
  }
  return (
    <button
      type="button"
      draggable
      title="Pick whip — drag to another property to link via expression"
      aria-label="Pick whip"
      onDragStart={(event) => {
        event.dataTransfer.setData(DATA_TYPE, JSON.stringify(own))
        event.dataTransfer.effectAllowed = 'link'
      }}
      onDragOver={(event) => {
        if (event.dataTransfer.types.includes(DATA_TYPE)) event.preventDefault()
      }}
      onDrop={drop}
      className="flex size-5 cursor-grab items-center justify-center rounded text-muted opacity-0 transition-opacity hover:text-text focus-visible:opacity-100 group-hover/row:opacity-100"
    >
      <Icon name="link" size={12} />
    </button>
  )
}
