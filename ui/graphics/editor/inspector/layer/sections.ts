/*
 * Picks rows out of a layer by property path and puts together the lists shown for shapes and
 * masks. One picker wants an exact path, the other takes the children of a group. The lists pair
 * property names with labels, and a property that the layer lacks simply leaves its line out.
 */
import { type GraphicLayer, shapeHandleTargets, type ValueFieldSpec } from '@/common/graphics'
import { type PropertyRow, propertyRowsOf } from '../../properties'

export const lineAt = (layer: GraphicLayer, path: string, label?: string): PropertyRow[] =>
  propertyRowsOf(layer).flatMap((row) =>
    row.kind === 'prop' && row.path === path ? { ...row, name: label ?? row.name } : [],
  )

/**
 * Takes direct children only: masks/a/mode belongs to the group masks/a but not to masks, as a
 * further slash follows. The slash in the prefix keeps out groups whose names merely begin alike.
 */
export const linesIn = (layer: GraphicLayer, group: string): PropertyRow[] =>
  propertyRowsOf(layer).flatMap((row) =>
    row.kind === 'prop' && row.path.startsWith(`${group}/`) && !row.path.slice(group.length + 1).includes('/')
      ? row
      : [],
  )

/**
 * Takes the place of the size row's own field settings, with 0 as the lowest value.
 */
const SIZE: ValueFieldSpec = { unit: 'px', step: 1, min: 0 }

/**
 * The order of the labels decides the order of the lines, not the order in the layer.
 */
const linesOf = (layer: GraphicLayer, item: string, labels: Readonly<Record<string, string>>) =>
  Object.entries(labels).flatMap(([name, label]) => lineAt(layer, `${item}/${name}`, label))

/** What people change most about a shape. */
export function shapeForm(layer: GraphicLayer): { heading?: string; lines: PropertyRow[] }[] {
  const { box, fill, stroke, trim } = shapeHandleTargets(layer)
  // A box in path mode gets no size line, and the empty group is then filtered out at the end.
  const size = box && box.mode !== 'path' ? lineAt(layer, box.paths[0]!, 'Größe') : []
  const part = (heading: string, item: string | null, labels: Readonly<Record<string, string>>) => ({
    heading,
    lines: item ? linesOf(layer, item, labels) : [],
  })
  const paint = { color: 'Farbe', opacity: 'Deckkraft' }
  return [
    { lines: size.map((line) => ({ ...line, field: SIZE })) },
    part('Fläche', fill, paint),
    part('Kontur', stroke, {
      color: 'Farbe',
      width: 'Breite',
      opacity: 'Deckkraft',
      cap: 'Linienende',
    }),
    part('Trimmen', trim, { start: 'Anfang', end: 'Ende', offset: 'Versatz' }),
  ].filter(({ lines }) => lines.length > 0)
}

export const maskLines = (layer: GraphicLayer, maskId: string): PropertyRow[] =>
  linesOf(layer, `masks/${maskId}`, {
    mode: 'Modus',
    inverted: 'Umgekehrt',
    feather: 'Weiche Kante',
    opacity: 'Deckkraft',
    expansion: 'Ausweitung',
  })
