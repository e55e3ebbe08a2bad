import type { EditorState, TimelineClip } from '@/common/project'
import { updateClipById } from '../ops/find'

/** Puts a value of the payload into a field of a clip; it has the field's name, unless another one is given. */
export const putting =
  <Field extends keyof TimelineClip, Name extends string = Field>(
    field: Field,
    name = field as string as Name,
  ) =>
  (state: EditorState, payload: { clipId: string } & Record<Name, TimelineClip[Field]>) =>
    updateClipById(state, payload.clipId, { [field]: payload[name] })

export const flipping =
  (field: 'disabled' | 'shy' | 'guideLayer' | 'continuouslyRasterize') =>
  (state: EditorState, { clipId }: { clipId: string }) =>
    updateClipById(state, clipId, (clip) => ({ ...clip, [field]: !clip[field] }))
