import type { EditorState, TimelineClip } from '@/common/project'
import { updateClipById } from '../ops/find'
import { withoutHeld } from '../ops/locks'
import { step } from '../reducer/definition'

export interface OfClip {
  clipId: string
}

type ClipChange<More> = (clip: TimelineClip, payload: OfClip & More, state: EditorState) => TimelineClip

/** Changes the clip that the payload names. */
export const onClip =
  <More>(change: ClipChange<More>) =>
  (state: EditorState, payload: OfClip & More) =>
    updateClipById(state, payload.clipId, (clip) => change(clip, payload, state))

export const clipStep = <More>(change: ClipChange<More>, label?: string) => step(onClip(change), label)

/** Changes one clip, or all that the payload names but for locked ones. */
export const onAll =
  <More>(change: (state: EditorState, clipIds: readonly string[], payload: More) => EditorState) =>
  (state: EditorState, payload: More & Partial<OfClip> & { clipIds?: readonly string[] }) =>
    change(state, withoutHeld(state, payload.clipIds ?? [payload.clipId!]), payload)

/** Puts a value of the payload into a field of a clip; it has the field's name, unless another one is given. */
export const putting =
  <Field extends keyof TimelineClip, Name extends string = Field>(
    field: Field,
    name = field as string as Name,
  ) =>
  (state: EditorState, payload: OfClip & Record<Name, TimelineClip[Field]>) =>
    updateClipById(state, payload.clipId, (clip) =>
      (clip[field] ?? null) === payload[name] ? clip : { ...clip, [field]: payload[name] },
    )

export const flipping = (field: 'disabled' | 'shy' | 'continuouslyRasterize') =>
  onClip((clip) => ({ ...clip, [field]: !clip[field] }))
