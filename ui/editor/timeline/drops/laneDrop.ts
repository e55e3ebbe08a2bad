import { mayFail } from '@/common/basics'
import { isStabilizer, takesEffect } from '@/common/editing/effects'
import { chosenWith } from '@/ui/editor/commands'
import { applyEffectToClips, EFFECT_DRAG_KEY, NO_EFFECT_PICTURE, openStabilizer } from '@/ui/editor/effects'
import { featuresWith } from '@/ui/editor/features'
import { addInSight, askFormat, ownStickerClip, stickerClipActions } from '@/ui/editor/media'
import { globalToast } from '@/ui/shell/toast'
import type { Stage } from '../stage'
import { draggedMedia } from './draggedMedium'
import { placeInARow, snappedDropTime } from './placeMedia'
import { readSticker } from './stickerClip'

export const PANCAKE_TYPE = 'application/pancake-source'

/** A clip dragged out of the secondary timeline. */
export interface PancakeSourcePayload {
  pancakeSource: true
  sourceCompId: string
  sourceClipId: string
  sourceTrackId: string
  clipType: string
  clipDuration: number
}

/** Answers whether the drop was its own. */
type DropHandler = (drop: { stage: Stage; data: DataTransfer; trackId: string; time: number }) => boolean

const dropFromSourceTimeline: DropHandler = ({ stage, data, trackId, time }) => {
  const text = data.getData(PANCAKE_TYPE)
  if (!text) return false
  mayFail('[Track] Failed to parse pancake source data:', () => {
    const { sourceCompId, sourceClipId, sourceTrackId }: PancakeSourcePayload = JSON.parse(text)
    const { editMode, tracks } = stage.editor.getState()
    const isInsert = editMode === 'insert'
    stage.editor.dispatch({
      type: isInsert ? 'PANCAKE_INSERT_CLIP' : 'PANCAKE_OVERWRITE_CLIP',
      payload: { sourceCompId, sourceClipId, sourceTrackId, targetTrackId: trackId, targetTime: time },
    })
    if (stage.editor.getState().tracks === tracks)
      globalToast.info('Auf dieser Spur wäre der Clip nicht zu sehen oder zu hören.')
  })
  return true
}

const dropSticker: DropHandler = ({ stage: { editor }, data, time }) => {
  const sticker = data.getData('mediaType') === 'sticker' ? readSticker(data.getData('stickerData')) : null
  if (!sticker) return false
  const state = editor.getState()
  const start = snappedDropTime(time, state.snapping, state.fps)
  addInSight(editor, stickerClipActions(state, ownStickerClip(sticker), start))
  return true
}

const dropEffect: DropHandler = ({ stage, data, trackId, time }) => {
  const effectId = data.getData(EFFECT_DRAG_KEY)
  if (!effectId) return false
  const clip = stage
    .tracks()
    .find(({ id }) => id === trackId)
    ?.clips.find(({ start, duration }) => time >= start && time < start + duration)
  if (!clip) globalToast.info('Zieh den Effekt auf einen Clip.')
  else if (!takesEffect(clip, effectId)) globalToast.info(NO_EFFECT_PICTURE)
  else if (isStabilizer(effectId)) openStabilizer(stage.editor, clip.id)
  else {
    const meant = chosenWith(stage.editor.getState(), clip, (one) => takesEffect(one, effectId))
    const clipIds = meant.map((one) => one.clip.id)
    applyEffectToClips(stage.editor, clipIds, effectId)
  }
  return true
}

const dropMedia: DropHandler = ({ stage, data, trackId, time }) => {
  const { editor } = stage
  const state = editor.getState()
  const items = draggedMedia(state, data)
  const [media] = items
  if (!media) {
    console.warn('[TimelinePanel] Media item not found:', data.getData('mediaId'))
    return false
  }
  editor.inOneStep(() => {
    const start = snappedDropTime(time, state.snapping, state.fps)
    if (!placeInARow(editor, items, trackId, start)) return globalToast.info('Auf Audiospuren passt nur Ton.')
    askFormat(state, items)
  })
  return true
}

const dropOfFeature: DropHandler = ({ stage: { editor }, data, trackId, time }) => {
  const { snapping, fps } = editor.getState()
  const drop = { editor, data, trackId, time: snappedDropTime(time, snapping, fps) }
  return featuresWith('dropOnLane').some((feature) => feature.dropOnLane(drop))
}

/** The first that knows the dragged thing takes the drop. */
const HANDLERS: DropHandler[] = [dropFromSourceTimeline, dropSticker, dropEffect, dropOfFeature, dropMedia]

export function dropOnLane(stage: Stage, data: DataTransfer, trackId: string, time: number) {
  HANDLERS.some((handle) => handle({ stage, data, trackId, time: Math.max(0, time) }))
}
