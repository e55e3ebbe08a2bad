import { keyframeAction } from '@/common/editing'
import { shapePropsOf } from '@/common/graphics'
import { type ClipProps, propsWith, propsWithAll, valueAtPath } from '@/common/project'
import { useEditor } from '@/ui/editor/state'
import { useClip, useClipTime, valueAtPlayhead } from '../panel/ClipContext'
import { renamedKeyframes } from './shapeEdits'

/** The selected shape, and how it is changed: by the path of a property, such as `stroke.width`. */
export function useShape() {
  const { clip, changeProps, editClipProperty, toggleKeyframeAtPlayhead } = useClip()
  const { apply, getState } = useEditor()
  const time = useClipTime()
  const props = shapePropsOf(clip)

  const write = (path: string, value: unknown) => changeProps(propsWith(props, path, value))
  /** Several properties in one step. */
  const writeAll = (values: ClipProps) => changeProps(propsWithAll(props, values))
  /** Takes something away together with its keyframes. */
  const writeAndRename = (values: ClipProps, rename: (property: string) => string | null) => {
    const keyframes = renamedKeyframes(clip.keyframes, rename)
    apply([
      { type: 'UPDATE_CLIP_PROPS', payload: { clipId: clip.id, props: values } },
      { type: 'UPDATE_CLIP_KEYFRAMES', payload: { clipId: clip.id, keyframes } },
    ])
  }
  const numberAt = (path: string, fallback: number) => {
    const stored = Number(props[path] ?? valueAtPath(props, path) ?? fallback)
    return valueAtPlayhead(clip, path, time, Number.isFinite(stored) ? stored : fallback)
  }
  /** One that is kept under another name; keyed where it is already, or auto-keyframe is on. */
  const writeNumber = (path: string, value: number, values: ClipProps) => {
    const state = getState()
    if (!state.autoKeyframe && !clip.keyframes?.[path]?.length) return writeAll(values)
    apply(
      [
        keyframeAction(state, clip, path, time, value),
        { type: 'UPDATE_CLIP_PROPS', payload: { clipId: clip.id, props: propsWithAll(props, values) } },
      ],
      { merge: `shape|${clip.id}|${path}` },
    )
  }
  return {
    clip,
    props,
    time,
    write,
    writeAll,
    writeAndRename,
    numberAt,
    writeNumber,
    editClipProperty,
    isKeyed: (path: string) => Boolean(clip.keyframes?.[path]?.length),
    toggleKeyframe: (path: string, value: number) => toggleKeyframeAtPlayhead(path, time, value),
  }
}
