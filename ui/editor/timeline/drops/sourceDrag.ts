import { clipUnder } from '../clipPress'
import type { Stage } from '../stage'
import { PANCAKE_TYPE, type PancakeSourcePayload } from './laneDrop'

/** Lets a clip of the secondary timeline be carried into the main one. */
export function startSourceDrag(stage: Stage, event: DragEvent) {
  const found = clipUnder(stage, event.target)
  if (!found || !stage.secondary || !stage.compositionId || !event.dataTransfer) return
  const { clip, track, element } = found
  const payload: PancakeSourcePayload = {
    pancakeSource: true,
    sourceCompId: stage.compositionId,
    sourceClipId: clip.id,
    sourceTrackId: track.id,
    clipType: clip.type,
    clipDuration: clip.duration,
  }
  event.dataTransfer.setData(PANCAKE_TYPE, JSON.stringify(payload))
  event.dataTransfer.effectAllowed = 'copy'
  event.dataTransfer.setDragImage(element, 20, 15)
}
