import type { DragEvent } from 'react'
import type { MediaItem } from '@/common/project'

const KEY = 'mediaId'
const TOGETHER = 'mediaIds'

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

/** Whoever drags one of several chosen media means all of them. */
export function dragTogether({ dataTransfer }: DragEvent, chosen: readonly string[]) {
  if (chosen.length > 1 && chosen.includes(dataTransfer.getData(KEY)))
    dataTransfer.setData(TOGETHER, chosen.join(' '))
}

export const readDraggedMedia = ({ dataTransfer }: DragEvent): string[] =>
  (dataTransfer.getData(TOGETHER) || dataTransfer.getData(KEY)).split(' ').filter(Boolean)
