/*
 * Connects the text panels with the selected layers. The hook picks the texts out of the
 * selection, reads their styles at the current time, reduces these to shared values and offers a
 * setter that runs one command per editable text. Display and editing differ on purpose: locked
 * texts are shown if there are no others, but never changed.
 */
import { useMemo } from 'react'
import {
  DEFAULT_TEXT_STYLE,
  findGroup,
  findLeafProperty,
  type GraphicLayer,
  type TextField,
  type TextStyle,
  textFieldPropertyValue,
  textStyleAt,
  valuesEqual,
} from '@/common/graphics'
import { type GraphicEditor, useGraphicEditor } from '../editing'
import { useSelectedLayers } from '../inspector'
import { editKey } from '../properties'
import { graphicViewStore, useGraphicView } from '../view'

interface Shared<T = unknown> {
  value: T
  /** The texts differ. */
  mixed: boolean
}

export type SharedStyle = { readonly [Field in keyof TextStyle]-?: Shared<TextStyle[Field]> }

/**
 * The box is added by name so that it is compared like the other fields.
 */
const FIELDS = [...Object.keys(DEFAULT_TEXT_STYLE), 'box'] as (keyof TextStyle)[]

/**
 * Compares each style with the first, whose value is returned even if they differ: sizes 40 and 60
 * give value 40 and mixed true. Check mixed before trusting value. An empty list gives undefined
 * and false.
 */
export function sharedStyle(styles: readonly TextStyle[]): SharedStyle {
  const [first] = styles
  const fields = FIELDS.map((field) => {
    const value = first?.[field]
    return [field, { value, mixed: styles.some((style) => !isSame(style[field], value)) }]
  })
  return Object.fromEntries(fields)
}

const isSame = (a: unknown, b: unknown) => a === b || valuesEqual(a as never, b as never)

export const isParagraphText = ({ box }: TextStyle): boolean => box !== undefined

/** What the panels change, and what they show: texts that can be edited go first. */
export function textSelection(layers: readonly GraphicLayer[]) {
  const text = layers.filter(({ kind }) => kind === 'text')
  const editable = text.filter(({ switches }) => !switches.locked)
  return {
    text,
    editable,
    shown: editable.length > 0 ? editable : text,
    lockedCount: text.length - editable.length,
  }
}

/**
 * A function is called once per layer, for values that depend on the text's own style.
 */
type NewValue = unknown | ((style: TextStyle, layer: GraphicLayer, t: number) => unknown)

export type SetTextField = (
  field: TextField,
  value: NewValue,
  coalesceKey?: string,
  filter?: (style: TextStyle) => boolean,
) => void

export const isFieldAnimated = (layers: readonly GraphicLayer[], field: TextField): boolean =>
  layers.some(({ root }) => (findLeafProperty(findGroup(root, 'text'), field)?.keys.length ?? 0) > 0)

/**
 * Looks at the direct children of the text group only.
 */
const hasKeys = ({ root }: GraphicLayer) =>
  findGroup(root, 'text')?.children.some((entry) => 'keys' in entry && entry.keys.length > 0) ?? false

export interface TextPanel extends Pick<GraphicEditor, 'run' | 'getDoc'> {
  targets: ReturnType<typeof textSelection>
  styles: readonly TextStyle[]
  shared: SharedStyle
  locked: boolean
  compId: string | null
  set: SetTextField
}

export function useTextPanelTargets(): TextPanel {
  const { comp, compId, run, getDoc } = useGraphicEditor()
  const selected = useSelectedLayers(comp)
  const targets = useMemo(() => textSelection(selected), [selected])
  const { shown, editable } = targets
  // Texts that never change need no new look at every frame.
  const isMoving = shown.some(hasKeys)
  // Without keys the selector returns a constant, so a moving playhead causes no new render
  // through it.
  const time = useGraphicView((view) => (isMoving ? view.time : 0))
  const styles = useMemo(() => shown.map((layer) => textStyleAt(layer, time)), [shown, time])
  const shared = useMemo(() => sharedStyle(styles), [styles])
  const locked = editable.length === 0

  const set: SetTextField = (field, value, coalesceKey = editKey(`text-${field}`), filter) => {
    if (locked) return
    // Read from the store at the moment of the edit, because the time above is 0 for texts without
    // keys, wherever the playhead stands.
    const { time: t } = graphicViewStore.get()
    for (const layer of editable) {
      const style = textStyleAt(layer, t)
      // Decided for each text by its style at this time, so one selection can be changed in part.
      if (filter && !filter(style)) continue
      const next = typeof value === 'function' ? value(style, layer, t) : value
      run(
        'prop.set',
        { compId, layerId: layer.id, path: `text/${field}`, value: textFieldPropertyValue(field, next), t },
        { coalesceKey },
      )
    }
  }
  return { targets, styles, shared, locked, compId, set, run, getDoc }
}
