/*
 * Manages the expression stored on a property, which can be removed or switched on and off but not
 * yet written. Edits go through changeAddressed, which alters the addressed property and hands its
 * linked copies back as they are. setExpression accepts nothing but blank text, so it can share
 * its change with removeExpression.
 */
import type { GraphicLayer, GraphicLeaf } from '../model/types'
import { propertyCommand } from './define'
import { writePropertyWithCopies } from './properties'

const changeAddressed = (layer: GraphicLayer, path: string, edit: (leaf: GraphicLeaf) => GraphicLeaf) =>
  writePropertyWithCopies(layer, path, (leaf, isAddressed) => (isAddressed ? edit(leaf) : leaf))

const withoutExpression = (layer: GraphicLayer, { path }: { path: string }) =>
  changeAddressed(layer, path, (leaf) => {
    const { expression, ...plain } = leaf
    return expression ? plain : leaf
  })

const setExpression = propertyCommand<{ src: string }>({
  id: 'prop.setExpression',
  label: 'Ausdruck',
  // Blank text passes and so clears the expression; other text is refused with a message, and a
  // value that is no string with plain false.
  needs: (_leaf, { src }) =>
    // Whoever writes one must not be told that it works.
    typeof src === 'string' && (src.trim() === '' || 'Expressions wirken auf Grafikebenen noch nicht'),
  change: withoutExpression,
})

const toggleExpression = propertyCommand({
  id: 'prop.toggleExpression',
  label: 'Ausdruck aktivieren',
  // Flips enabled in a copy of the expression; a property without one stays the same object.
  change: (layer, { path }) =>
    changeAddressed(layer, path, (leaf) =>
      leaf.expression
        ? { ...leaf, expression: { ...leaf.expression, enabled: !leaf.expression.enabled } }
        : leaf,
    ),
})

const removeExpression = propertyCommand({
  id: 'prop.removeExpression',
  label: 'Ausdruck entfernen',
  change: withoutExpression,
})

export const expressionCommands = [setExpression, toggleExpression, removeExpression]
