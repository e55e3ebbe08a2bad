/*
 * Walks the text layers of every composition in a document and gathers the families, weights and
 * letters they are written in. Values that occur only at a key count like the others. The set can
 * be turned into a string key that does not depend on the order of finding, and parsed back from
 * it.
 */
import { lettersBeyondLatin, primaryFontFamily, scriptFamiliesFor } from '@/common/fonts'
import { findProperty } from '../model/tree'
import type { GraphicDocument, GraphicLayer } from '../model/types'
import { fullTextSource, textFieldPropertyValue } from '../text/fields'

/** The faces that a document is written in. */
export interface GraphicFontSet {
  families: string[]
  weights: number[]
  /** Weights that are also needed in italics. */
  italics?: number[]
  /** Those beside the Latin ones, each once. */
  letters?: string
}

/**
 * An animated field gives its own value and that of each key, so a weight keyed from 400 to 700
 * yields both. Without such a property the layer's text source answers.
 */
function valuesOf(layer: GraphicLayer, field: 'font' | 'weight' | 'italic' | 'content'): unknown[] {
  const leaf = findProperty(layer, `text/${field}`)
  if (leaf) return [leaf.value, ...leaf.keys.map(({ v }) => v)]
  return [textFieldPropertyValue(field, fullTextSource(layer.source?.text)[field])]
}

const ascending = (weights: Iterable<number>) => [...new Set(weights)].sort((a, b) => a - b)

export function graphicFontSet(doc: GraphicDocument | null | undefined): GraphicFontSet {
  const families = new Set<string>()
  const weights: number[] = []
  const italics: number[] = []
  let said = ''
  for (const { comp } of doc?.items ?? []) {
    for (const layer of comp.layers) {
      if (layer.kind !== 'text') continue
      said += valuesOf(layer, 'content').join('')
      for (const font of valuesOf(layer, 'font')) families.add(primaryFontFamily(String(font)))
      // A weight that is no number, or is 0, counts as 400.
      const own = valuesOf(layer, 'weight').map((weight) => Number(weight) || 400)
      weights.push(...own)
      // Weight and slant can be keyed apart, so a single italic value asks for all weights of this
      // layer in italics.
      if (valuesOf(layer, 'italic').some((italic) => italic === true || italic === 'italic'))
        italics.push(...own)
    }
  }
  families.delete('')
  for (const family of scriptFamiliesFor(said)) families.add(family)
  const letters = lettersBeyondLatin(said)
  const set = { families: [...families], weights: ascending(weights), ...(letters && { letters }) }
  return italics.length > 0 ? { ...set, italics: ascending(italics) } : set
}

/** The same text for the same faces, in whatever order they were found. */
export function fontSetKey({ families, weights, italics, letters }: GraphicFontSet): string {
  // Weights without a family give the empty key too, which `parseFontSetKey` reads as an empty
  // set.
  if (families.length === 0) return ''
  return JSON.stringify({
    families: families.toSorted(),
    weights: ascending(weights),
    ...(italics?.length && { italics: ascending(italics) }),
    ...(letters && { letters: [...letters].sort().join('') }),
  })
}

export const parseFontSetKey = (key: string): GraphicFontSet =>
  key ? (JSON.parse(key) as GraphicFontSet) : { families: [], weights: [] }
