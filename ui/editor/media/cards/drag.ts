import type { DragEvent } from 'react'
import type { MediaItem } from '@/common/project'

const KEY = 'mediaId'

/** Lets a card or a row be dropped on a bin, the timeline or wherever else a medium is taken. */
export function startMediaDrag(event: DragEvent, { id }: MediaItem, range?: { from: number; to: number }) {
  event.dataTransfer.setData(KEY, id)
  // Seconds of the medium; only the timeline reads them.
  if (range) event.dataTransfer.setData('mediaRange', `${range.from} ${range.to}`)
  event.dataTransfer.effectAllowed = 'copyMove'
}

/** While dragging only the names of the data can be read, in lower case. */
export const hasDraggedMedium = ({ dataTransfer }: DragEvent) =>
  dataTransfer.types.includes(KEY.toLowerCase())

export const readDraggedMedium = ({ dataTransfer }: DragEvent) => dataTransfer.getData(KEY)
