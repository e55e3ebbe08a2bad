import { findComp, findLayer } from '../model/document'
import type { GraphicDocument, GraphicLeaf } from '../model/types'
import { REFUSALS } from './guards'
import {
  isPseudoPropertyPath,
  resolveCommandProperty,
  resolveUidPath,
  writePropertyWithCopies,
} from './properties'
import { command, type Verdict } from './registry'
import { updateLayer } from './updates'

interface Address {
  compId: string
  layerId: string
  path: string
}

const MENU = ['Animation']

function checkProperty(doc: GraphicDocument, given: { [Key in keyof Address]?: unknown }): Verdict {
  const params = resolveUidPath(doc, given)
  const leaf = resolveCommandProperty(doc, params)
  if (typeof leaf === 'string') return leaf
  return isPseudoPropertyPath(params.path as string) ? REFUSALS.still : true
}

const change = (doc: GraphicDocument, given: Address, edit: (leaf: GraphicLeaf) => GraphicLeaf) => {
  const { compId, layerId, path } = resolveUidPath(doc, given)
  if (!findLayer(findComp(doc, compId)!, layerId)) return doc
  return updateLayer(doc, compId, layerId, (layer) =>
    writePropertyWithCopies(layer, path, (leaf, isAddressed) => (isAddressed ? edit(leaf) : leaf)),
  )
}

const withoutExpression = (leaf: GraphicLeaf): GraphicLeaf => {
  if (!leaf.expression) return leaf
  const { expression: _, ...plain } = leaf
  return plain
}

const setExpression = command<Address & { src: string }>({
  id: 'prop.setExpression',
  label: 'Ausdruck',
  menu: MENU,
  enabled(doc, _view, params) {
    const verdict = checkProperty(doc, params)
    if (verdict !== true) return verdict
    if (typeof params.src !== 'string') return REFUSALS.value
    // Whoever writes one must not be told that it works.
    return params.src.trim() === '' || 'Expressions wirken auf Grafikebenen noch nicht'
  },
  run: (doc, params) => change(doc, params, withoutExpression),
})

const toggleExpression = command<Address>({
  id: 'prop.toggleExpression',
  label: 'Ausdruck aktivieren',
  menu: MENU,
  enabled: (doc, _view, params) => checkProperty(doc, params),
  run: (doc, params) =>
    change(doc, params, (leaf) =>
      leaf.expression
        ? { ...leaf, expression: { ...leaf.expression, enabled: !leaf.expression.enabled } }
        : leaf,
    ),
})

const removeExpression = command<Address>({
  id: 'prop.removeExpression',
  label: 'Ausdruck entfernen',
  menu: MENU,
  enabled: (doc, _view, params) => checkProperty(doc, params),
  run: (doc, params) => change(doc, params, withoutExpression),
})

export const expressionCommands = [setExpression, toggleExpression, removeExpression]
