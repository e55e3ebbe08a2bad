import type { EditorAction } from '@/common/editing'
import {
  type ColorAdjust,
  clipById,
  instanceOfEffect,
  planEffectParams,
  planSimpleColor,
  simpleColorOf,
} from '@/common/editing/effects'
import type { SimpleColor } from '@/common/effects'
import { useEditor, useEditorSelector } from '@/ui/editor/state'

/** The selected clip's grade, and how its sections change it. Edits always build on the newest state. */
export function useGrading() {
  const { apply, getState } = useEditor()
  const clip = useEditorSelector((state) => clipById(state, state.selectedClipId))
  if (!clip) return null
  const newest = () => clipById(getState(), clip.id) ?? clip
  /** Edits of the same part in a row are one step of undo. */
  const change = (part: string, edit: (settings: SimpleColor) => Partial<SimpleColor>) =>
    apply([planSimpleColor(newest(), edit(simpleColorOf(newest())))], { merge: `colour|${clip.id}|${part}` })
  return {
    clip,
    settings: simpleColorOf(clip),
    change,
    adjust: (group: keyof ColorAdjust, values: Record<string, number>) =>
      change(`${group}|${Object.keys(values)}`, ({ adjust }) => ({
        adjust: { ...adjust, [group]: { ...adjust?.[group], ...values } },
      })),
    paramsOf: (effectId: string): Record<string, unknown> => instanceOfEffect(clip, effectId)?.params ?? {},
    setEffectParams: (effectId: string, params: Record<string, unknown>) =>
      apply(planEffectParams(newest(), effectId, params), {
        merge: `colour|${clip.id}|${effectId}|${Object.keys(params)}`,
      }),
    removeEffect(effectId: string, ...more: EditorAction[]) {
      const instanceId = instanceOfEffect(newest(), effectId)?.instanceId ?? ''
      apply([{ type: 'REMOVE_EFFECT_INSTANCE', payload: { clipId: clip.id, instanceId } }, ...more])
    },
  }
}

export interface GradingProps {
  grading: NonNullable<ReturnType<typeof useGrading>>
}
