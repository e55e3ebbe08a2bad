/*
 * Offers expressions for the properties of one shape clip. Two fixed property lists are joined,
 * the second only when the clip has 3D enabled, and then filtered by what the shape has. A row
 * hands its new expression, or null for none, back to the section, which sends it to the editor as
 * an action for this clip.
 */
import { type ClipExpression, clipPropertiesOf, valueAtPath } from '@/common/project'
import { SearchableSection } from '@/ui/editor/kit'
import { useEditor } from '@/ui/editor/state'
import { ExpressionRow } from './ExpressionRow'
import { useShape } from './useShape'

const EVERYWHERE = clipPropertiesOf('place', 'opacity', 'stretch', 'shape')
const IN_SPACE = clipPropertiesOf('space')

/** Motions of the shape that need no keyframes. */
export function ExpressionsSection() {
  const { clip, props } = useShape()
  const { apply } = useEditor()
  // A property that already has an expression stays listed whatever the shape now lacks, so that
  // it can still be reached.
  const expressions = props.expressions ?? {}
  /** Stars have no width, and shapes without an outline nothing that could be trimmed. */
  const isThere = (property: string) =>
    property in expressions ||
    (property.startsWith('shape.')
      ? valueAtPath(props, property)
      : !/^(stroke|trim)/.test(property) || props.stroke)
  // The merge key holds clip and property, so edits of two properties carry different keys.
  const set = (propertyName: string, expression: ClipExpression | null) =>
    apply([{ type: 'SET_EXPRESSION', payload: { clipId: clip.id, propertyName, expression } }], {
      merge: `expression|${clip.id}|${propertyName}`,
    })
  return (
    <SearchableSection
      title="Expressions"
      icon="function"
      badge={Object.keys(expressions).length || undefined}
    >
      {[...EVERYWHERE, ...(props.enable3D ? IN_SPACE : [])].filter(isThere).map((property) => (
        <ExpressionRow
          key={property}
          property={property}
          expression={expressions[property] ?? null}
          onChange={(expression) => set(property, expression)}
        />
      ))}
    </SearchableSection>
  )
}
