import type { ClipExpression } from '@/common/project'
import { SearchableSection } from '@/ui/editor/kit'
import { useEditor } from '@/ui/editor/state'
import { EXPRESSION_PROPERTY_LABELS, ExpressionRow } from './ExpressionRow'
import { useShape } from './useShape'

/** Others are offered when the shape has them already. */
const FURTHER = [
  'trimPaths.start',
  'trimPaths.end',
  'stroke.width',
  'shape.width',
  'shape.height',
  'fill.opacity',
]

/** Motions of the shape that need no keyframes. */
export function ExpressionsSection() {
  const { clip, props } = useShape()
  const { apply } = useEditor()
  const expressions = props.expressions ?? {}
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
      {[...Object.keys(EXPRESSION_PROPERTY_LABELS), ...FURTHER].map((property) => (
        <ExpressionRow
          key={property}
          property={property}
          expression={expressions[property] ?? null}
          onApply={set}
          onRemove={() => set(property, null)}
        />
      ))}
    </SearchableSection>
  )
}
