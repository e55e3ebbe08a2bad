import type { GraphicKey, GraphicValue } from '../model/types'

/** Times count from the first key of the whole preset; ids are made when it is applied. */
export type PresetKey = Omit<GraphicKey, 'id' | 'roving'>

export interface PresetProperty {
  matchName: string
  value: GraphicValue
  keys: readonly PresetKey[]
}

/** Effects, layer styles and text animators of a layer, to be used again on others. */
export interface UserGraphicPreset {
  id: string
  name: string
  effects: readonly { effectId: string; enabled: boolean; props: readonly PresetProperty[] }[]
  styles: readonly { style: string; props: readonly PresetProperty[] }[]
  textAnimators?: readonly {
    name: string
    props: readonly PresetProperty[]
    selectors: readonly { kind: 'range' | 'wiggly'; props: readonly PresetProperty[] }[]
  }[]
}
