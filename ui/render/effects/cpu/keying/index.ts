/*
 * Merges the exports of four modules into one object, keyed by function name.
 */
import * as chokers from './chokers'
import * as keys from './keys'
import * as layers from './layers'
import * as spill from './spill'

export const keyingEffects = { ...chokers, ...keys, ...layers, ...spill }
