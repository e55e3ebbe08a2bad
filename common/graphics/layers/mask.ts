/*
 * Builds the property group of a single mask, with its path, its mode and neutral starting values
 * for the rest.
 */
import { makeGraphicId } from '../model/ids'
import { makeProperty, makePropertyGroup } from '../model/tree'
import type { GraphicGroup, GraphicValue } from '../model/types'

/**
 * The group goes by a new id instead of a fixed name, which keeps several masks of a layer apart.
 */
export const makeMaskGroup = (name: string, path: GraphicValue, mode = 'add'): GraphicGroup =>
  makePropertyGroup(makeGraphicId('mask'), name, [
    makeProperty('path', 'Maskenpfad', path),
    makeProperty('mode', 'Modus', mode),
    makeProperty('inverted', 'Umgekehrt', 0),
    makeProperty('feather', 'Weiche Maskenkante', 0),
    makeProperty('opacity', 'Maskendeckkraft', 100),
    makeProperty('expansion', 'Maskenausweitung', 0),
  ])
